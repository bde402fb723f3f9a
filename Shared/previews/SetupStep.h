#pragma once

#include "runtime/Enum.h"

#include <optional>

namespace Velmora {

enum class Phrase;

/// What new users do to fill their empty lists and pages.
enum class SetupStep { SignIn, OpenSync, ImportStatements };

template <>
inline constexpr auto EnumMembers<SetupStep> = EnumTable<SetupStep>({
    {SetupStep::SignIn, u"SignIn"},
    {SetupStep::OpenSync, u"OpenSync"},
    {SetupStep::ImportStatements, u"ImportStatements"},
});

/// Returns the step that the user has yet to take to get the agency's records. After the first sync there is none.
std::optional<SetupStep> GetNextSetupStep();

/// The text of the button for this step.
Phrase GetSetupStepTitle(SetupStep step);

/// Opens the window or section where the user takes the step.
void StartSetupStep(SetupStep step);

} // namespace Velmora
