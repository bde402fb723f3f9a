/*
 * Writes a snapshot of an asset to its contribution and decides from the answer whether the asset
 * still counts as unsent. WriteAsync leads: it passes the asset's gate, copies the asset, has
 * CheckKeywordsAsync fill the keyword list that SendAsync transmits, and sends once more if the
 * answer falls short. WhyNotTaken then turns the last answer into a reason, which WriteAsync
 * throws as MetadataRefused. IsSent, HasLateEdits and HasChanged only compare and send nothing.
 */
#include "upload/AssetMetadata.h"

#include "catalogue/Terms.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "portal/KRT_Contribution_PUT.h"
#include "portal/KeywordCheck.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/FieldRestrictions.h"
#include "submission/Batch.h"
#include "undo/UndoHandler.h"
#include "upload/ReleaseUpload.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

namespace {

constexpr int MostKeywords = 50;

bool LacksTexts(const TermRefs& terms) {
    return std::ranges::any_of(terms.IDs, [](qint32 id) { return Dbs::Terms()[id]->Text() == Literals::UnknownCode; });
}

// The map holds weak pointers, so a gate lives only while a caller keeps the returned pointer.
// Hold it for the whole write: if it were dropped early, the next call would create a second gate,
// and two writes of one asset could overlap.
std::shared_ptr<Gate> GateOf(const QUuid& assetID) {
    static QHash<QUuid, std::weak_ptr<Gate>> gates;
    gates.removeIf([](auto gate) { return gate.value().expired(); });
    auto gate = gates.value(assetID).lock();
    if (!gate)
        gates[assetID] = gate = std::make_shared<Gate>();
    return gate;
}

/// Whether the portal has not taken what it was sent, as it does now and then at the first attempt.
bool IsRefused(const KRT_Contribution& answer) {
    return answer.HasErrors() || answer.keywords.empty();
}

QString LabelOf(FieldDef field) {
    const QString label = FieldRestriction::FieldLabel(field);
    return label.isEmpty() ? Enum<FieldDef>::NameOf(field).toString() : label;
}

QString Labelled(const char* label, const KRT_Contribution& answer) {
    return QStringLiteral("\n%1: %2").arg(label, QString::fromUtf8(Json::Write(answer)));
}

// The load may still be running when LoadAsync returns, so this checks every 100 ms until it has
// ended.
Task<> LoadVocabularyAsync(std::stop_token stop) {
    auto& load = Macros::LoadTermData();
    co_await load.LoadAsync();
    while (load.Running())
        co_await Delay(100, stop);
}

} // namespace

// Reads the contribution into two copies of the asset: one takes all that ReadAssetFromKRT reads,
// the other just what ReadPortalsOwn reads. They are equal only if the asset's remaining fields
// already had the portal's values.
bool AssetMetadata::IsSent(const Asset& asset, const KRT_Contribution& contribution) {
    Asset all(asset), portalsOwn(asset);
    contribution.ReadAssetFromKRT(all);
    contribution.ReadPortalsOwn(portalsOwn);
    // What the asset leaves open, the portal gets as its own default.
    for (const FieldDef field : {FieldDef::VisualColor, FieldDef::ShotSpeed})
        if (asset.GetField(field) == FieldValue(0))
            all.SetField(field, 0);
    // Takes the dimensions from the other copy, so that a different image size on the portal
    // doesn't count as an unsent edit.
    portalsOwn.SetImageWidth(all.ImageWidth());
    portalsOwn.SetImageHeight(all.ImageHeight());
    TermRefs theirs, terms = asset.TermRefs();
    theirs.RegisterAndAddTerms(contribution.Terms());
    terms.Unite(theirs);
    // The first test fails if the portal lacks a term of the asset, the second if it has an extra
    // one. With terms {1, 2} here and {1, 2, 3} there, the union equals the portal's terms, but
    // its count is 3 instead of 2.
    const bool hasSameTerms = terms == theirs && terms.Count() == asset.TermCount();
    return all.Data() == portalsOwn.Data() && hasSameTerms && !asset.ReImported() && !ReleaseUpload::HaveChanged(asset);
}

bool AssetMetadata::HasLateEdits(const Asset& asset) {
    // One that came back by now takes them along with its next submission.
    return !asset.IsDeleted() && !asset.AllowEdit()
           && (asset.StockDirty() || asset.ReImported() || ReleaseUpload::HaveChanged(asset));
}

bool AssetMetadata::HasChanged(const AssetFields& before, const AssetFields& now) {
    if (&before == &now)
        return false;
    // Takes over from `now` the four values whose change doesn't count as an edit. A difference in
    // any other field makes the result true.
    AssetFields expected = before;
    expected.Set(AssetFlag::HasThumbWithoutWatermark, now.Has(AssetFlag::HasThumbWithoutWatermark));
    expected.UpdatedAt = now.UpdatedAt;
    expected.VisualSuggestions = now.VisualSuggestions;
    expected.Statistics = now.Statistics;
    return expected != now;
}

Task<KRT_Contribution> AssetMetadata::PushAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    AssetMetadata metadata(std::move(asset), std::move(stop));
    co_return co_await metadata.WriteAsync();
}

Task<KRT_Contribution> AssetMetadata::WriteAsync() {
    const auto gate = GateOf(asset_->ID());
    const auto pass = co_await gate->Enter(stop_);
    // Copy only after passing the gate, so that edits made while an earlier write was running are
    // part of this one.
    const Asset copy(*asset_);
    Dbs::UndoHandler().NoteSent(copy.ID());
    co_await CheckKeywordsAsync(copy.TermRefs());
    auto answer = co_await SendAsync(copy, {});
    const auto removed = KRT_Contribution_PUT::RemovedButKept(copy, answer);
    // Sends a second time at most, and that answer counts even if it is no better. The second
    // request also names the removed fields that the portal still has.
    if (const bool isRefused = IsRefused(answer); isRefused || !removed.empty()) {
        const auto second = co_await SendAsync(copy, removed);
        if (isRefused)
            VL::ReportAppEvent(AppEvent::MetadataSentTwice, nullptr,
                               AsLogStr() + Labelled("First answer", answer) + Labelled("Second answer", second));
        answer = second;
    }
    const QString reason = WhyNotTaken(copy, answer);
    // If the asset was edited during the requests, its unsent mark and `sent_` stay as they are,
    // so the new edits don't pass for sent.
    if (!HasChanged(copy.Data(), asset_->Data())) {
        // What the portal reads out of a video replaces what was written before.
        const bool isRead = copy.AssetMediaType() != MediaType::Video || answer.MetadataExtractionDone();
        // Set this before the throw below, so that a refused asset stays marked as unsent. A video
        // also stays marked until the portal has extracted its metadata.
        asset_->SetCoreStockDirty(!reason.isEmpty() || !isRead);
        sent_ = asset_->Shared();
    }
    if (!reason.isEmpty())
        throw MetadataRefused(reason, answer);
    co_return answer;
}

Task<> AssetMetadata::CheckKeywordsAsync(TermRefs terms) {
    // `checked_` is empty before the first check, so even an asset without terms is checked once.
    // It is stored after the query, so a failed query is repeated by the next write.
    if (checked_ == terms)
        co_return;
    if (LacksTexts(terms))
        co_await LoadVocabularyAsync(stop_);
    // Those that the contribution has come with their texts.
    if (const auto batch = asset_->Batch(); batch && LacksTexts(terms)) {
        const auto contribution = co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset_->KRTID(), stop_);
        // The temporary object is discarded. The call is needed because it registers the terms for
        // the query below.
        TermRefs().RegisterAndAddTerms(contribution.Terms());
    }
    const auto check = co_await QueryValidKeywords(terms, MostKeywords, stop_);
    checked_ = terms;
    keywords_ = check.Keywords;
    isComplete_ = check.IsComplete;
}

Task<KRT_Contribution> AssetMetadata::SendAsync(Asset copy, std::vector<FieldDef> removed) const {
    auto answer = co_await KRTCmd::UpdateContributionMetadataAsync(copy, keywords_, stop_, removed);
    // An answer about another contribution must not mark this asset as sent.
    if (answer.id != copy.KRTID())
        throw APIParseException(nullptr);
    if (answer.UploadIsInvalid())
        throw UnusableFile();
    co_return answer;
}

/// Empty when it has all.
QString AssetMetadata::WhyNotTaken(const Asset& sent, const KRT_Contribution& answer) const {
    if (answer.HasErrors())
        return answer.ErrorStr().isEmpty() ? Env::rsc(Phrase::PortalDoesNotAcceptYet) : answer.ErrorStr();
    // Errors are handled above, so this is true only if the answer has no keywords.
    if (IsRefused(answer))
        return Env::rsc(Phrase::PortalTookNoKeywords);
    QStringList kept;
    for (const FieldDef field : KRT_Contribution_PUT::RemovedButKept(sent, answer))
        kept << LabelOf(field);
    // Several fields may share a label, which the user should see only once.
    kept.removeDuplicates();
    if (!kept.isEmpty())
        return Env::rsc(Phrase::PortalKeepsRemoved, kept.join(", "));
    return isComplete_ ? QString() : Env::rsc(Phrase::KeywordWithoutTextNotSent);
}

QString AssetMetadata::AsLogStr() const {
    const auto batch = asset_->Batch();
    return QStringLiteral("Batch: %1\nTerms: %2\nSent: %3")
        .arg(batch ? batch->KRTID() : QString(), asset_->TermRefs().AsLogStr(),
             QString::fromUtf8(Json::Write(keywords_)));
}

} // namespace Velmora
