#include "settings/ViewSections.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

using ID = ColumnID;

std::vector<int> Numbers(const ViewColumns& columns) {
    std::vector<int> numbers;
    for (const ViewColumn& column : columns.Columns)
        numbers.push_back(int(column.ColumnID));
    return numbers;
}

ViewColumns Make(std::initializer_list<ColumnID> ids) {
    ViewColumns columns;
    for (const ColumnID id : ids)
        columns.Columns.emplace_back(id);
    return columns;
}

TEST(ViewSections, EveryPaneHasItsBuiltInViews) {
    const ViewSections sections;
    const std::map<ViewSectionID, size_t> several = {{ViewSectionID::Batches, 3},
                                                     {ViewSectionID::Assets, 3},
                                                     {ViewSectionID::Boards, 2},
                                                     {ViewSectionID::Stats, 0},
                                                     {ViewSectionID::QuarrinAssets, 3}};
    ASSERT_EQ(sections.Sections.size(), 21);
    for (const auto& [id, pane] : sections.Sections) {
        const auto views = several.contains(id) ? several.at(id) : 1;
        EXPECT_EQ(pane.Settings.Views.size(), views) << int(id);
        for (const ViewSetting& view : pane.Settings.Views) {
            const auto sorting = std::ranges::count_if(view.Columns.Columns, &ViewColumn::SortIsWanted);
            const bool isQueue = id == ViewSectionID::UploadQueue || id == ViewSectionID::QuarrinUploadQueue;
            EXPECT_EQ(sorting, isQueue ? 0 : 1) << int(id);
            for (const ViewColumn& column : view.Columns.Columns)
                EXPECT_TRUE(column.ColumnDef()) << int(column.ColumnID);
        }
    }
    EXPECT_EQ(Numbers(sections[ViewSectionID::Statements].Settings.Active().Columns),
              (std::vector{602, 600, 601, 604, 606, 608, 645, 647, 646, 638, 640, 641}));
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
    views[0].Columns = Make({ID::AssetTitle});
    auto& releases = sections[ViewSectionID::AssetsWindowReleases].Settings.Views[0].Columns;
    releases.Remove(ID::ReleaseSelectedImg);
    auto& statements = sections[ViewSectionID::Statements].Settings.Views[0].Columns;
    statements.Remove(ID::StatementActual_GrossRoyaltyStr);

    ViewSections sameVersion = sections;
    sameVersion.LoadDefaultsWhereNeeded({1, 0, 0, 0});
    EXPECT_FALSE(sameVersion[ViewSectionID::Statements].Settings.Views[0].Columns.ColumnExists(
        ID::StatementActual_GrossRoyaltyStr))
        << "the user took it away";

    sections.LoadDefaultsWhereNeeded({0, 0, 0, 0});
    ASSERT_EQ(views.size(), 3);
    EXPECT_EQ(views[0].Name, "Mine");
    EXPECT_EQ(views[2], ViewSections()[ViewSectionID::Assets].Settings.Views[2]);
    EXPECT_EQ(Numbers(releases)[0], int(ID::ReleaseSelectedImg));
    EXPECT_EQ(Numbers(statements)[7], int(ID::StatementActual_GrossRoyaltyStr));

    const ViewSections once = sections;
    sections.LoadDefaultsWhereNeeded({0, 0, 0, 0});
    EXPECT_EQ(sections, once);
}

TEST(ViewSections, PanesThatQuarrinLacksAreCopiedFromTheOtherSitesPanes) {
    ViewSections older;
    older[ViewSectionID::Assets].Settings.Views[0].RowHeight = 80;
    for (const auto& [id, onQuarrin] : QuarrinSectionIDs)
        older.Sections.erase(onQuarrin);
    BinaryWriter to;
    older.PersistData(to);

    BinaryReader from(to.Bytes(), PersistID::Make(1));
    ViewSections sections;
    ASSERT_TRUE(sections.UnpersistData(from));
    sections.LoadDefaultsWhereNeeded({1, 0, 0, 0});
    EXPECT_EQ(sections[ViewSectionID::QuarrinAssets].Settings.Views[0].RowHeight, 80);
}

TEST(ViewSections, QuarrinPanesHaveTheirOwnColumns) {
    const ViewSections sections;
    const auto& views = sections[ViewSectionID::QuarrinAssets].Settings.Views;
    EXPECT_EQ(Numbers(views[0].Columns), (std::vector{101, 102, 121, 103, 105, 109, 117, 111, 170, 161, 113, 104}));
    EXPECT_EQ(Numbers(views[1].Columns), (std::vector{101, 102, 121, 105, 163, 168, 164, 165, 166, 167}));
    EXPECT_EQ(views[1].Columns.Columns[4].Sort, -1) << "it takes over the place and the sort";
    EXPECT_EQ(views[1].Columns.Columns[4].Width, 50);

    auto both = Make({ID::AssetLumbreIDStr, ID::AssetViewChangesStr, ID::AssetV2Views});
    both.AdaptToQRN();
    EXPECT_EQ(Numbers(both), (std::vector{168, 128}));
}

TEST(ViewColumns, TheMarkedColumnOrElseTheFirstSortableOneSortsAList) {
    auto columns = Make({ID::AssetThumb, ID::AssetTitle, ID::AssetAddedAt});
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
    auto columns = Make({ID::AssetThumb, ID::AssetTitle, ID::AssetBatchName});
    columns.Insert(0, ViewColumn(ID::AssetTitle, 1));
    EXPECT_EQ(Numbers(columns), (std::vector{105, 101, 102}));
    columns.Insert(99, ViewColumn(ID::AssetThumb));
    EXPECT_EQ(Numbers(columns), (std::vector{105, 102, 101}));
}

TEST(ViewSection, PreviewSizesAreRoundedToSteps) {
    ViewSection pane(ViewSectionID::Stats);
    EXPECT_EQ(pane.GetPreviewSize(PreviewSizeID::Charts), 50);
    for (const auto& [stored, size] : {std::pair(24, 20), {25, 20}, {26, 30}, {35, 40}, {0, 0}}) {
        pane.SetPreviewSize(PreviewSizeID::Charts, stored);
        EXPECT_EQ(pane.GetPreviewSize(PreviewSizeID::Charts), size) << stored;
    }
}

} // namespace

} // namespace Velmora
