#pragma once

#include "catalogue/Language.h"

namespace Velmora::KeywordText {

// Texts of keywords are written and compared as in the keyword language of the settings. Main thread only.

const Velmora::Language& Language();

QString Lower(const QString& text);

/// Equal for texts that are the same keyword, however they are written.
QString Fold(const QString& text);

/// Where a list sorts them: below 0, 0 or above 0.
int Compare(const QString& a, const QString& b);

} // namespace Velmora::KeywordText
