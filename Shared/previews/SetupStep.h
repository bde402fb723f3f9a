#pragma once

#include "runtime/Enum.h"

#include <optional>

namespace Velmora {

enum class Phrase;

/// The steps that fill the lists and pages of a new user.
enum class SetupStep { SignIn, OpenSync, ImportStatements };

template <>
inline constexpr auto EnumMembers<SetupStep> = EnumTable<SetupStep>({
    {SetupStep::SignIn, u"SignIn"},
    {SetupStep::OpenSync, u"OpenSync"},
    {SetupStep::ImportStatements, u"ImportStatements"},
});

/// Returns the next step before the first sync: to sign in, or to open the sync. Returns nothing after the first sync.
std::optional<SetupStep> GetNextSetupStep();

/// Returns the text of the button that starts this step.
Phrase GetSetupStepTitle(SetupStep step);

/// Opens the window or section where the user takes the step.
void StartSetupStep(SetupStep step);

} // namespace Velmora
