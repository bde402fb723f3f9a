#include "upload/AssetMetadata.h"

#include "catalogue/Terms.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "portal/KeywordCheck.h"
#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "submission/Batch.h"
#include "undo/UndoHandler.h"
#include "upload/ReleaseUpload.h"

namespace Velmora {

namespace {

constexpr int MostKeywords = 50;

bool LacksTexts(const TermRefs& terms) {
    return std::ranges::any_of(terms.IDs, [](qint32 id) { return Dbs::Terms()[id]->Text() == Literals::UnknownCode; });
}

std::shared_ptr<Gate> GateOf(const QUuid& assetID) {
    static QHash<QUuid, std::weak_ptr<Gate>> gates;
    gates.removeIf([](auto gate) { return gate.value().expired(); });
    auto gate = gates.value(assetID).lock();
    if (!gate)
        gates[assetID] = gate = std::make_shared<Gate>();
    return gate;
}

Task<> LoadVocabularyAsync(std::stop_token stop) {
    auto& load = Macros::LoadTermData();
    co_await load.LoadAsync();
    while (load.Running())
        co_await Delay(100, stop);
}

} // namespace

bool AssetMetadata::IsSent(const Asset& asset, const KRT_Contribution& contribution) {
    Asset all(asset), portalsOwn(asset);
    contribution.ReadAssetFromKRT(all);
    contribution.ReadPortalsOwn(portalsOwn);
    portalsOwn.SetImageWidth(all.ImageWidth());
    portalsOwn.SetImageHeight(all.ImageHeight());
    TermRefs theirs, terms = asset.TermRefs();
    theirs.RegisterAndAddTerms(contribution.Terms());
    terms.Unite(theirs);
    return all.Data() == portalsOwn.Data() && terms == theirs && !asset.ReImported()
           && !ReleaseUpload::HaveChanged(asset);
}

bool AssetMetadata::HasLateEdits(const Asset& asset) {
    // One that came back by now takes them along with its next submission.
    return !asset.IsDeleted() && !asset.AllowEdit()
           && (asset.StockDirty() || asset.ReImported() || ReleaseUpload::HaveChanged(asset));
}

Task<KRT_Contribution> AssetMetadata::PushAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    AssetMetadata metadata(std::move(asset), std::move(stop), UnknownTerms::KeepThePortals);
    co_return co_await metadata.WriteAsync();
}

Task<KRT_Contribution> AssetMetadata::WriteAsync() {
    const auto gate = GateOf(asset_->ID());
    const auto pass = co_await gate->Enter(stop_);
    const Asset copy(*asset_);
    Dbs::UndoHandler().NoteSent(copy.ID());
    if (checked_ != copy.TermRefs()) {
        if (LacksTexts(copy.TermRefs()))
            co_await LoadVocabularyAsync(stop_);
        const auto check = co_await QueryValidKeywords(copy.TermRefs(), MostKeywords, stop_);
        checked_ = copy.TermRefs();
        keywords_ = check.Keywords;
        if (!check.IsComplete && unknown_ == UnknownTerms::KeepThePortals)
            keywords_.reset();
    }
    auto answer = co_await KRTCmd::UpdateContributionMetadataAsync(copy, keywords_, stop_);
    if (answer.id != copy.KRTID())
        throw APIParseException(nullptr);
    if (asset_->Shared() == copy.Shared()) {
        asset_->SetCoreStockDirty(false);
        sent_ = asset_->Shared();
    }
    co_return answer;
}

QString AssetMetadata::AsLogStr() const {
    const auto batch = asset_->Batch();
    return QStringLiteral("Batch: %1\nTerms: %2\nSent: %3")
        .arg(batch ? batch->KRTID() : QString(), asset_->TermRefs().AsLogStr(),
             QString::fromUtf8(Json::Write(keywords_)));
}

} // namespace Velmora
