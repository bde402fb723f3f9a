#include "operations/Macro_LookupKeywords.h"

#include "base/Turns.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

constexpr qsizetype MostInBatch = 100;
constexpr qint64 FirstTick = 10'000;
constexpr qint64 TickInterval = 60'000;
constexpr int Retries = 5;

void StoreTag(const QString& text, const std::vector<KRT_SubmissionTerm>& found) {
    std::vector<std::shared_ptr<Term>> terms;
    for (const KRT_SubmissionTerm& term : found)
        if (const auto made = term.AsTerm())
            terms.push_back(made);
    TermRefs refs;
    refs.RegisterAndAddTerms(terms);
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(text, refs));
}

/// Who has them, wherever they were typed: what had no answer before the program ended still waits for it.
Task<QSet<QUuid>> FindAssetsWithAsync(QSet<QString> newTags) {
    return OnPool([newTags = std::move(newTags), assets = Dbs::Assets().Values()] {
        QSet<QUuid> ids;
        assets.ForEach([&](const auto& asset) {
            const auto& waiting = asset->Keywords->AutoMatch;
            if (std::any_of(waiting.keyBegin(), waiting.keyEnd(),
                            [&](const auto& text) { return newTags.contains(text); }))
                ids << asset->ID;
        });
        return ids;
    });
}

/// False while some of its keywords have no tag yet.
bool GiveMatchedTerms(const std::shared_ptr<Asset>& asset, bool areTyped) {
    auto [edit, areAllKnown] = UndoAssetTagTerms::TakeMatches(*asset);
    // The terms may be all that it lacked. They are never a reason to fall back.
    edit.updateStatus = areTyped && IsOneOf(asset->Status(), {AssetStatus::New, AssetStatus::Revise});
    // It isn't the user's own edit, so it can't be taken back.
    if (!edit.tagsToRemove.isEmpty() || !edit.termsToAdd.empty())
        UndoAssetTagTerms({asset}, edit).Do({});
    return areAllKnown;
}

} // namespace

Macro_LookupKeywords::Macro_LookupKeywords()
    : retryTimer_([this] { RetryTick(); }),
      onCredentials_(Dbs::Admin().CredentialsChanged.connect([this] { RequestRetry(); })),
      onSignedIn_(Macros::AfterLogin().SignedIn.connect([this] { RequestRetry(); })) {}

void Macro_LookupKeywords::Request(const QStringList& keywords, const std::vector<std::shared_ptr<Asset>>& assets,
                                   bool areTyped) {
    for (const QString& text : keywords)
        if (!text.isEmpty() && !queued_.contains(text)) {
            queued_ << text;
            queue_ << text;
        }
    for (const auto& asset : assets) {
        pendingAssets_ << asset->ID();
        if (areTyped)
            typedFor_ << asset->ID();
    }
    if (!Running() && !queue_.isEmpty())
        Forget(ProcessKeywordsAsync());
}

void Macro_LookupKeywords::RequestRetry() {
    if (retrySet_.isEmpty())
        return;
    lastError_ = RequestError::None;
    const QStringList texts = std::exchange(retrySet_, {}).values();
    Request(texts);
    KeywordStatusChanged(texts);
}

Task<> Macro_LookupKeywords::MatchForeignAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    QMap<QString, QStringList> byLocale;
    for (const QString& text : asset->Keywords().Texts)
        if (const QString locale = asset->Keywords().AutoMatch.value(text);
            !locale.isEmpty() && locale != KeywordText::Language().Locale)
            byLocale[locale] << text;
    for (const auto& [locale, texts] : byLocale.asKeyValueRange()) {
        const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop, locale);
        const Language& language = Refs::Languages().GetForLocale(locale);
        UndoAssetTagTerms::Edit edit{.updateStatus = false};
        for (const auto& [text, found] : *answer.keywords)
            for (const KRT_SubmissionTerm& meaning : found)
                // The user may have taken it off meanwhile.
                if (const auto term = meaning.AsTerm();
                    term && asset->Keywords().Exists(text)
                    && KeywordText::Fold(meaning.term, language) == KeywordText::Fold(text, language)) {
                    term->Change([&](TermFields& f) { f.Locale = locale; });
                    edit.termsToAdd.push_back(Dbs::Terms().AddOrUpdate(term)->ID());
                    if (found.size() == 1)
                        edit.tagsToRemove << text;
                    break;
                }
        UndoAssetTagTerms({asset}, edit).Do({});
        asset->Change([&](AssetFields& f) {
            for (const QString& text : texts)
                f.Keywords.Edit().WasAutoMatched(text);
        });
    }
}

RequestError Macro_LookupKeywords::ErrorFor(const QString& text) const {
    return lastError_ == RequestError::None && retrySet_.contains(text) ? RequestError::Server : lastError_;
}

void Macro_LookupKeywords::RetryTick() {
    if (retriesLeft_ == 0)
        return;
    --retriesLeft_;
    retryTimer_.Start(TickInterval);
    RequestRetry();
}

Task<> Macro_LookupKeywords::ProcessKeywordsAsync() {
    const Run run(*this);
    while (!queue_.isEmpty()) {
        const QStringList batch = queue_.mid(0, MostInBatch);
        queue_.remove(0, batch.size());
        for (const QString& text : batch)
            queued_.remove(text);
        co_await HandleAsync(batch);
        KeywordStatusChanged(batch);
    }
}

Task<> Macro_LookupKeywords::HandleAsync(QStringList batch) {
    const auto* language = &KeywordText::Language();
    try {
        const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(batch, NewToken());
        // It may have been asked in either.
        if (language != &KeywordText::Language())
            co_return Request(batch);
        Turns turns;
        QSet<QString> newTags;
        for (const auto& [text, terms] : *answer.keywords) {
            if (turns.IsOver())
                co_await turns.Next();
            const QString lower = KeywordText::Lower(text);
            if (!Dbs::Tags().ContainsKey(lower))
                newTags << lower;
            StoreTag(lower, terms);
        }
        for (const QString& text : batch) {
            retrySet_.remove(text);
            // The portal may leave out what it doesn't know.
            if (const QString lower = KeywordText::Lower(text); !Dbs::Tags().ContainsKey(lower))
                StoreTag(lower, {});
        }
        lastError_ = RequestError::None;
        if (!newTags.isEmpty())
            pendingAssets_.unite(co_await FindAssetsWithAsync(std::move(newTags)));
    } catch (...) {
        lastError_ = RequestErrorOf(std::current_exception());
        retrySet_.unite({batch.begin(), batch.end()});
        // Asking again signs nobody in.
        retriesLeft_ = lastError_ == RequestError::Server ? Retries : 0;
        if (retriesLeft_ > 0 && !retryTimer_.IsActive())
            retryTimer_.Start(FirstTick);
        VL::ReportAppEvent(AppEvent::KeywordLookupFailed, std::current_exception());
    }
    // The portal may be away for long, and some keywords are known without it.
    co_await ProcessAssets();
}

Task<> Macro_LookupKeywords::ProcessAssets() {
    // Photographers put the keywords that matter most first, so none gets its term before those.
    const auto isDue = [this](const QString& text) { return queued_.contains(text) && !Dbs::Tags().ContainsKey(text); };
    Turns turns;
    co_await turns.Next();
    for (const QUuid& id : std::exchange(pendingAssets_, {})) {
        // The edit that brings the keywords may not have reached all assets yet.
        while (turns.IsOver() || Dbs::UndoHandler().IsBusy())
            co_await turns.Next();
        const auto asset = Dbs::Assets()[id];
        if (!asset || !asset->AllowEdit())
            typedFor_.remove(id);
        else if (std::ranges::any_of(asset->Keywords().Texts, isDue))
            pendingAssets_ << id;
        else if (GiveMatchedTerms(asset, typedFor_.contains(id)))
            typedFor_.remove(id);
    }
}

} // namespace Velmora
