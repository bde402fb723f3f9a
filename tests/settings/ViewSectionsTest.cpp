/*
 * Checks which panes, views and columns a new ViewSections contains, and how stored ones are
 * brought up to date. A default-constructed ViewSections serves as the reference: tests shrink or
 * change one, call LoadDefaultsWhereNeeded with the version that stored it, and compare the result
 * with the built-in state. The last tests leave the panes aside and check column lists and preview
 * sizes on their own. Column lists are compared by the numbers of their IDs, so both the choice of
 * columns and their order count.
 */
#include "settings/ViewSections.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

using ID = ColumnID;

/// Versions of the program that may have stored the views.
const QVersionNumber OlderVersion = {0, 0, 0, 0}, CurrentVersion = {1, 0, 0, 0};

// Width and sorting are left out on purpose, so a test of the column order doesn't fail when only
// these differ. Plain numbers are also readable in the message of a failed comparison.
std::vector<int> GetColumnNumbers(const ViewColumns& columns) {
    std::vector<int> numbers;
    for (const ViewColumn& column : columns.Columns)
        numbers.push_back(int(column.ColumnID));
    return numbers;
}

// Sets nothing but the ID of each column, so no sorting is chosen here. Tests of sorting rely on
// that.
ViewColumns MakeColumns(std::initializer_list<ColumnID> ids) {
    ViewColumns columns;
    for (const ColumnID id : ids)
        columns.Columns.emplace_back(id);
    return columns;
}

TEST(ViewSections, EveryPaneHasItsBuiltInViews) {
    const ViewSections sections;
    constexpr int PaneCount = 21;
    EXPECT_EQ(sections.Sections.size(), PaneCount);
    // All other panes have one view.
    const std::map<ViewSectionID, size_t> viewCounts = {{ViewSectionID::Batches, 3},
                                                        {ViewSectionID::Assets, 3},
                                                        {ViewSectionID::Boards, 2},
                                                        {ViewSectionID::Stats, 0},
                                                        {ViewSectionID::QuarrinAssets, 3}};
    // The map holds only the exceptions. Stats needs its entry with 0, because a pane that is
    // missing from the map is expected to have 1 view.
    for (const auto& [id, pane] : sections.Sections)
        EXPECT_EQ(pane.Settings.Views.size(), viewCounts.contains(id) ? viewCounts.at(id) : 1) << "pane " << int(id);
}

TEST(ViewSections, EachBuiltInViewExceptTheUploadQueueIsSortedByOneColumn) {
    // The user decides the order of the queue.
    const ViewSections sections;
    for (const auto& [id, pane] : sections.Sections) {
        const bool isQueue = id == ViewSectionID::UploadQueue || id == ViewSectionID::QuarrinUploadQueue;
        // The loop body doesn't run for a pane without views, such as Stats, so such a pane needs
        // no exception here.
        for (const ViewSetting& view : pane.Settings.Views)
            EXPECT_EQ(std::ranges::count_if(view.Columns.Columns, &ViewColumn::SortIsWanted), isQueue ? 0 : 1)
                << "pane " << int(id);
    }
}

// A view stores only the ID of a column, and ColumnDef looks up the rest. An ID without a
// definition would give a null result here.
TEST(ViewSections, AllColumnsOfTheBuiltInViewsExist) {
    const ViewSections sections;
    for (const auto& [id, pane] : sections.Sections)
        for (const ViewSetting& view : pane.Settings.Views)
            for (const ViewColumn& column : view.Columns.Columns)
                EXPECT_TRUE(column.ColumnDef()) << "there is no column " << int(column.ColumnID);
}

TEST(ViewSections, TheListOfStatementsHasTheseColumnsByDefault) {
    EXPECT_EQ(GetColumnNumbers(ViewSections()[ViewSectionID::Statements].Settings.Active().Columns),
              GetColumnNumbers(MakeColumns({ID::StatementPeriodStr, ID::StatementTypeStr, ID::StatementStatusStr,
                                            ID::StatementContractID, ID::StatementItemCount, ID::StatementAddedAt,
                                            ID::StatementRoyaltyPayDate, ID::StatementActual_GrossRoyaltyStr,
                                            ID::StatementContributorsNetPaymentStr, ID::StatementTotals_GrossStr,
                                            ID::StatementTotals_NetEarningsStr, ID::StatementTotals_NetPaymentStr})));
}

TEST(ViewSections, SalesAndStatisticsShowDifferentChartsByDefault) {
    const ViewSections sections;
    const auto& sales = sections[ViewSectionID::Sales].StatsOptions.Active().charts;
    const auto& statistics = sections[ViewSectionID::Stats].StatsOptions.Active().charts;
    // The sales are grouped by the month in which the user was paid, and the statistics by that of the sale.
    EXPECT_EQ(sales.at(ChartID::DownloadsOverTime).xMetricID, ChartMetricID::PayoutMonth);
    EXPECT_EQ(statistics.at(ChartID::DownloadsOverTime).xMetricID, ChartMetricID::SalesMonth);
    EXPECT_FALSE(sales.at(ChartID::SeveralLines).show);
    EXPECT_TRUE(statistics.at(ChartID::SeveralLines).show);
    EXPECT_FALSE(sales.at(ChartID::BestAssets).show);
    EXPECT_TRUE(statistics.at(ChartID::BestAssets).show);
}

TEST(ViewSections, AStoredPaneGetsTheBuiltInViewsThatItLacks) {
    // An older version has stored this pane with a single view, which the user has changed.
    ViewSections sections;
    // This refers to the list inside the sections, so the checks below see what
    // LoadDefaultsWhereNeeded adds to it.
    auto& views = sections[ViewSectionID::Assets].Settings.Views;
    views.resize(1);
    views[0].Name = "Mine";
    views[0].Columns = MakeColumns({ID::AssetTitle});
    // This must be a copy. A reference would be compared with itself later, and could dangle when
    // the list grows from 1 view to 3.
    const ViewSetting usersView = views[0];

    sections.LoadDefaultsWhereNeeded(OlderVersion);
    // Stop here if views are missing, because views[2] would be read behind the end of the list.
    ASSERT_EQ(views.size(), 3);
    EXPECT_EQ(views[0], usersView);
    // Views are added by position: the user's view stays at index 0, and the last built-in view is
    // back at index 2.
    EXPECT_EQ(views[2], ViewSections()[ViewSectionID::Assets].Settings.Views[2]);
}

TEST(ViewSections, AStoredViewGetsColumnsThatOlderVersionsDidNotHave) {
    ViewSections sections;
    auto& releases = sections[ViewSectionID::AssetsWindowReleases].Settings.Views[0].Columns;
    auto& statements = sections[ViewSectionID::Statements].Settings.Views[0].Columns;
    releases.Remove(ID::ReleaseSelectedImg);
    statements.Remove(ID::StatementActual_GrossRoyaltyStr);

    // The columns come back where the built-in views have them.
    sections.LoadDefaultsWhereNeeded(OlderVersion);
    // This compares the whole state and not just the column numbers, so a column that returns at
    // another position fails, and so does a change to any other pane that the comparison covers.
    EXPECT_EQ(sections, ViewSections());
    sections.LoadDefaultsWhereNeeded(OlderVersion);
    EXPECT_EQ(sections, ViewSections()) << "a second upgrade changes the views again";
}

// The removal is the same as in the previous test, and only the version differs. A file from the
// current version could have had the column, so its absence is the user's decision and must be
// kept.
TEST(ViewSections, AColumnThatTheUserHasRemovedDoesNotReturn) {
    ViewSections sections;
    auto& statements = sections[ViewSectionID::Statements].Settings.Views[0].Columns;
    statements.Remove(ID::StatementActual_GrossRoyaltyStr);
    sections.LoadDefaultsWhereNeeded(CurrentVersion);
    EXPECT_FALSE(statements.ColumnExists(ID::StatementActual_GrossRoyaltyStr));
}

TEST(ViewSections, PanesForQuarrinThatAFileLacksAreCopiedFromTheUsersOtherPanes) {
    // Accounts of Quarrin have other columns in some panes. Older versions had the same panes for all accounts. So if a
    // file has no panes for Quarrin, the program copies the user's other panes, and replaces only some columns.
    ViewSections stored;
    // This height marks the user's pane. It is set in the ordinary pane only, so it can reach the
    // one for Quarrin only by copying.
    stored[ViewSectionID::Assets].Settings.Views[0].RowHeight = 80;
    for (const auto& [id, quarrinID] : QuarrinSectionIDs)
        stored.Sections.erase(quarrinID);
    BinaryWriter to;
    stored.PersistData(to);

    BinaryReader from(to.Bytes(), PersistID::Make(1));
    // This object begins with all built-in panes, including those for Quarrin. Reading the file
    // must not leave these in place, or the copy with the height of 80 would never be made.
    ViewSections sections;
    ASSERT_TRUE(sections.UnpersistData(from));
    // Missing panes are filled in even for the current version, unlike missing columns, which
    // return only for an older one.
    sections.LoadDefaultsWhereNeeded(CurrentVersion);
    EXPECT_EQ(sections[ViewSectionID::QuarrinAssets].Settings.Views[0].RowHeight, 80);
}

TEST(ViewSections, TheListsForQuarrinHaveTheseColumnsByDefault) {
    // The user can choose among several views of the assets.
    constexpr size_t Standard = 0, Activity = 1;
    const ViewSections sections;
    const auto& views = sections[ViewSectionID::QuarrinAssets].Settings.Views;
    EXPECT_EQ(GetColumnNumbers(views[Standard].Columns),
              GetColumnNumbers(MakeColumns(
                  {ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTypeImg, ID::AssetTitle,
                   ID::AssetAddedAt, ID::AssetShootDateStr, ID::AssetUploadedAt, ID::AssetEditorialUseOnlyImg,
                   ID::AssetQuarrinCollectionName, ID::AssetErrorCountImg, ID::AssetStatusStr})));
    EXPECT_EQ(GetColumnNumbers(views[Activity].Columns),
              GetColumnNumbers(MakeColumns({ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTitle,
                                            ID::AssetCollectionCode, ID::AssetAlternateId, ID::AssetCity,
                                            ID::AssetProvinceState, ID::AssetCopyright, ID::AssetCreditLine})));
}

TEST(ViewSections, TheReplacementOfASortedColumnForQuarrinIsSortedToo) {
    // By default, the second view of the assets is sorted by the number of recent views. Accounts of Quarrin have
    // another column in its place, with the code of the collection and a width of its own.
    constexpr size_t SecondView = 1;
    constexpr int Descending = -1, WidthOfReplacement = 50;
    const ViewSections sections;
    const auto* replaced =
        sections[ViewSectionID::Assets].Settings.Views[SecondView].Columns.FindColumn(ID::AssetRecentViewsStr);
    const auto* replacement =
        sections[ViewSectionID::QuarrinAssets].Settings.Views[SecondView].Columns.FindColumn(ID::AssetCollectionCode);
    ASSERT_TRUE(replaced && replacement);
    // This is a precondition: if the original column weren't sorted, the check of its replacement
    // would prove nothing about copying the sort order.
    ASSERT_EQ(replaced->Sort, Descending);
    EXPECT_EQ(replacement->Sort, Descending);
    EXPECT_EQ(replacement->Width, WidthOfReplacement);
}

TEST(ViewColumns, ColumnsThatOnlyMakeSenseForLumbreAreReplacedOrRemovedForQuarrin) {
    // The ID on Lumbre is replaced by the alternate ID. The old number of views, which comes from Lumbre, is removed.
    auto columns = MakeColumns({ID::AssetLumbreIDStr, ID::AssetViewChangesStr, ID::AssetV2Views});
    // Changes the list in place. Of three columns two remain: the replacement takes the first
    // position, and the column of view changes moves up behind it.
    columns.AdaptToQRN();
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetAlternateId, ID::AssetViewChangesStr})));
}

TEST(ViewColumns, AListIsSortedByTheChosenColumnOrElseByTheFirstThatAllowsIt) {
    constexpr int Thumbnail = 0, Title = 1, Date = 2;
    constexpr bool Ascending = true;
    auto columns = MakeColumns({ID::AssetThumb, ID::AssetTitle, ID::AssetAddedAt});
    // The expected index 1 depends on this. If the thumbnail allowed sorting, the first suitable
    // column would be at index 0.
    ASSERT_FALSE(columns.Columns[Thumbnail].ColumnDef()->AllowSort);
    EXPECT_EQ(columns.GetSortColumnIdx(), Title);

    // The column is chosen by the name of its property, not by its ID or index.
    columns.SetSortProperty(columns.Columns[Date].ColumnDef()->Property, !Ascending);
    EXPECT_EQ(columns.GetSortColumnIdx(), Date);
    EXPECT_FALSE(columns.GetSortColumn()->SortIsAscending());

    // An unknown property also ends the earlier choice: the result goes back from index 2 to index
    // 1, instead of staying at the date.
    columns.SetSortProperty(u"a column that the view lacks", Ascending);
    EXPECT_EQ(columns.GetSortColumnIdx(), Title);
    // Callers must expect null here, because an empty view has no column to fall back on.
    EXPECT_EQ(ViewColumns().GetSortColumn(), nullptr) << "a view without columns has a sorted one";
}

TEST(ViewColumns, InsertingAColumnMovesItIfTheViewAlreadyHasIt) {
    auto columns = MakeColumns({ID::AssetThumb, ID::AssetTitle, ID::AssetBatchName});
    columns.Insert(0, ViewColumn(ID::AssetTitle));
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetTitle, ID::AssetThumb, ID::AssetBatchName})));

    constexpr qsizetype BehindTheEnd = 99;
    // An index that is too large means the end. The thumbnail first leaves index 1, and is then
    // added behind the batch name, so there are still three columns.
    columns.Insert(BehindTheEnd, ViewColumn(ID::AssetThumb));
    EXPECT_EQ(GetColumnNumbers(columns),
              GetColumnNumbers(MakeColumns({ID::AssetTitle, ID::AssetBatchName, ID::AssetThumb})));
}

TEST(ViewSection, PreviewSizesAreRoundedToMultiplesOfTen) {
    // A number in the middle is rounded to the even multiple: 20 or 40.
    const struct {
        // Both 25 and 35 are needed: always rounding a half up would turn 25 into 30, and always
        // rounding it down would turn 35 into 30.
        int stored, expected;
    } cases[] = {
        {.stored = 24, .expected = 20}, {.stored = 25, .expected = 20}, {.stored = 26, .expected = 30},
        {.stored = 35, .expected = 40}, {.stored = 0, .expected = 0},
    };

    // All cases share one pane, so each size must replace the previous one. The last case shows
    // that 0 is kept as a size, and doesn't bring back this pane's default of 50.
    ViewSection pane(ViewSectionID::Stats);
    for (const auto& [stored, expected] : cases) {
        pane.SetPreviewSize(PreviewSizeID::Charts, stored);
        EXPECT_EQ(pane.GetPreviewSize(PreviewSizeID::Charts), expected) << "stored size " << stored;
    }
}

TEST(ViewSection, ThePaneWithoutAListHasLargerCharts) {
    EXPECT_EQ(ViewSection(ViewSectionID::Stats).GetPreviewSize(PreviewSizeID::Charts), 50);
    EXPECT_EQ(ViewSection(ViewSectionID::Assets).GetPreviewSize(PreviewSizeID::Charts), 20);
}

} // namespace

} // namespace Velmora
