#pragma once

#include <QString>

/// Short texts that occur in many places and must look the same everywhere.
namespace Velmora::Literals {

inline constexpr QStringView ListSeparator = u",";
/// In French, there is a space before the colon.
inline constexpr QStringView FrenchLabelSeparator = u"\u00a0: ";
/// Separates a label from its value, as in "Title: Sea". It depends on the language, so the class Phrases sets it.
inline QStringView LabelSeparator = FrenchLabelSeparator.sliced(1);
/// The colon behind the label of a field. It depends on the language, too.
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
/// Separates the ID of the contract from the month in the name of a royalty statement.
inline constexpr QStringView PeriodSeparator = u" ";

} // namespace Velmora::Literals
