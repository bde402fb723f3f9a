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

/// What the portal says to each word, in lower case. It refuses them all for the sake of one, so each half is asked for
/// alone then, and that one has no entry.
Task<Answer> LookUpAsync(QStringList texts, const Language* language, std::stop_token stop) {
    // They say that the words are at fault, and not the moment or the account.
    constexpr int RefusalStatuses[] = {400, 414, 422};
    Answer found;
    if (texts.size() <= MaxKeywordsPerRequest)
        try {
            const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop, language->Locale);
            for (const auto& [text, terms] : *answer.keywords)
                found[KeywordText::ToLower(text, *language)] = terms;
            // It may leave out what it doesn't know.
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

/// Who has them, wherever they were typed.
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

void AddForeignTerms(const std::shared_ptr<Asset>& asset, const Answer& answer, const Language& language) {
    UndoAssetTagTerms::Edit edit{.updateStatus = false};
    QStringList answered;
    for (const QString& text : asset->Keywords().Texts) {
        // The user may have taken it off meanwhile, and typed it again.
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
    // Marks alone are no change that it would announce.
    Dbs::Assets().NotifyChanged();
}

/// False while some of its keywords have no tag yet.
bool AddMatchedTerms(const std::shared_ptr<Asset>& asset, bool areTyped) {
    auto [edit, areAllKnown] = UndoAssetTagTerms::ResolvePendingTags(*asset);
    // The terms may be all that it lacked. They are never a reason to fall back.
    edit.updateStatus = areTyped && IsOneOf(asset->Status(), {AssetStatus::New, AssetStatus::Revise});
    // It isn't the user's own edit, so it can't be taken back.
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
            // The edit that brings the keywords may not have reached all assets yet.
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
    // Others may wait for the same words, and for more that have to come before those.
    if (hasNewAnswers)
        Macros::MatchKeywords().Request();
    if (!refusedText.isEmpty())
        throw Exception(Env::rsc(Phrase::KeywordNotLookedUp, refusedText));
}

RequestError Macro_LookupKeywords::ErrorFor(const QString& text) const {
    return lastError_ == RequestError::None && textsToRetry_.contains(text) ? RequestError::Server : lastError_;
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
        // What is known needs no answer, which may be long in coming.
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
        // It is of use in that language alone.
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
            // Its term may have had its name in another language until now.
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
        // The others would wait as long.
        if (IsOutage(std::current_exception())) {
            failed.unite(std::exchange(queuedTexts_, {}));
            queue_.clear();
        }
        lastError_ = GetRequestError(std::current_exception());
        textsToRetry_.unite(failed);
        // Asking again signs nobody in.
        retriesLeft_ = lastError_ == RequestError::Server ? MaxRetries : 0;
        if (retriesLeft_ > 0 && !retryTimer_.IsActive())
            retryTimer_.Start(FirstRetryMs);
        VL::ReportAppEvent(AppEvent::KeywordLookupFailed, std::current_exception());
    }
    // The portal may be away for long, and some keywords are known without it.
    co_await ProcessAssets();
}

Task<> Macro_LookupKeywords::ProcessAssets() {
    // Photographers put the keywords that matter most first, so none gets its term before those.
    const auto isStillQueued = [this](const QString& text) {
        return queuedTexts_.contains(text) && !Dbs::Tags().ContainsKey(text);
    };
    TimeSlice timeSlice;
    co_await timeSlice.YieldAsync();
    for (const QUuid& id : std::exchange(pendingAssets_, {})) {
        // The edit that brings the keywords may not have reached all assets yet.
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
