/*
 * Tests the view-models that filter lists or switch their views, using fake controls that a test
 * operates as a user would. A click flips a segment and raises SelectionChanged, after which the
 * test reads the stored options, or the view-model itself in the case of the statistics. In the
 * other direction, a test changes the options and checks what the segments show. Load comes before
 * the first click, and ModelToView must have filled the segments by then, since a click flips an
 * existing state.
 */
#include "viewmodels/ListFilterVM.h"

#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"
#include "viewmodels/ViewSelectorVM.h"

namespace Velmora {

namespace {

class Segments final : public ISegmentsMultiVM {
public:
    void SetState(int segment, bool on) override { SetAt(states, segment, on); }

    // Unlike the setters, this doesn't grow the list, so the segment must have been set before.
    bool GetState(int segment) const override { return states[segment]; }

    void SetText(int segment, const QString& text) override { SetAt(texts, segment, text); }

    void SetTooltip(int segment, const QString& text) override { SetAt(tooltips, segment, text); }

    // The state is flipped before the event is raised, so that a listener already reads the new
    // one.
    void Click(int segment) {
        states[segment] = !states[segment];
        SelectionChanged();
    }

    QList<bool> states;
    QStringList texts;
    QStringList tooltips;

private:
    template <typename T>
    static void SetAt(QList<T>& list, int index, const T& value) {
        // The lists start empty and grow on demand: setting segment 2 first gives three entries,
        // with defaults at 0 and 1. The maximum keeps a later call for a lower segment from
        // cutting the list.
        list.resize(std::max(int(list.size()), index + 1));
        list[index] = value;
    }
};

class Choice final : public IChoiceVM {
public:
    int SelectedIndex() const override { return selected; }

    void SetSelectedIndex(int index) override { selected = index; }

    // Neither setter raises SelectionChanged in this fake, so a test that plays the user must
    // raise it itself.
    void SetSilentSelectedIndex(int index) override { selected = index; }

    // Fixed, whatever the view-model does, so the positions 0 to 2 are valid.
    int ItemCount() const override { return 3; }

    void SetTooltip(int index, const QString& text) override { tooltips[index] = text; }

    int selected = -1;
    std::map<int, QString> tooltips;
};

/// The flags of FlagBank::BatchListStatus.
constexpr int NewBatches = 1, ReadyBatches = 2, PendingBatches = 4, ClosedBatches = 8, BatchesToRevise = 16;
/// Some flags of FlagBank::AssetListType.
constexpr int Illustrations = 2, EditorialVideos = 16;

class ListFilterVMTest : public TestWorld {
protected:
    static bool IsAnyShown(int batches) { return Dbs::Options().IsFlagSet(FlagBank::BatchListStatus, batches); }
};

/// Tests the filter above the list of batches. It has the segments "Active", "To revise" and "Closed".
class BatchFilterTest : public ListFilterVMTest {
protected:
    BatchFilterTest() {
        filter.Load();
        filter.ModelToView();
    }

    static constexpr int ActiveSegment = 0, ToReviseSegment = 1;
    static constexpr bool On = true, Off = false;

    // Must be declared before the filter, which is constructed with it.
    Segments segments;
    BatchListStatusVM filter{segments};
};

TEST_F(BatchFilterTest, TheSegmentActiveIsOnIfTheListShowsNewReadyOrPendingBatches) {
    // The mask is 1 + 4 + 8 = 13, so the flags 2 and 16 stay set. Ready batches alone are enough
    // to keep the first segment on.
    Dbs::Options().SetFlag(FlagBank::BatchListStatus, Off, NewBatches | PendingBatches | ClosedBatches);
    // Only ready batches and those to revise are still shown.
    filter.ModelToView();
    EXPECT_EQ(segments.texts, (QStringList{"Active", "To revise", "Closed"}));
    EXPECT_EQ(segments.states, (QList<bool>{On, On, Off}));
    // The text names all three statuses of the segment, although two of them are hidden at this
    // point.
    EXPECT_EQ(segments.tooltips[ActiveSegment], "Batches with status: New, Ready, Pending – on");
}

TEST_F(BatchFilterTest, AClickOnTheSegmentActiveHidesOrShowsNewReadyAndPendingBatches) {
    segments.Click(ActiveSegment);
    EXPECT_FALSE(IsAnyShown(NewBatches | ReadyBatches | PendingBatches));
    EXPECT_TRUE(segments.tooltips[ActiveSegment].endsWith("off"));
    segments.Click(ActiveSegment);
    // Each status is checked by itself, so that one which stayed hidden can't go unnoticed behind
    // the others.
    EXPECT_TRUE(IsAnyShown(NewBatches));
    EXPECT_TRUE(IsAnyShown(ReadyBatches));
    EXPECT_TRUE(IsAnyShown(PendingBatches));
}

TEST_F(BatchFilterTest, EachChangeOfTheFilterUpdatesTheListOnce) {
    int listUpdates = 0;
    const Connection onReset = Dbs::Batches().CollectionChangedUnthrottled.connect([&](const auto&) { ++listUpdates; });
    // This click changes three flags at once, yet the list may be updated only once.
    segments.Click(ActiveSegment);
    EXPECT_EQ(listUpdates, 1);
    segments.Click(ToReviseSegment);
    EXPECT_EQ(listUpdates, 2);
    // Both segments are off by now, so the reset brings back several flags, again with a single
    // update.
    Dbs::Options().Reset();
    EXPECT_EQ(listUpdates, 3);
}

TEST_F(BatchFilterTest, AResetOfTheSettingsSwitchesAllSegmentsOn) {
    segments.Click(ToReviseSegment);
    // ModelToView isn't called afterwards: the loaded filter must notice the reset by itself.
    Dbs::Options().Reset();
    EXPECT_EQ(segments.states, (QList<bool>{On, On, On}));
}

TEST_F(BatchFilterTest, AfterUnloadTheFilterNoLongerReactsToClicks) {
    // At first, the list shows all batches. The click would hide those to revise.
    filter.Unload();
    segments.Click(ToReviseSegment);
    EXPECT_TRUE(IsAnyShown(BatchesToRevise));
}

TEST_F(ListFilterVMTest, TheFourthSegmentFiltersIllustrationsOnLumbreAndEditorialVideosOnQuarrin) {
    // Each site accepts only one of these types, so both use the same segment. By default, all types are shown.
    constexpr int FourthSegment = 3;
    const auto isShown = [](int type) { return Dbs::Options().IsFlagSet(FlagBank::AssetListType, type); };
    Segments segments;
    AssetListTypeVM filter(segments);
    filter.Load();
    filter.ModelToView();
    EXPECT_TRUE(segments.tooltips[FourthSegment].startsWith("Illustration"));
    // Clears only the flag 2. The flag 16 must survive, although the same segment stands for it on
    // the other site.
    segments.Click(FourthSegment);
    EXPECT_FALSE(isShown(Illustrations));
    EXPECT_TRUE(isShown(EditorialVideos));

    Dbs::Admin().Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    // Binds the segment to the flag 16, which is still set. So it turns on again, although the
    // click above had switched it off.
    filter.ModelToView();
    EXPECT_TRUE(segments.tooltips[FourthSegment].startsWith("Editorial video"));
    EXPECT_TRUE(segments.states[FourthSegment]) << "the segment still shows the filter for illustrations";
    segments.Click(FourthSegment);
    EXPECT_FALSE(isShown(EditorialVideos));
}

TEST_F(ListFilterVMTest, TheStatisticsAndTheListOfStatementsHaveSeparateFilters) {
    // Both have a filter for sales, with the segments "Regular" and "Connect". The settings store only that of the
    // list.
    constexpr int RegularSegment = 0, ConnectSegment = 1;
    // Reads the whole number instead of single flags, so that a change to any bit is noticed.
    const auto getFilterOfList = [] { return Dbs::Options().Data().Flags[size_t(FlagBank::StatementListType)]; };
    const qint32 filterOfListBefore = getFilterOfList();
    Segments segments;
    StatsSaleTypeVM filterOfStatistics(segments);
    // Open the statistics. They begin with the regular sales only.
    filterOfStatistics.SetIncludeRegular(true);
    // The choice of regular sales was made before loading and must still be there when ModelToView
    // fills the segments.
    filterOfStatistics.Load();
    filterOfStatistics.ModelToView();
    EXPECT_TRUE(segments.states[RegularSegment]);
    EXPECT_FALSE(segments.states[ConnectSegment]);
    // The user changes both segments.
    segments.Click(RegularSegment);
    // Together, the clicks turn the states on and off into off and on, so both directions of a
    // change are covered.
    segments.Click(ConnectSegment);
    EXPECT_FALSE(filterOfStatistics.IncludeRegular());
    EXPECT_TRUE(filterOfStatistics.IncludeConnect());
    EXPECT_EQ(getFilterOfList(), filterOfListBefore) << "the list of statements has another filter, too";
}

TEST_F(ListFilterVMTest, WillChangeIsRaisedWhileThePreviousViewIsStillActive) {
    // So listeners can still read the columns that the list has shown until now.
    Choice choice;
    BatchViewSelectorVM views(choice);
    views.Load();
    views.Activate();
    const auto getActiveView = [] { return Dbs::Options().View(ViewSectionID::Batches).Settings.ActiveIndex; };
    // No view has this position, so the test also fails if the event is never raised.
    int activeViewDuringEvent = -1;
    const Connection onWillChange = views.WillChange.connect([&] { activeViewDuringEvent = getActiveView(); });
    const int previousView = 0, newView = 2;
    EXPECT_EQ(choice.selected, previousView);
    // Imitates the user: the control already shows position 2 when the event is raised, while the
    // stored position must still be 0 during WillChange and become 2 only afterwards.
    choice.selected = newView;
    choice.SelectionChanged();
    EXPECT_EQ(activeViewDuringEvent, previousView);
    EXPECT_EQ(getActiveView(), newView);
}

TEST_F(ListFilterVMTest, TheToolTipOfAViewHasItsNumberAndPurpose) {
    Choice choice;
    BatchViewSelectorVM views(choice);
    views.Load();
    views.Activate();
    const int secondView = 1;
    // Positions count from 0 but the numbers shown to the user from 1, so position 1 is "View 2".
    EXPECT_EQ(choice.tooltips[secondView], "View 2: statistics");
}

} // namespace

} // namespace Velmora
