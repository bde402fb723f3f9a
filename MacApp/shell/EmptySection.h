#pragma once

#include "base/Event.h"
#include "previews/SetupStep.h"
#include "runtime/UISection.h"

#include <vector>

namespace Velmora {

class EmptyState;
class NSButton;

/// Says in place of an empty list what belongs in the section and how it gets there. A button starts the next step.
class EmptySection {
public:
    EmptySection(EmptyState& state, UISection section);

    /// Shows the texts and the button that fit the account and the language now.
    void Update();

private:
    EmptyState& emptyState_;
    const UISection section_;
    SetupStep setupStep_ = {};
    /// It stays the same for all steps: the sign-in changes the step while the click on the button is still running.
    NSButton* button_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
