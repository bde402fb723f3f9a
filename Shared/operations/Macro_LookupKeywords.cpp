#include "operations/Macro_LookupKeywords.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macro_MatchKeywords.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

constexpr qsizetype MaxKeywordsPerRequest = 100;
constexpr qint64 FirstRetryMs = 10'000;
constexpr qint64 RetryIntervalMs = 60'000;
constexpr int MaxRetries = 5;

using Answer = QHash<QString, std::vector<KRT_SubmissionTerm>>;

void StoreTag(const QString& text, const std::vector<KRT_SubmissionTerm>& found) {
    std::vector<std::shared_ptr<Term>> terms;
    for (const KRT_SubmissionTerm& term : found)
        if (const auto newTerm = term.AsTerm())
            terms.push_back(newTerm);
    TermRefs refs;
    refs.RegisterAndAddTerms(terms);
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(text, refs));
}

/// Returns the terms for each keyword. The keys are the keywords in lower case.
///
/// If a single keyword is invalid, the portal refuses the whole request. Then this function requests each half
/// separately, until only the invalid keyword is left. The result has no entry for this keyword.
Task<Answer> LookUpAsync(QStringList texts, const Language* language, std::stop_token stop) {
    // These HTTP statuses mean that a keyword is invalid. Other failures have nothing to do with the keywords.
    constexpr int RefusalStatuses[] = {400, 414, 422};
    Answer found;
    if (texts.size() <= MaxKeywordsPerRequest)
        try {
            const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop, language->Locale);
            for (const auto& [text, terms] : *answer.keywords)
                found[KeywordText::ToLower(text, *language)] = terms;
            // The portal may leave out keywords that it doesn't know. Add an empty list of terms for them.
            for (const QString& text : texts)
                found[KeywordText::ToLower(text, *language)];
            co_return found;
        } catch (const APIHttpException& refusal) {
            if (std::ranges::count(RefusalStatuses, refusal.Status()) == 0)
                throw;
        }
    if (texts.size() > 1)
        for (const QStringList& half : {texts.mid(0, texts.size() / 2), texts.mid(texts.size() / 2)})
            found.insert(co_await LookUpAsync(half, language, stop));
    co_return found;
}

/// Returns the IDs of the assets that have one of these keywords, but haven't got a term for it yet.
Task<QSet<QUuid>> FindAssetsWithTagsAsync(QSet<QString> newTags) {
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

/// Adds the terms for keywords that were added in another language than the current keyword language.
void AddForeignTerms(const std::shared_ptr<Asset>& asset, const Answer& answer, const Language& language) {
    UndoAssetTagTerms::Edit edit{.updateStatus = false};
    QStringList answered;
    for (const QString& text : asset->Keywords().Texts) {
        // Skip the keyword unless it is still waiting for a lookup in this language. During the request, the user may
        // have removed it, and added it again in another language.
        if (asset->Keywords().AutoMatch.value(text) != language.Locale || !answer.contains(text))
            continue;
        answered << text;
        const auto meanings = answer[text];
        for (const KRT_SubmissionTerm& meaning : meanings)
            if (const auto term = meaning.AsTerm();
                term && KeywordText::Normalize(meaning.term, language) == KeywordText::Normalize(text, language)) {
                term->Change([&](TermFields& f) { f.Locale = language.Locale; });
                edit.termsToAdd.push_back(Dbs::Terms().AddOrUpdate(term)->ID());
                if (meanings.size() == 1)
                    edit.tagsToRemove << text;
                break;
            }
    }
    if (answered.isEmpty() || !asset->AllowEdit())
        return;
    UndoAssetTagTerms({asset}, edit).Do({});
    asset->Change([&](AssetFields& f) {
        for (const QString& text : answered)
            f.Keywords.Edit().WasAutoMatched(text);
    });
    // The asset now has fewer keywords that still have to be looked up. This change alone doesn't mark the catalogue as
    // changed, so do it here. Otherwise, the change might not be saved.
    Dbs::Assets().NotifyChanged();
}

/// Adds the terms of all keywords that have been looked up. Returns false if some keywords of the asset still have to
/// be looked up.
bool AddMatchedTerms(const std::shared_ptr<Asset>& asset, bool areTyped) {
    auto [edit, areAllKnown] = UndoAssetTagTerms::MatchTagsWithVocabularyTerms(*asset);
    // If the user has just typed the keywords, the new terms may complete an asset that is new or has to be revised. So
    // update its status. Don't update any other status: that could take a queued asset out of the upload queue,
    // although the user hasn't edited it.
    edit.updateStatus = areTyped && IsOneOf(asset->Status(), {AssetStatus::New, AssetStatus::Revise});
    // Apply this without adding it to the undo list, because it isn't the user's own edit.
    if (!edit.tagsToRemove.isEmpty() || !edit.termsToAdd.empty())
        UndoAssetTagTerms({asset}, edit).Do({});
    return areAllKnown;
}

} // namespace

Macro_LookupKeywords::Macro_LookupKeywords()
    : retryTimer_([this] { OnRetryTimer(); }),
      onCredentialsChanged_(Dbs::Admin().CredentialsChanged.connect([this] { RequestRetry(); })),
      onSignedIn_(Macros::AfterLogin().SignedIn.connect([this] { RequestRetry(); })) {}

void Macro_LookupKeywords::Request(const QStringList& keywords, const std::vector<std::shared_ptr<Asset>>& assets,
                                   bool areTyped) {
    for (const QString& text : keywords)
        if (!text.isEmpty() && !queuedTexts_.contains(text)) {
            queuedTexts_ << text;
            queue_ << text;
        }
    for (const auto& asset : assets) {
        pendingAssets_ << asset->ID();
        if (areTyped)
            assetsWithTypedKeywords_ << asset->ID();
    }
    if (!Running() && !queue_.isEmpty())
        Forget(ProcessKeywordsAsync());
}

void Macro_LookupKeywords::RequestRetry() {
    if (textsToRetry_.isEmpty())
        return;
    lastError_ = RequestError::None;
    const QStringList texts = std::exchange(textsToRetry_, {}).values();
    Request(texts);
    KeywordStatusChanged(texts);
}

Task<> Macro_LookupKeywords::MatchPendingKeywordsAsync(std::vector<std::shared_ptr<Asset>> assets,
                                                       std::stop_token stop) {
    TimeSlice timeSlice;
    QMap<QString, QSet<QString>> textsByLocale;
    for (const auto& asset : assets) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        const Keywords& keywords = asset->Keywords();
        for (const QString& text : keywords.Texts)
            if (keywords.AutoMatch.contains(text) && !(keywords.NeedsAutoMatch(text) && Dbs::Tags().ContainsKey(text)))
                textsByLocale[keywords.AutoMatch.value(text)] << text;
    }
    QString refusedText;
    bool hasNewAnswers = false;
    for (const auto& [locale, texts] : textsByLocale.asKeyValueRange()) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        const auto answer = co_await LookUpAsync(texts.values(), &language, stop);
        hasNewAnswers |= !answer.isEmpty();
        for (const QString& text : texts) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (!answer.contains(text))
                refusedText = text;
            else if (&language == &KeywordText::Language())
                StoreTag(text, answer[text]);
        }
        for (const auto& asset : assets) {
            // An edit of many assets may still be running and change the keywords of this asset, so wait for it.
            while (timeSlice.IsOver() || Dbs::UndoHandler().IsBusy())
                co_await timeSlice.YieldAsync();
            if (&language != &KeywordText::Language())
                AddForeignTerms(asset, answer, language);
        }
    }
    co_await Macros::LoadTermData().WaitForVocabularyAsync(stop);
    for (const auto& asset : assets) {
        while (timeSlice.IsOver() || Dbs::UndoHandler().IsBusy())
            co_await timeSlice.YieldAsync();
        if (asset->AllowEdit())
            AddMatchedTerms(asset, Macros::LookupKeywords().assetsWithTypedKeywords_.contains(asset->ID()));
    }
    // Other assets may have the same keywords. Let Macro_MatchKeywords add the new terms to them: it looks up all
    // keywords of an asset together, so that the terms get the same order as the keywords.
    if (hasNewAnswers)
        Macros::MatchKeywords().Request();
    if (!refusedText.isEmpty())
        throw Exception(Env::rsc(Phrase::KeywordNotLookedUp, refusedText));
}

RequestError Macro_LookupKeywords::GetReasonKeywordLookupFailed(const QString& keyword) const {
    return lastError_ == RequestError::None && textsToRetry_.contains(keyword) ? RequestError::Server : lastError_;
}

void Macro_LookupKeywords::OnRetryTimer() {
    if (retriesLeft_ == 0)
        return;
    --retriesLeft_;
    retryTimer_.Start(RetryIntervalMs);
    RequestRetry();
}

Task<> Macro_LookupKeywords::ProcessKeywordsAsync() {
    const Run run(*this);
    while (!queue_.isEmpty()) {
        // First add the terms that are already known, since the portal may take long to answer.
        co_await ProcessAssets();
        const QStringList texts = queue_.mid(0, MaxKeywordsPerRequest);
        queue_.remove(0, texts.size());
        for (const QString& text : texts)
            queuedTexts_.remove(text);
        co_await LookUpTextsAsync(texts);
        KeywordStatusChanged(texts);
    }
}

Task<> Macro_LookupKeywords::LookUpTextsAsync(QStringList texts) {
    const auto* language = &KeywordText::Language();
    try {
        const auto answer = co_await LookUpAsync(texts, language, NewStopToken());
        // If the keyword language has changed during the request, this answer is useless. Then ask again in the new
        // language.
        if (language != &KeywordText::Language())
            co_return Request(texts);
        TimeSlice timeSlice;
        QSet<QString> newTags;
        for (const auto& [text, terms] : answer.asKeyValueRange()) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            const auto known = Dbs::Tags()[text];
            const bool hadTerm = known && known->AutoMatchTerm();
            StoreTag(text, terms);
            // Other assets with this keyword can get a new term if this is the keyword's first lookup, or the first one
            // that has found a term with the same name as the keyword. Find these assets below.
            if (!known || (!hadTerm && Dbs::Tags()[text]->AutoMatchTerm()))
                newTags << text;
        }
        for (const QString& text : texts)
            if (Dbs::Tags().ContainsKey(KeywordText::ToLower(text)))
                textsToRetry_.remove(text);
            else
                textsToRetry_ << text;
        lastError_ = RequestError::None;
        if (!newTags.isEmpty())
            pendingAssets_.unite(co_await FindAssetsWithTagsAsync(std::move(newTags)));
    } catch (...) {
        QSet<QString> failed(texts.begin(), texts.end());
        // During an outage, the other keywords would fail too. Retry them later together with these.
        if (IsOutage(std::current_exception())) {
            failed.unite(std::exchange(queuedTexts_, {}));
            queue_.clear();
        }
        lastError_ = GetRequestError(std::current_exception());
        textsToRetry_.unite(failed);
        // If the user isn't signed in, repeating the request is useless before the next sign-in.
        retriesLeft_ = lastError_ == RequestError::Server ? MaxRetries : 0;
        if (retriesLeft_ > 0 && !retryTimer_.IsActive())
            retryTimer_.Start(FirstRetryMs);
        VL::ReportAppEvent(AppEvent::KeywordLookupFailed, std::current_exception());
    }
    // Add terms even after a failure. Some keywords were looked up earlier, and their assets shouldn't have to wait
    // until the outage is over.
    co_await ProcessAssets();
}

Task<> Macro_LookupKeywords::ProcessAssets() {
    // Photographers put the most important keywords first, and the terms must keep this order. So an asset gets no
    // terms while one of its keywords is still queued.
    const auto isStillQueued = [this](const QString& text) {
        return queuedTexts_.contains(text) && !Dbs::Tags().ContainsKey(text);
    };
    TimeSlice timeSlice;
    co_await timeSlice.YieldAsync();
    for (const QUuid& id : std::exchange(pendingAssets_, {})) {
        // An edit of many assets may still be running. Wait for it: an asset that hasn't got its new keywords yet would
        // get no terms for them.
        while (timeSlice.IsOver() || Dbs::UndoHandler().IsBusy())
            co_await timeSlice.YieldAsync();
        const auto asset = Dbs::Assets()[id];
        if (!asset || !asset->AllowEdit())
            assetsWithTypedKeywords_.remove(id);
        else if (std::ranges::any_of(asset->Keywords().Texts, isStillQueued))
            pendingAssets_ << id;
        else if (AddMatchedTerms(asset, assetsWithTypedKeywords_.contains(id)))
            assetsWithTypedKeywords_.remove(id);
    }
}

} // namespace Velmora
