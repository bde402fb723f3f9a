#pragma once

#include "catalogue/Language.h"

/// Texts of keywords are written and compared as the language that they are in does it. Any thread may name that
/// language; without it, it is the one of the settings, which only the main thread may ask for.
namespace Velmora::KeywordText {

const Velmora::Language& Language();

QString ToLower(const QString& text, const Velmora::Language& language = Language());

/// Equal for texts that are the same keyword, however they are written.
QString Normalize(const QString& text, const Velmora::Language& language = Language());

/// Where a list sorts them: below 0, 0 or above 0. Main thread only.
int Compare(const QString& a, const QString& b);

} // namespace Velmora::KeywordText
