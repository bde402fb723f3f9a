#pragma once

#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

/// True if nouns begin with a capital letter even within a sentence, as in German. The phrase below is "keywords" in
/// English and "Keywords" in German.
inline bool AreNounsCapitalized() {
    return Env::rsc(Phrase::KeywordsLowerCase).front().isUpper();
}

} // namespace Velmora
