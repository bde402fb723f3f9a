#pragma once

#include "runtime/Enum.h"

#include <optional>

namespace Velmora {

enum class Phrase;

/// What new users do to fill their empty lists and pages.
enum class FirstStep { SignIn, OpenSync, ImportStatements };

template <>
inline constexpr auto EnumMembers<FirstStep> = EnumTable<FirstStep>({
    {FirstStep::SignIn, u"SignIn"},
    {FirstStep::OpenSync, u"OpenSync"},
    {FirstStep::ImportStatements, u"ImportStatements"},
});

/// Returns the step that the user has yet to take to get the agency's records. After the first sync there is none.
std::optional<FirstStep> NextFirstStep();

/// The text of the button for this step.
Phrase TitleOf(FirstStep step);

/// Opens the window or section where the user takes the step.
void StartFirstStep(FirstStep step);

} // namespace Velmora
