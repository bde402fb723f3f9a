#include "viewmodels/VM.h"

#include "viewmodels/ControlInterfaces.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct Form : VM {
    Event<> Changed;
    QString calls;

    void OnLoad() override {
        calls += "load ";
        // This second call must have no effect.
        Load();
    }

    void OnUnload() override { calls += "unload "; }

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
    form.Load();
    form.Load();
    form.Unload();
    form.Unload();
    form.Load();
    EXPECT_EQ(form.calls, "load unload load ");
}

TEST(VM, SilentActionsRaiseNoEventsAndMayBeNestedOrThrow) {
    Form form;
    int changes = 0;
    form.Changed.connect([&] { ++changes; });
    form.Silently([&] {
        form.Silently([&] { form.Change(); });
        form.Change();
    });
    EXPECT_EQ(changes, 0);
    EXPECT_THROW(form.Silently([] { throw Exception("no such control"); }), Exception);
    form.Change();
    EXPECT_EQ(changes, 1);
}

} // namespace Velmora
