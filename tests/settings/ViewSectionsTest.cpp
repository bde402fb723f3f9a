#include "settings/ViewSections.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

using ID = ColumnID;

std::vector<int> GetColumnNumbers(const ViewColumns& columns) {
    std::vector<int> numbers;
    for (const ViewColumn& column : columns.Columns)
        numbers.push_back(int(column.ColumnID));
    return numbers;
}

ViewColumns MakeColumns(std::initializer_list<ColumnID> ids) {
    ViewColumns columns;
    for (const ColumnID id : ids)
        columns.Columns.emplace_back(id);
    return columns;
}

TEST(ViewSections, EveryPaneHasItsBuiltInViews) {
    const ViewSections sections;
    const std::map<ViewSectionID, size_t> viewCounts = {{ViewSectionID::Batches, 3},
                                                        {ViewSectionID::Assets, 3},
                                                        {ViewSectionID::Boards, 2},
                                                        {ViewSectionID::Stats, 0},
                                                        {ViewSectionID::QuarrinAssets, 3}};
    constexpr int PaneCount = 21;
    ASSERT_EQ(sections.Sections.size(), PaneCount);
    for (const auto& [id, pane] : sections.Sections) {
        const auto viewCount = viewCounts.contains(id) ? viewCounts.at(id) : 1;
        EXPECT_EQ(pane.Settings.Views.size(), viewCount) << "pane " << int(id);
        for (const ViewSetting& view : pane.Settings.Views) {
            const auto sortColumnCount = std::ranges::count_if(view.Columns.Columns, &ViewColumn::SortIsWanted);
            const bool isQueue = id == ViewSectionID::UploadQueue || id == ViewSectionID::QuarrinUploadQueue;
            EXPECT_EQ(sortColumnCount, isQueue ? 0 : 1) << "pane " << int(id);
            for (const ViewColumn& column : view.Columns.Columns)
                EXPECT_TRUE(column.ColumnDef()) << "there is no column " << int(column.ColumnID);
        }
    }
    EXPECT_EQ(GetColumnNumbers(sections[ViewSectionID::Statements].Settings.Active().Columns),
              GetColumnNumbers(MakeColumns({ID::StatementPeriodStr, ID::StatementTypeStr, ID::StatementStatusStr,
                                            ID::StatementContractID, ID::StatementItemCount, ID::StatementAddedAt,
                                            ID::StatementRoyaltyPayDate, ID::StatementActual_GrossRoyaltyStr,
                                            ID::StatementContributorsNetPaymentStr, ID::StatementTotals_GrossStr,
                                            ID::StatementTotals_NetEarningsStr, ID::StatementTotals_NetPaymentStr})));
    const auto& sales = sections[ViewSectionID::Sales].StatsOptions.Active().charts;
    EXPECT_EQ(sales.at(ChartID::DownloadsOverTime).xMetricID, ChartMetricID::PayoutMonth);
    EXPECT_FALSE(sales.at(ChartID::SeveralLines).show);
    EXPECT_TRUE(sections[ViewSectionID::Stats].StatsOptions.Active().charts.at(ChartID::BestAssets).show);
}

TEST(ViewSections, StoredPanesGetMissingViewsAndNewColumns) {
    ViewSections sections;
    auto& views = sections[ViewSectionID::Assets].Settings.Views;
    views.resize(1);
    views[0].Name = "Mine";
    views[0].Columns = MakeColumns({ID::AssetTitle});
    auto& releases = sections[ViewSectionID::AssetsWindowReleases].Settings.Views[0].Columns;
    releases.Remove(ID::ReleaseSelectedImg);
    auto& statements = sections[ViewSectionID::Statements].Settings.Views[0].Columns;
    statements.Remove(ID::StatementActual_GrossRoyaltyStr);

    ViewSections sameVersion = sections;
    sameVersion.LoadDefaultsWhereNeeded({1, 0, 0, 0});
    EXPECT_FALSE(sameVersion[ViewSectionID::Statements].Settings.Views[0].Columns.ColumnExists(
        ID::StatementActual_GrossRoyaltyStr))
        << "a column that the user has removed has returned";

    sections.LoadDefaultsWhereNeeded({0, 0, 0, 0});
    ASSERT_EQ(views.size(), 3);
    EXPECT_EQ(views[0].Name, "Mine");
    EXPECT_EQ(views[2], ViewSections()[ViewSectionID::Assets].Settings.Views[2]);
    EXPECT_EQ(GetColumnNumbers(releases)[0], int(ID::ReleaseSelectedImg));
    EXPECT_EQ(GetColumnNumbers(statements)[7], int(ID::StatementActual_GrossRoyaltyStr));

    const ViewSections upgradedOnce = sections;
    sections.LoadDefaultsWhereNeeded({0, 0, 0, 0});
    EXPECT_EQ(sections, upgradedOnce) << "a second upgrade changes the views again";
}

TEST(ViewSections, PanesThatQuarrinLacksAreCopiedFromTheOtherSitesPanes) {
    ViewSections stored;
    stored[ViewSectionID::Assets].Settings.Views[0].RowHeight = 80;
    for (const auto& [id, quarrinID] : QuarrinSectionIDs)
        stored.Sections.erase(quarrinID);
    BinaryWriter to;
    stored.PersistData(to);

    BinaryReader from(to.Bytes(), PersistID::Make(1));
    ViewSections sections;
    ASSERT_TRUE(sections.UnpersistData(from));
    sections.LoadDefaultsWhereNeeded({1, 0, 0, 0});
    EXPECT_EQ(sections[ViewSectionID::QuarrinAssets].Settings.Views[0].RowHeight, 80)
        << "the list for Quarrin doesn't have the row height that the user has chosen before";
}

TEST(ViewSections, QuarrinPanesHaveTheirOwnColumns) {
    const ViewSections sections;
    const auto& views = sections[ViewSectionID::QuarrinAssets].Settings.Views;
    EXPECT_EQ(GetColumnNumbers(views[0].Columns),
              GetColumnNumbers(MakeColumns(
                  {ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTypeImg, ID::AssetTitle,
                   ID::AssetAddedAt, ID::AssetShootDateStr, ID::AssetUploadedAt, ID::AssetEditorialUseOnlyImg,
                   ID::AssetQuarrinCollectionName, ID::AssetErrorCountImg, ID::AssetStatusStr})));
    EXPECT_EQ(GetColumnNumbers(views[1].Columns),
              GetColumnNumbers(MakeColumns({ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTitle,
                                            ID::AssetCollectionCode, ID::AssetAlternateId, ID::AssetCity,
                                            ID::AssetProvinceState, ID::AssetCopyright, ID::AssetCreditLine})));
    EXPECT_EQ(views[1].Columns.Columns[4].Sort, -1) << "the new column doesn't sort the list as the replaced one did";
    EXPECT_EQ(views[1].Columns.Columns[4].Width, 50);

    auto columns = MakeColumns({ID::AssetLumbreIDStr, ID::AssetViewChangesStr, ID::AssetV2Views});
    columns.AdaptToQRN();
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetAlternateId, ID::AssetViewChangesStr})));
}

TEST(ViewColumns, TheMarkedColumnOrElseTheFirstSortableOneSortsAList) {
    auto columns = MakeColumns({ID::AssetThumb, ID::AssetTitle, ID::AssetAddedAt});
    ASSERT_FALSE(columns.Columns[0].ColumnDef()->AllowSort);
    EXPECT_EQ(columns.GetSortColumnIdx(), 1);
    columns.SetSortProperty(columns.Columns[2].ColumnDef()->Property, false);
    EXPECT_EQ(columns.GetSortColumnIdx(), 2);
    EXPECT_FALSE(columns.GetSortColumn()->SortIsAscending());
    columns.SetSortProperty(u"Nothing", true);
    EXPECT_EQ(columns.GetSortColumnIdx(), 1);
    EXPECT_EQ(ViewColumns().GetSortColumn(), nullptr);
}

TEST(ViewColumns, InsertingAColumnMovesItIfTheViewAlreadyHasIt) {
    auto columns = MakeColumns({ID::AssetThumb, ID::AssetTitle, ID::AssetBatchName});
    columns.Insert(0, ViewColumn(ID::AssetTitle, 1));
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetTitle, ID::AssetThumb, ID::AssetBatchName})));
    columns.Insert(99, ViewColumn(ID::AssetThumb));
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetTitle, ID::AssetBatchName, ID::AssetThumb})));
}

TEST(ViewSection, PreviewSizesAreRoundedToSteps) {
    ViewSection pane(ViewSectionID::Stats);
    EXPECT_EQ(pane.GetPreviewSize(PreviewSizeID::Charts), 50);
    for (const auto& [stored, rounded] : {std::pair(24, 20), {25, 20}, {26, 30}, {35, 40}, {0, 0}}) {
        pane.SetPreviewSize(PreviewSizeID::Charts, stored);
        EXPECT_EQ(pane.GetPreviewSize(PreviewSizeID::Charts), rounded) << "stored size " << stored;
    }
}

} // namespace

} // namespace Velmora
