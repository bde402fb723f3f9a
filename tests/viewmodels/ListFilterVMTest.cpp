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
    void SetState(int segment, bool on) override { Put(states, segment, on); }

    bool GetState(int segment) const override { return states[segment]; }

    void SetText(int segment, const QString& text) override { Put(texts, segment, text); }

    void SetTooltip(int segment, const QString& text) override { Put(tooltips, segment, text); }

    void Click(int segment) {
        states[segment] = !states[segment];
        SelectionChanged();
    }

    QList<bool> states;
    QStringList texts;
    QStringList tooltips;

private:
    template <typename T>
    static void Put(QList<T>& list, int index, const T& value) {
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

class ListFilterVMTest : public TestWorld {};

TEST_F(ListFilterVMTest, TheActiveSegmentShowsAndHidesNewReadyAndPendingBatches) {
    Segments segments;
    BatchListStatusVM filter(segments);
    filter.Load();
    Dbs::Options().SetFlag(FlagBank::BatchListStatus, false, 1 | 4 | 8);
    filter.ModelToView();
    EXPECT_EQ(segments.states, (QList<bool>{true, true, false})) << "one of its three states is enough";
    EXPECT_EQ(segments.texts, (QStringList{"Active", "To revise", "Closed"}));
    EXPECT_EQ(segments.tooltips[0], "Batches with status: New, Ready, Pending – on");

    int refiltered = 0;
    const Connection onReset = Dbs::Batches().CollectionChangedUnthrottled.connect([&](const auto&) { ++refiltered; });
    segments.Click(0);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(FlagBank::BatchListStatus, 1 | 2 | 4));
    EXPECT_TRUE(segments.tooltips[0].endsWith("off"));
    EXPECT_EQ(refiltered, 1);
    segments.Click(0);
    for (const int state : {1, 2, 4})
        EXPECT_TRUE(Dbs::Options().IsFlagSet(FlagBank::BatchListStatus, state)) << state;

    segments.Click(1);
    Dbs::Options().Reset();
    EXPECT_EQ(segments.states, (QList<bool>{true, true, true}));
    EXPECT_EQ(refiltered, 4);

    filter.Unload();
    segments.Click(1);
    EXPECT_TRUE(Dbs::Options().IsFlagSet(FlagBank::BatchListStatus, 16)) << "nobody listens any more";
}

TEST_F(ListFilterVMTest, TheFourthSegmentFiltersIllustrationsOnLumbreAndEditorialVideosOnQuarrin) {
    Segments segments;
    AssetListTypeVM filter(segments);
    filter.Load();
    filter.ModelToView();
    segments.Click(3);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(FlagBank::AssetListType, 2));
    EXPECT_TRUE(Dbs::Options().IsFlagSet(FlagBank::AssetListType, 16));
    EXPECT_TRUE(segments.tooltips[3].startsWith("Illustration"));

    Dbs::Admin().Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    filter.ModelToView();
    EXPECT_TRUE(segments.states[3]);
    segments.Click(3);
    EXPECT_FALSE(Dbs::Options().IsFlagSet(FlagBank::AssetListType, 16));
    EXPECT_TRUE(segments.tooltips[3].startsWith("Editorial video"));
}

TEST_F(ListFilterVMTest, TheSaleFilterOfTheStatisticsDoesntChangeTheSettings) {
    Segments segments;
    StatsSaleTypeVM types(segments);
    types.SetIncludeRegular(true);
    types.Load();
    types.ModelToView();
    EXPECT_EQ(segments.states, (QList<bool>{true, false}));
    segments.Click(0);
    segments.Click(1);
    EXPECT_FALSE(types.IncludeRegular());
    EXPECT_TRUE(types.IncludeConnect());
    EXPECT_TRUE(Dbs::Options().IsFlagSet(FlagBank::StatementListType, 1));
}

TEST_F(ListFilterVMTest, AChosenViewIsStoredAfterWillChangeWasRaised) {
    Choice choice;
    BatchViewSelectorVM views(choice);
    views.Load();
    views.Activate();
    EXPECT_EQ(choice.selected, 0);
    EXPECT_EQ(choice.tooltips[1], "View 2: statistics");
    int before = -1;
    const Connection onWillChange =
        views.WillChange.connect([&] { before = Dbs::Options().View(ViewSectionID::Batches).Settings.ActiveIndex; });
    choice.selected = 2;
    choice.SelectionChanged();
    EXPECT_EQ(before, 0);
    EXPECT_EQ(Dbs::Options().View(ViewSectionID::Batches).Settings.ActiveIndex, 2);
}

} // namespace

} // namespace Velmora
