#pragma once

#include "catalogue/Language.h"

/// Functions that compare and convert the texts of keywords by the rules of their language. Without a `language`, they
/// use the keyword language of the settings, which only the main thread may read. Other threads must pass a language.
namespace Velmora::KeywordText {

const Velmora::Language& Language();

QString ToLower(const QString& text, const Velmora::Language& language = Language());

/// Returns the text in a form for comparisons: in lower case, and with accented letters as single characters.
QString Normalize(const QString& text, const Velmora::Language& language = Language());

/// Compares two keywords for sorting by the rules of the keyword language. Returns a number below 0, 0 or above 0. Main
/// thread only.
int Compare(const QString& a, const QString& b);

} // namespace Velmora::KeywordText
