#pragma once

#include "operations/Macro_GetKeywordSuggestions.h"

namespace Velmora {

/// Suggests the terms for the main colours of an asset's picture.
class Macro_GetColorSuggestions final : public Macro_GetKeywordSuggestions {
protected:
    Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) override;
};

} // namespace Velmora
