/*
 * Tests the base class VM through a small form that logs its hooks and gives access to DoEvent and
 * DoSilent.
 */
#include "viewmodels/VM.h"

#include "viewmodels/ControlInterfaces.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct Form : VM {
    Event<> Changed;
    QStringList calls;

    void OnLoad() override {
        // VM must count as loaded before it calls this hook. Otherwise Load and OnLoad would call
        // each other without end.
        calls << "OnLoad";
        // This second call must have no effect.
        Load();
    }

    void OnUnload() override { calls << "OnUnload"; }

    void Change() { DoEvent(Changed); }

    template <typename Action>
    void Silently(Action action) {
        DoSilent(action);
    }
};

} // namespace

TEST(VM, AViewModelLoadsAndUnloadsOnlyOnceInARow) {
    Form form;
    form.Unload();
    EXPECT_EQ(form.calls, QStringList()) << "the view-model wasn't loaded yet";
    form.Load();
    form.Load();
    EXPECT_EQ(form.calls, QStringList("OnLoad"));
    form.Unload();
    form.Unload();
    EXPECT_EQ(form.calls, QStringList({"OnLoad", "OnUnload"}));
    form.Load();
    EXPECT_EQ(form.calls, QStringList({"OnLoad", "OnUnload", "OnLoad"}));
}

TEST(VM, SilentActionsRaiseNoEventsEvenIfTheyAreNested) {
    Form form;
    int events = 0;
    form.Changed.connect([&] { ++events; });
    form.Silently([&] {
        form.Silently([&] { form.Change(); });
        // The inner silent action is over, but the outer one still runs. A simple switch that the
        // inner one resets would let this event through.
        form.Change();
    });
    EXPECT_EQ(events, 0);
    form.Change();
    EXPECT_EQ(events, 1) << "the form raises no events after a silent action";
}

TEST(VM, AfterASilentActionThatThrowsEventsAreRaisedAgain) {
    Form form;
    int events = 0;
    form.Changed.connect([&] { ++events; });
    // The exception must reach the caller, and the silence must end all the same.
    EXPECT_THROW(form.Silently([] { throw Exception("no such control"); }), Exception);
    form.Change();
    EXPECT_EQ(events, 1);
}

} // namespace Velmora
