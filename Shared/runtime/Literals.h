#pragma once

#include <QString>

/// Short texts that many places share and that must look alike everywhere.
namespace Velmora::Literals {

inline constexpr QStringView ListSeparator = u",";
inline constexpr QStringView LabelSeparator = u": ";
inline constexpr QStringView Ellipsis = u"…";
inline constexpr QStringView ChangeArrow = u" → ";
inline constexpr QStringView CountOpen = u" (";
inline constexpr QStringView CountClose = u")";
inline constexpr QStringView UnknownCode = u"?";
inline constexpr QStringView MissingValue = u"–";
inline constexpr QStringView AlertLineBreak = u"\n";
/// The agency's two sites, as its services and statements name them.
inline constexpr QStringView QuarrinDomain = u"quarrin.example";
inline constexpr QStringView LumbreDomain = u"lumbre.example";
/// Between a contract and its period.
inline constexpr QStringView PeriodSeparator = u" ";

} // namespace Velmora::Literals
