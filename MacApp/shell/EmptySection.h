#pragma once

#include "base/Event.h"
#include "previews/SetupStep.h"
#include "runtime/UISection.h"

#include <vector>

namespace Velmora {

class EmptyState;
class NSButton;

/// Explains in an empty section how the user can fill its list, and offers a button for the next step.
class EmptySection {
public:
    EmptySection(EmptyState& state, UISection section);

    /// Updates the texts and the button after a change of the account or the language.
    void Update();

private:
    EmptyState& emptyState_;
    const UISection section_;
    SetupStep setupStep_ = {};
    /// This button is used for all steps, such as the sign-in and the first sync. If each step had its own, the sign-in
    /// would replace the button while its click is still being handled.
    NSButton* button_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
