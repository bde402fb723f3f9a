#pragma once

#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

/// Whether a noun keeps its capital inside a sentence, as in German. The phrases themselves tell.
inline bool AreNounsCapitalized() {
    return Env::rsc(Phrase::KeywordsLowerCase).front().isUpper();
}

} // namespace Velmora
