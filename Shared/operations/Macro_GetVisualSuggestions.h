#pragma once

#include "operations/Macro_GetKeywordSuggestions.h"

#include <QUuid>

namespace Velmora {

/// The keywords that published pictures have most often which look like an asset. The asset keeps them.
class Macro_GetVisualSuggestions final : public Macro_GetKeywordSuggestions {
public:
    /// Searches with the asset's small picture, and stores what it finds on the asset.
    static Task<KRT_KeywordSuggestions> GetVisualSuggestionsAsync(QUuid assetID, std::stop_token stop);

protected:
    Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) override;
    std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString& phrase) const override;
};

} // namespace Velmora
