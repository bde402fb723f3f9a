#pragma once

#include <QString>

/// Short texts that occur in many places and must look the same everywhere.
namespace Velmora::Literals {

inline constexpr QStringView ListSeparator = u",";
/// French has a space before the colon.
inline constexpr QStringView FrenchLabelSeparator = u"\u00a0: ";
/// Between a label and its value. Phrases changes it when the user chooses another language.
inline QStringView LabelSeparator = FrenchLabelSeparator.sliced(1);
/// After the label of a field. It changes with the language, too.
inline QStringView LabelColon = FrenchLabelSeparator.sliced(1, 1);
inline constexpr QStringView Ellipsis = u"…";
inline constexpr QStringView ChangeArrow = u" → ";
inline constexpr QStringView OpeningBracket = u" (";
inline constexpr QStringView ClosingBracket = u")";
inline constexpr QStringView UnknownCode = u"?";
inline constexpr QStringView MissingValue = u"–";
inline constexpr QStringView AlertLineBreak = u"\n";
/// The domains of the agency's two sites, as its services and statements write them.
inline constexpr QStringView QuarrinDomain = u"quarrin.example";
inline constexpr QStringView LumbreDomain = u"lumbre.example";
/// Between the ID of a contract and the month, in the name of a royalty statement.
inline constexpr QStringView PeriodSeparator = u" ";

} // namespace Velmora::Literals
