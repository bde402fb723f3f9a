#pragma once

#include "operations/Macro_GetKeywordSuggestions.h"

#include <QUuid>

namespace Velmora {

/// Finds published pictures that look like an asset, and suggests their most frequent keywords. The asset stores the
/// result.
class Macro_GetVisualSuggestions final : public Macro_GetKeywordSuggestions {
public:
    /// Searches with the asset's large preview, and stores the suggested terms in the asset.
    static Task<KRT_KeywordSuggestions> GetVisualSuggestionsAsync(QUuid assetID, std::stop_token stop);

protected:
    Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) override;
    std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString& phrase) const override;
};

} // namespace Velmora
