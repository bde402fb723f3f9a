#pragma once

#include "runtime/Enum.h"

#include <optional>

namespace Velmora {

enum class Phrase;

/// What a new user has to do before lists and pages have something to show. Empty pages have a button for one of these
/// steps.
enum class SetupStep { SignIn, OpenSync, ImportStatements };

template <>
inline constexpr auto EnumMembers<SetupStep> = EnumTable<SetupStep>({
    {SetupStep::SignIn, u"SignIn"},
    {SetupStep::OpenSync, u"OpenSync"},
    {SetupStep::ImportStatements, u"ImportStatements"},
});

/// Returns SignIn if the user isn't signed in, or OpenSync if no sync has finished yet. Otherwise returns nothing.
std::optional<SetupStep> GetNextSetupStep();

/// Returns the text of the button that starts this step.
Phrase GetSetupStepTitle(SetupStep step);

/// Opens the window or section where the user can do this step. For SignIn, also starts the sign-in.
void StartSetupStep(SetupStep step);

} // namespace Velmora
