#include "operations/Macro_GetVisualSuggestions.h"

#include "catalogue/Assets.h"
#include "catalogue/DigestMulti.h"
#include "catalogue/KeywordText.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "services/QRN.h"
#include "services/QRNCmd.h"
#include "vocabulary/KeywordSuggestions.h"

namespace Velmora {

namespace {

constexpr size_t MaxSuggestions = 25;

KRT_KeywordSuggestions FindMostFrequentKeywords(const QRN_Assets& hits) {
    DigestMulti<QString> ids;
    QHash<QString, QString> texts;
    for (const QRN_Asset* hit : hits.assets(false).value_or(std::vector<const QRN_Asset*>()))
        for (const QRN_keyword& keyword : hit->keywords) {
            if (KeywordSuggestions::IsTooGeneralToSuggest(keyword.keyword_id))
                continue;
            ids.Add(keyword.keyword_id);
            if (!texts.contains(keyword.keyword_id))
                texts.insert(keyword.keyword_id, keyword.text.value_or(QString()));
        }
    KRT_KeywordSuggestions found;
    for (const auto& [id, count] : ids.Values())
        if (found.size() < MaxSuggestions)
            found.push_back({.term_id = id, .term = texts[id]});
    return found;
}

} // namespace

Task<KRT_KeywordSuggestions> Macro_GetVisualSuggestions::GetVisualSuggestionsAsync(QUuid assetID,
                                                                                   std::stop_token stop) {
    try {
        const QString image = co_await QRN::UploadThumb(assetID, stop);
        const QByteArray answer =
            co_await QRNCmd::GetSearchByImageAsync(QRNKey::AccountSite, image, KeywordText::Language(), stop);
        const auto found = FindMostFrequentKeywords(co_await QRNCmd::ParseAssetsFromAnswerAsync(answer));
        if (const auto asset = Dbs::Assets()[assetID]) {
            const auto copy = std::make_shared<Asset>(*asset);
            // Store the terms in the catalogue, because the vocabulary file may be too old to contain them.
            copy->SetVisualSuggestions(StoreSuggestedTerms(found).IDs);
            copy->SetUpdatedAt(DateTime::Now());
            Dbs::Assets().AddOrUpdate(copy, true, Assets::BackgroundChangeID);
        }
        co_return found;
    } catch (...) {
        if (!stop.stop_requested())
            VL::ReportAppEvent(AppEvent::VisualSuggestionsFailed, std::current_exception(),
                               "Asset " + assetID.toString(QUuid::WithoutBraces));
        throw;
    }
}

Task<TermRefs> Macro_GetVisualSuggestions::GetSuggestionsAsync(QString phrase, std::stop_token stop) {
    const auto found = co_await GetVisualSuggestionsAsync(QUuid::fromString(phrase), stop);
    ThrowIfStopped(stop);
    ReportSuggestionsAsUsageData(found, {}, {});
    co_return StoreSuggestedTerms(found);
}

std::optional<std::vector<qint32>> Macro_GetVisualSuggestions::TryFetchResultFromCache(const QString& phrase) const {
    const auto asset = Dbs::Assets().GetForID(phrase);
    return asset ? asset->VisualSuggestions() : std::nullopt;
}

} // namespace Velmora
