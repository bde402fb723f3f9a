#pragma once

#include "runtime/UISection.h"
#include "shell/NSVLViewController.h"

namespace Velmora {

class EmptyState;

/// The pane of a section that has nothing to list yet: it tells how to get there.
class EmptyPane final : public NSVLViewController {
public:
    explicit EmptyPane(UISection section) : section_(section) {}

    /// Tells in a list's place what belongs in the section, and how it gets there.
    static void Describe(EmptyState& state, UISection section);

    void Refresh() override {}

    void Localize() override;

protected:
    QWidget* MakeView() override;

    void OnLoad() override { Localize(); }

    void OnUnload() override {}

private:
    UISection section_;
    EmptyState* state_ = nullptr;
};

} // namespace Velmora
