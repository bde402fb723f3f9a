#include "upload/AssetMetadataWriter.h"

#include "catalogue/KeywordText.h"
#include "catalogue/PortalFields.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "portal/KRT_Contribution_PUT.h"
#include "portal/KeywordCheck.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batch.h"
#include "undo/UndoHandler.h"
#include "upload/ReleaseUpload.h"
#include "upload/RetrySchedule.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

namespace {

constexpr int MaxKeywords = 50;

bool LacksTexts(const TermRefs& terms) {
    return std::ranges::any_of(terms.IDs, [](qint32 id) { return KeywordCheck::GetTermText(id).isEmpty(); });
}

/// Returns the mutex that lets only one write of this asset run at a time.
std::shared_ptr<AsyncMutex> GetWriteMutex(const QUuid& assetID) {
    static QHash<QUuid, std::weak_ptr<AsyncMutex>> mutexes;
    mutexes.removeIf([](auto entry) { return entry.value().expired(); });
    auto mutex = mutexes.value(assetID).lock();
    if (!mutex)
        mutexes[assetID] = mutex = std::make_shared<AsyncMutex>();
    return mutex;
}

bool NeedsKeywordWrite(const Asset& asset) {
    const auto unsentFields = asset.GetUnsentFields();
    return !unsentFields || std::ranges::find(*unsentFields, FieldDef::Keywords) != unsentFields->end();
}

/// True if the portal has refused fields or returned no keywords. Sometimes only the first attempt fails like this, so
/// WriteToPortalAsync tries again.
bool IsRefused(const KRT_Contribution& answer) {
    return answer.HasErrors() || answer.keywords.empty();
}

/// Returns the fields whose values on the portal may differ from those that were sent, because the portal has refused
/// or changed them. MergePortalChanges ignores these differences. Otherwise, each later write would send all fields
/// again.
std::vector<FieldDef> GetRefusedFields(const KRT_Contribution& answer) {
    std::vector<FieldDef> fields;
    if (answer.HasErrors())
        for (const PortalField& field : PortalField::All())
            if (std::ranges::any_of(*answer.errors, [name = Enum<FieldDef>::GetName(field.Def)](const auto& error) {
                    return error.first == name;
                }))
                fields.push_back(field.Def);
    // Accepted keywords may have other IDs on the portal than those that were sent. But if the portal has accepted
    // none, they have to be sent again, so don't add the field then.
    if (!answer.keywords.empty())
        fields.push_back(FieldDef::Keywords);
    return fields;
}

/// True if the portal has accepted the keywords that were sent. Its answer may leave out keywords that it has accepted,
/// so a single listed one is usually enough. `requireAll` is set for the first write after the portal has received a
/// new file. The portal may then have dropped the sent keywords, and list one only because the file contains it.
bool HasAcceptedKeywords(const KRT_Contribution& answer, const std::vector<KRT_SubmissionTermUpdate>& keywords,
                         bool requireAll) {
    const auto isListed = [&](const KRT_SubmissionTermUpdate& sent) {
        return std::ranges::any_of(answer.keywords, [&](const auto& accepted) {
            return (sent.term_id && sent.term_id == accepted.term_id)
                   || KeywordText::Normalize(sent.term) == KeywordText::Normalize(accepted.term);
        });
    };
    return requireAll ? std::ranges::all_of(keywords, isListed) : std::ranges::any_of(keywords, isListed);
}

QString FormatAnswer(const char* label, const KRT_Contribution& answer) {
    return QStringLiteral("\n%1: %2").arg(label, QString::fromUtf8(Json::Write(answer)));
}

} // namespace

void AssetMetadataWriter::MergePortalChanges(Asset& asset, const KRT_Contribution& contribution) {
    const bool hasTextsOfCamera = contribution.HasTextsOfCamera(asset);
    // The asset now has newer values from the portal. An undo would replace them with old ones, so clear the undo
    // history.
    if (asset.MergePortalChanges(contribution.CopyWithPortalValues(asset)))
        Dbs::UndoHandler().Clear();
    // If the next write sent only the user's edits, the asset would be submitted with the texts of the camera.
    if (hasTextsOfCamera)
        asset.RequireSendingAllFieldsAndNotify();
}

bool AssetMetadataWriter::HasKeywordsToLookUp(const Asset& asset) {
    return std::ranges::any_of(asset.Keywords().Texts, [&](const QString& text) {
        if (!asset.Keywords().AutoMatch.contains(text))
            return false;
        const auto tag = Dbs::Tags()[text];
        return !tag || tag->AutoMatchTerm() || !asset.Keywords().NeedsAutoMatch(text);
    });
}

QStringList AssetMetadataWriter::KeywordsWithoutTerm(const Asset& asset) {
    QStringList texts = asset.Keywords().Texts;
    if (texts.isEmpty())
        return texts;
    // Compare the texts of terms, not their IDs: the agency may have given a term a new ID.
    const auto getText = [](qint32 id) { return KeywordText::Normalize(Dbs::Terms()[id]->Text()); };
    QSet<QString> termTexts;
    for (const qint32 id : asset.TermRefs().IDs)
        termTexts << getText(id);
    // Each tag stores which terms a keyword may mean. Tags::operator[] only finds tags of the current keyword language,
    // so use the operator of the base class. A keyword keeps the meaning that it had in the language in which the user
    // typed it.
    const PersistableRootCollection<Tag>& tags = Dbs::Tags();
    texts.removeIf([&](const QString& text) {
        const auto tag = tags[text];
        return termTexts.contains(KeywordText::Normalize(text))
               || (tag && std::ranges::any_of(tag->TermRefs().IDs, [&](qint32 id) {
                       return termTexts.contains(getText(id));
                   }));
    });
    return texts;
}

QStringList AssetMetadataWriter::GetUnknownOrAmbiguousKeywords(const Asset& asset) {
    const PersistableRootCollection<Tag>& tags = Dbs::Tags();
    QStringList texts = KeywordsWithoutTerm(asset);
    // A lookup in another language than the current one stores no tag. So a keyword without a tag counts as looked up
    // unless it is still waiting.
    texts.removeIf([&](const QString& text) { return !tags[text] && asset.Keywords().AutoMatch.contains(text); });
    return texts;
}

bool AssetMetadataWriter::HasUnsentEdits(const Asset& asset) {
    return HasKeywordsToLookUp(asset) || asset.StockDirty() || asset.ReImported()
           || ReleaseUpload::HaveReleasesChanged(asset);
}

bool AssetMetadataWriter::HasChanged(const AssetFields& before, const AssetFields& now) {
    if (&before == &now)
        return false;
    AssetFields expectedFields = before;
    expectedFields.Set(AssetFlag::HasThumbWithoutWatermark, now.Has(AssetFlag::HasThumbWithoutWatermark));
    expectedFields.UpdatedAt = now.UpdatedAt;
    expectedFields.VisualSuggestions = now.VisualSuggestions;
    expectedFields.Statistics = now.Statistics;
    expectedFields.PortalState = now.PortalState;
    return expectedFields != now;
}

void AssetMetadataWriter::ThrowIfNoPortalRulesForType(const Asset& asset) {
    if (!Dbs::Admin().Data().FieldRestrictions.ByType.contains(asset.APIType()))
        throw APIFatalException(Env::rsc(Phrase::NoRulesForType, asset.TypeStr()));
}

Task<> AssetMetadataWriter::PushToPortalAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    AssetMetadataWriter metadata(std::move(asset), std::move(stop));
    co_await metadata.WriteToPortalAsync();
}

bool AssetMetadataWriter::IsBeingWrittenToPortal(const QUuid& assetID) {
    return GetWriteMutex(assetID)->IsLocked();
}

Task<> AssetMetadataWriter::WaitForWritesToPortalAsync(QUuid assetID, std::stop_token stop) {
    const auto mutex = GetWriteMutex(assetID);
    co_await mutex->LockAsync(std::move(stop));
}

Task<KRT_Contribution> AssetMetadataWriter::GetContributionBetweenWritesAsync(std::shared_ptr<Asset> asset,
                                                                              std::stop_token stop) {
    const auto mutex = GetWriteMutex(asset->ID());
    const auto lock = co_await mutex->LockAsync(stop);
    const auto batch = asset->Batch();
    co_return co_await KRTCmd::GetContributionAsync(batch ? batch->KRTID() : QString(), asset->KRTID(), stop);
}

Task<KRT_Contribution> AssetMetadataWriter::WriteToPortalAsync() {
    ThrowIfNoPortalRulesForType(*asset_);
    const auto mutex = GetWriteMutex(asset_->ID());
    const auto lock = co_await mutex->LockAsync(stop_);
    // Get the portal's changes right before the write, for two reasons. The write replaces all keywords, including
    // those that somebody has just added on the portal. And if the answer to the write is lost, the program needs the
    // portal's earlier values to find out what somebody has changed there since.
    if (asset_->StockDirty())
        while (const auto batch = asset_->Batch()) {
            if (NeedsKeywordWrite(*asset_))
                co_await ValidateAndStoreKeywordsToSendAsync(asset_->TermRefs());
            const auto lastUpdate = asset_->KRTUpdatedAt();
            const auto contribution = co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset_->KRTID(), stop_);
            // If another answer about this asset has arrived meanwhile, that one may be newer. So ask again.
            if (asset_->KRTUpdatedAt() != lastUpdate)
                continue;
            MergePortalChanges(*asset_, contribution);
            if (!NeedsKeywordWrite(*asset_) || checkedTerms_ == asset_->TermRefs())
                break;
        }
    auto answer = co_await AttemptWriteToPortalAsync(true);
    // Make up to three attempts. If the portal refuses a field twice, a third attempt would fail too, unless the portal
    // has just overwritten fields with metadata from the file.
    for (int attempts = 1; wasOverwrittenByPortal_ || IsRefused(answer); ++attempts) {
        if (attempts >= (answer.HasErrors() && !wasOverwrittenByPortal_ ? 2 : 3))
            break;
        const auto nextAnswer = co_await AttemptWriteToPortalAsync(false);
        VL::ReportAppEvent(AppEvent::MetadataSentTwice, nullptr,
                           AsLogStr() + FormatAnswer("First answer", answer)
                               + FormatAnswer("Second answer", nextAnswer));
        answer = nextAnswer;
    }
    if (const QString reason = GetRefusalReason(answer); !reason.isEmpty())
        throw MetadataRefused(reason, answer);
    co_return answer;
}

Task<> AssetMetadataWriter::ValidateAndStoreKeywordsToSendAsync(TermRefs terms) {
    if (checkedTerms_ == terms)
        co_return;
    const Language& language = KeywordText::Language();
    co_await Macros::LoadTermData().WaitForVocabularyAsync(stop_);
    // The contribution contains the texts of its terms. So get it if the program doesn't know the texts of some terms.
    if (const auto batch = asset_->Batch(); batch && LacksTexts(terms)) {
        const auto contribution = co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset_->KRTID(), stop_);
        TermRefs().RegisterAndAddTerms(contribution.Terms());
    }
    const auto check = co_await QueryValidKeywords(terms, MaxKeywords, stop_);
    // If the user has chosen another keyword language during the requests, the portal may have looked up the words in
    // the wrong language. Then it knows none of them, so ask again.
    if (&language != &KeywordText::Language())
        co_return co_await ValidateAndStoreKeywordsToSendAsync(std::move(terms));
    checkedTerms_ = terms;
    validKeywords_ = check.Keywords;
    areKeywordsComplete_ = check.IsComplete;
}

Task<KRT_Contribution> AssetMetadataWriter::AttemptWriteToPortalAsync(bool isFirstAttempt) {
    const Asset written(*asset_);
    if (NeedsKeywordWrite(written))
        co_await ValidateAndStoreKeywordsToSendAsync(written.TermRefs());
    if (written.StockDirty()) {
        Asset unconfirmed(written);
        // The portal cuts its times to whole seconds. Without this correction, a change that somebody makes on the
        // portal within the same second would seem older than this write.
        unconfirmed.SetKRTUpdatedAt(KRT::EstimateNowByPortalClock().AddSeconds(-1));
        asset_->StoreSnapshotBeforePortalWrite(unconfirmed);
        // Save what is being sent. The program may be killed now, and the user may undo an edit after the next start.
        // The program then has to know that the portal may have received this edit.
        co_await SaveCatalogueOrThrowAsync();
    }
    auto answer = co_await KRTCmd::UpdateContributionMetadataAsync(written, validKeywords_, stop_);
    if (answer.id != written.KRTID())
        throw APIParseException(nullptr);
    if (answer.UploadIsInvalid())
        throw UnusableFile();

    // If the answer doesn't confirm the keywords that were sent, treat it like an answer without keywords. The next
    // attempt then sends them again.
    if (NeedsKeywordWrite(written) && !validKeywords_.empty()
        && !HasAcceptedKeywords(answer, validKeywords_, isFirstAttempt && written.NeedsFullWrite()))
        answer.keywords.clear();

    // Don't treat this answer as a confirmation. The next attempt sends all fields.
    if (answer.HasTextsOfCamera(*asset_)) {
        MergePortalChanges(*asset_, answer);
        wasOverwrittenByPortal_ = true;
        co_return answer;
    }

    const bool isUnchanged = !HasChanged(written.Data(), asset_->Data());
    bool hasPortalChanges = false;
    if (GetRefusalReason(answer).isEmpty()) {
        hasPortalChanges = asset_->RecordWriteAcceptedByPortal(written, answer.CopyWithPortalValues(written));
    } else {
        Asset portalVersion = answer.CopyWithPortalValues(*asset_);
        // If the portal has accepted no keywords, store that, so that the next attempt sends them again.
        if (answer.keywords.empty())
            portalVersion.SetTermRefs({});
        hasPortalChanges = asset_->MergePortalChanges(portalVersion, GetRefusedFields(answer));
    }
    wasOverwrittenByPortal_ = written.FileNotReadByPortal() && !asset_->FileNotReadByPortal() && asset_->StockDirty();
    // The asset now has newer values from the portal. An undo would replace them with old ones, so clear the undo
    // history.
    if (hasPortalChanges)
        Dbs::UndoHandler().Clear();
    if (isUnchanged)
        sentFields_ = asset_->SharedData();
    co_return answer;
}

/// Returns why the portal hasn't accepted all fields and keywords, as a text for the user. Empty if it has.
QString AssetMetadataWriter::GetRefusalReason(const KRT_Contribution& answer) const {
    if (answer.HasErrors())
        return answer.ErrorStr().isEmpty() ? Env::rsc(Phrase::PortalDoesNotAcceptYet) : answer.ErrorStr();
    if (IsRefused(answer))
        return Env::rsc(Phrase::PortalAcceptedNoKeywords);
    return areKeywordsComplete_ ? QString() : Env::rsc(Phrase::KeywordWithoutTextNotSent);
}

QString AssetMetadataWriter::AsLogStr() const {
    const auto batch = asset_->Batch();
    return QStringLiteral("Batch: %1\nTerms: %2\nSent: %3")
        .arg(batch ? batch->KRTID() : QString(), asset_->TermRefs().AsLogStr(),
             QString::fromUtf8(Json::Write(validKeywords_)));
}

} // namespace Velmora
