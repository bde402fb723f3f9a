#pragma once

#include <QString>

/// Short texts that many places share and that must look alike everywhere.
namespace Velmora::Literals {

inline constexpr QStringView ListSeparator = u",";
/// As French writes it, with a space before the colon.
inline constexpr QStringView FrenchLabelSeparator = u"\u00a0: ";
/// Between a label and its value. It follows the interface language (see Phrases).
inline QStringView LabelSeparator = FrenchLabelSeparator.sliced(1);
/// Behind the label of a field.
inline QStringView LabelColon = FrenchLabelSeparator.sliced(1, 1);
inline constexpr QStringView Ellipsis = u"…";
inline constexpr QStringView ChangeArrow = u" → ";
inline constexpr QStringView OpeningBracket = u" (";
inline constexpr QStringView ClosingBracket = u")";
inline constexpr QStringView UnknownCode = u"?";
inline constexpr QStringView MissingValue = u"–";
inline constexpr QStringView AlertLineBreak = u"\n";
/// The agency's two sites, as its services and statements name them.
inline constexpr QStringView QuarrinDomain = u"quarrin.example";
inline constexpr QStringView LumbreDomain = u"lumbre.example";
/// Between a contract and its period.
inline constexpr QStringView PeriodSeparator = u" ";

} // namespace Velmora::Literals
