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

    bool GetState(int segment) const override { return states[segment]; }

    void SetText(int segment, const QString& text) override { SetAt(texts, segment, text); }

    void SetTooltip(int segment, const QString& text) override { SetAt(tooltips, segment, text); }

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
        list.resize(std::max(int(list.size()), index + 1));
        list[index] = value;
    }
};

class Choice final : public IChoiceVM {
public:
    int SelectedIndex() const override { return selected; }

    void SetSelectedIndex(int index) override { selected = index; }

    void SetSilentSelectedIndex(int index) override { selected = index; }

    int ItemCount() const override { return 3; }

    void SetTooltip(int index, const QString& text) override { tooltips[index] = text; }

    int selected = -1;
    std::map<int, QString> tooltips;
};

/// The flags of FlagBank::BatchListStatus.
constexpr int NewBatches = 1, ReadyBatches = 2, PendingBatches = 4, ClosedBatches = 8, BatchesToRevise = 16;
/// Some flags of FlagBank::AssetListType.
constexpr int Illustrations = 2, EditorialVideos = 16;

class ListFilterVMTest : public TestWorld {};

TEST_F(ListFilterVMTest, TheActiveSegmentShowsAndHidesNewReadyAndPendingBatches) {
    constexpr auto Bank = FlagBank::BatchListStatus;
    constexpr int ActiveSegment = 0, ToReviseSegment = 1;
    Segments segments;
    BatchListStatusVM filter(segments);
    filter.Load();
    Dbs::Options().SetFlag(Bank, false, NewBatches | PendingBatches | ClosedBatches);
    filter.ModelToView();
    EXPECT_EQ(segments.states, (QList<bool>{true, true, false})) << "one of the three flags must be enough";
    EXPECT_EQ(segments.texts, (QStringList{"Active", "To revise", "Closed"}));
    EXPECT_EQ(segments.tooltips[ActiveSegment], "Batches with status: New, Ready, Pending – on");

    int listUpdates = 0;
    const Connection onReset = Dbs::Batches().CollectionChangedUnthrottled.connect([&](const auto&) { ++listUpdates; });
    segments.Click(ActiveSegment);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(Bank, NewBatches | ReadyBatches | PendingBatches));
    EXPECT_TRUE(segments.tooltips[ActiveSegment].endsWith("off"));
    EXPECT_EQ(listUpdates, 1);
    segments.Click(ActiveSegment);
    for (const int flag : {NewBatches, ReadyBatches, PendingBatches})
        EXPECT_TRUE(Dbs::Options().IsFlagSet(Bank, flag)) << flag;

    segments.Click(ToReviseSegment);
    Dbs::Options().Reset();
    EXPECT_EQ(segments.states, (QList<bool>{true, true, true})) << "the segments don't show the default settings";
    EXPECT_EQ(listUpdates, 4);

    filter.Unload();
    segments.Click(ToReviseSegment);
    EXPECT_TRUE(Dbs::Options().IsFlagSet(Bank, BatchesToRevise)) << "the filter has reacted after Unload";
}

TEST_F(ListFilterVMTest, TheFourthSegmentFiltersIllustrationsOnLumbreAndEditorialVideosOnQuarrin) {
    constexpr auto Bank = FlagBank::AssetListType;
    constexpr int FourthSegment = 3;
    Segments segments;
    AssetListTypeVM filter(segments);
    filter.Load();
    filter.ModelToView();
    segments.Click(FourthSegment);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(Bank, Illustrations));
    EXPECT_TRUE(Dbs::Options().IsFlagSet(Bank, EditorialVideos));
    EXPECT_TRUE(segments.tooltips[FourthSegment].startsWith("Illustration"));

    Dbs::Admin().Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    filter.ModelToView();
    EXPECT_TRUE(segments.states[FourthSegment]);
    segments.Click(FourthSegment);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(Bank, EditorialVideos));
    EXPECT_TRUE(segments.tooltips[FourthSegment].startsWith("Editorial video"));
}

TEST_F(ListFilterVMTest, TheSaleFilterOfTheStatisticsDoesntChangeTheSettings) {
    constexpr int RegularSegment = 0, ConnectSegment = 1;
    constexpr int RegularFlag = 1;
    Segments segments;
    StatsSaleTypeVM filter(segments);
    filter.SetIncludeRegular(true);
    filter.Load();
    filter.ModelToView();
    EXPECT_EQ(segments.states, (QList<bool>{true, false}));
    segments.Click(RegularSegment);
    segments.Click(ConnectSegment);
    EXPECT_FALSE(filter.IncludeRegular());
    EXPECT_TRUE(filter.IncludeConnect());
    EXPECT_TRUE(Dbs::Options().IsFlagSet(FlagBank::StatementListType, RegularFlag))
        << "the statistics have changed the filter of the list of statements";
}

TEST_F(ListFilterVMTest, AChosenViewIsStoredAfterWillChangeWasRaised) {
    Choice choice;
    BatchViewSelectorVM views(choice);
    views.Load();
    views.Activate();
    EXPECT_EQ(choice.selected, 0);
    EXPECT_EQ(choice.tooltips[1], "View 2: statistics");
    const auto getStoredIndex = [] { return Dbs::Options().View(ViewSectionID::Batches).Settings.ActiveIndex; };
    int indexAtWillChange = -1;
    const Connection onWillChange = views.WillChange.connect([&] { indexAtWillChange = getStoredIndex(); });
    choice.selected = 2;
    choice.SelectionChanged();
    EXPECT_EQ(indexAtWillChange, 0);
    EXPECT_EQ(getStoredIndex(), 2);
}

} // namespace

} // namespace Velmora
