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

/// Whether the portal has not taken what it was sent, as it does now and then at the first attempt.
bool IsRefused(const KRT_Contribution& answer) {
    return answer.HasErrors() || answer.keywords.empty();
}

/// Those that may differ there from what it was sent, though it has taken all that it could.
std::vector<FieldDef> GetRefusedFields(const KRT_Contribution& answer) {
    std::vector<FieldDef> fields;
    if (answer.HasErrors())
        for (const PortalField& field : PortalField::All())
            if (std::ranges::any_of(*answer.errors, [name = Enum<FieldDef>::GetName(field.Def)](const auto& error) {
                    return error.first == name;
                }))
                fields.push_back(field.Def);
    // It may know them by other IDs.
    if (!answer.keywords.empty())
        fields.push_back(FieldDef::Keywords);
    return fields;
}

/// Whether the portal has taken the keywords. It may never list some of them. But of a new file it may have found some
/// itself, and dropped the others at the first attempt.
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
    // An undo would bring back what was replaced.
    if (asset.MergePortalChanges(contribution.BuildPortalVersion(asset)))
        Dbs::UndoHandler().Clear();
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
    // The agency may know a term by another ID now, so their texts tell.
    const auto getText = [](qint32 id) { return KeywordText::Normalize(Dbs::Terms()[id]->Text()); };
    QSet<QString> termTexts;
    for (const qint32 id : asset.TermRefs().IDs)
        termTexts << getText(id);
    // What they meant in the keyword language in which they were looked up counts, also if that is another one now.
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

QStringList AssetMetadataWriter::KeywordsAwaitingChoice(const Asset& asset) {
    const PersistableRootCollection<Tag>& tags = Dbs::Tags();
    QStringList texts = KeywordsWithoutTerm(asset);
    texts.removeIf([&](const QString& text) { return !tags[text]; });
    return texts;
}

bool AssetMetadataWriter::HasUnsentEdits(const Asset& asset) {
    return HasKeywordsToLookUp(asset) || asset.StockDirty() || asset.ReImported() || ReleaseUpload::HaveChanged(asset);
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

void AssetMetadataWriter::RequireFieldRules(const Asset& asset) {
    if (!Dbs::Admin().Data().FieldRestrictions.ByType.contains(asset.APIType()))
        throw APIFatalException(Env::rsc(Phrase::NoRulesForType, asset.TypeStr()));
}

Task<> AssetMetadataWriter::PushAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    AssetMetadataWriter metadata(std::move(asset), std::move(stop));
    co_await metadata.WriteAsync();
}

bool AssetMetadataWriter::IsBeingWritten(const QUuid& assetID) {
    return GetWriteMutex(assetID)->IsLocked();
}

Task<> AssetMetadataWriter::WaitForWritesAsync(QUuid assetID, std::stop_token stop) {
    const auto mutex = GetWriteMutex(assetID);
    co_await mutex->LockAsync(std::move(stop));
}

Task<KRT_Contribution> AssetMetadataWriter::WriteAsync() {
    RequireFieldRules(*asset_);
    const auto mutex = GetWriteMutex(asset_->ID());
    const auto lock = co_await mutex->LockAsync(stop_);
    // Keywords are written as a whole. And should no answer come, only what the portal had just before tells whether
    // somebody has changed a field there since. So the portal's news come last before the write.
    if (asset_->StockDirty())
        while (const auto batch = asset_->Batch()) {
            if (NeedsKeywordWrite(*asset_))
                co_await CheckKeywordsAsync(asset_->TermRefs());
            const auto lastUpdate = asset_->KRTUpdatedAt();
            const auto contribution = co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset_->KRTID(), stop_);
            // Another answer may have overtaken this one, and tell of what has come since.
            if (asset_->KRTUpdatedAt() != lastUpdate)
                continue;
            MergePortalChanges(*asset_, contribution);
            if (!NeedsKeywordWrite(*asset_) || checkedTerms_ == asset_->TermRefs())
                break;
        }
    auto answer = co_await AttemptWriteAsync(true);
    // A second refusal is final. But what the portal reads in the file may take away keywords that it had taken.
    for (int attempts = 1; wasOverwrittenByPortal_ || IsRefused(answer); ++attempts) {
        if (attempts >= (answer.HasErrors() && !wasOverwrittenByPortal_ ? 2 : 3))
            break;
        const auto nextAnswer = co_await AttemptWriteAsync(false);
        VL::ReportAppEvent(AppEvent::MetadataSentTwice, nullptr,
                           AsLogStr() + FormatAnswer("First answer", answer)
                               + FormatAnswer("Second answer", nextAnswer));
        answer = nextAnswer;
    }
    if (const QString reason = GetRefusalReason(answer); !reason.isEmpty())
        throw MetadataRefused(reason, answer);
    co_return answer;
}

Task<> AssetMetadataWriter::CheckKeywordsAsync(TermRefs terms) {
    if (checkedTerms_ == terms)
        co_return;
    co_await Macros::LoadTermData().WaitForVocabularyAsync(stop_);
    // Those that the contribution has come with their texts.
    if (const auto batch = asset_->Batch(); batch && LacksTexts(terms)) {
        const auto contribution = co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset_->KRTID(), stop_);
        TermRefs().RegisterAndAddTerms(contribution.Terms());
    }
    const auto check = co_await QueryValidKeywords(terms, MaxKeywords, stop_);
    checkedTerms_ = terms;
    validKeywords_ = check.Keywords;
    areKeywordsComplete_ = check.IsComplete;
}

Task<KRT_Contribution> AssetMetadataWriter::AttemptWriteAsync(bool isFirstAttempt) {
    const Asset written(*asset_);
    if (NeedsKeywordWrite(written))
        co_await CheckKeywordsAsync(written.TermRefs());
    if (written.StockDirty()) {
        Asset unconfirmed(written);
        // Times there may lack the parts of a second.
        unconfirmed.SetKRTUpdatedAt(KRT::GetPortalTime().AddSeconds(-1));
        asset_->TrackWrite(unconfirmed);
        // Or after a kill an edit that is taken back would look as if the portal had never got it.
        co_await SaveOrThrowAsync();
    }
    auto answer = co_await KRTCmd::UpdateContributionMetadataAsync(written, validKeywords_, stop_);
    if (answer.id != written.KRTID())
        throw APIParseException(nullptr);
    if (answer.UploadIsInvalid())
        throw UnusableFile();

    // Its own keywords in the place of those that it was sent are as good as none.
    if (NeedsKeywordWrite(written) && !validKeywords_.empty()
        && !HasAcceptedKeywords(answer, validKeywords_, isFirstAttempt && written.NeedsFullWrite()))
        answer.keywords.clear();

    const bool isUnchanged = !HasChanged(written.Data(), asset_->Data());
    bool hasPortalChanges = false;
    if (GetRefusalReason(answer).isEmpty()) {
        hasPortalChanges = asset_->ConfirmWrite(written, answer.BuildPortalVersion(written));
    } else {
        Asset portalVersion = answer.BuildPortalVersion(*asset_);
        // Or the second attempt would not name them.
        if (answer.keywords.empty())
            portalVersion.SetTermRefs({});
        hasPortalChanges = asset_->MergePortalChanges(portalVersion, GetRefusedFields(answer));
    }
    wasOverwrittenByPortal_ = written.FileNotReadByPortal() && !asset_->FileNotReadByPortal() && asset_->StockDirty();
    // An undo would bring back what was replaced.
    if (hasPortalChanges)
        Dbs::UndoHandler().Clear();
    if (isUnchanged)
        sentFields_ = asset_->SharedData();
    co_return answer;
}

/// Empty when it has all.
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
