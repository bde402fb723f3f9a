#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "media/FilesOfUnsavedRecords.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Releases.h"

namespace Velmora {

/// Lists the assets that OnLoaded must change, and other data that it needs. Collecting them takes long for a large
/// catalogue, so this happens on the thread pool.
struct Assets::LoadSummary {
    struct BatchAssets {
        QUuid first;
        QSet<QUuid> all;
    };

    QHash<QUuid, BatchAssets> byBatch;
    std::vector<QUuid> illustrations;
    std::vector<QUuid> withOldTags;
    std::vector<QUuid> withOldKeywords;
    std::vector<QUuid> withFileBeingReplaced;
    /// The assets that refer to each release.
    QHash<QUuid, std::vector<QUuid>> byRelease;
    qint32 lastUploadOrder = 0;
    qint32 lowestTermID = 0;
};

auto Assets::FindAssetsToUpdateAfterLoading(const RecordTable<AssetFields>& assets) -> LoadSummary {
    LoadSummary summary;
    assets.ForEach([&](const auto& asset) {
        LoadSummary::BatchAssets& batchAssets = summary.byBatch[asset->BatchID];
        if (batchAssets.all.isEmpty())
            batchAssets.first = asset->ID;
        batchAssets.all.insert(asset->ID);
        if (asset->Type == AssetType::Illustration)
            summary.illustrations.push_back(asset->ID);
        if (!asset->RuntimeData->V36TagRefs.empty())
            summary.withOldTags.push_back(asset->ID);
        if (const auto& toLookUp = asset->Keywords->AutoMatch; !toLookUp.isEmpty() && toLookUp.begin()->isEmpty())
            summary.withOldKeywords.push_back(asset->ID);
        if (asset->Has(AssetFlag::FileBeingReplaced))
            summary.withFileBeingReplaced.push_back(asset->ID);
        for (const ReleaseRef& ref : asset->ReleaseRefs->Refs)
            summary.byRelease[ref.ReleaseID].push_back(asset->ID);
        summary.lastUploadOrder = std::max(summary.lastUploadOrder, asset->UploadOrder);
        for (const qint32 id : asset->TermRefs.IDs)
            summary.lowestTermID = std::min(summary.lowestTermID, id);
    });
    return summary;
}

namespace {

/// Converts the keywords of an asset that was loaded from an old file (before format 10). If the user had chosen the
/// meaning of a keyword, the asset gets the terms instead. All other keywords stay keywords.
void ConvertOldTags(Asset& asset) {
    asset.Change([](AssetFields& f) {
        for (const V36TagRef& ref : std::exchange(f.RuntimeData.Edit().V36TagRefs, {})) {
            if (ref.Selection != '.' && !ref.Selection.isEmpty()) {
                for (const QString& id : ref.Selection.split(','))
                    if (const auto number = Term::IDFromString(id))
                        f.TermRefs.Add(*number);
                continue;
            }
            const QString text = Dbs::Tags().TextForV36ID(ref.TagID);
            if (text.isEmpty())
                continue;
            if (ref.Selection.isEmpty())
                f.Keywords.Edit().Add(text, true);
            else
                f.TermRefs.Add(Dbs::Terms().FindOrAddTerm(text)->ID());
        }
    });
}

/// AutoMatch lists the keywords that must still be looked up in the vocabulary. After an old file (before format 42) is
/// loaded, it lists all keywords. This function removes those that Dbs::Tags contains, because they were looked up
/// before. It notes the current keyword language for the others.
void MarkKeywordsToLookUp(Asset& asset) {
    const PersistableRootCollection<Tag>& knownTags = Dbs::Tags();
    asset.Change([&](AssetFields& f) {
        auto& toLookUp = f.Keywords.Edit().AutoMatch;
        toLookUp.removeIf([&](auto entry) { return knownTags.ContainsKey(entry.key()); });
        for (QString& locale : toLookUp)
            locale = KeywordText::Language().Locale;
    });
}

/// Returns the batch for assets of this type that have lost their own batch. It is found by a fixed ID, because its
/// name depends on the language and the user may change it.
std::shared_ptr<Batch> GetOrCreateRecoveryBatch(AssetType assetType) {
    static constexpr QUuid UuidNamespace(0x3e9c07b1, 0x52d8, 0x4f6a, 0xa1, 0x0c, 0x94, 0x7b, 0xe8, 0x35, 0x6d, 0x20);
    const auto type = Enum<BatchType>::CastOrDefault(qint64(assetType), BatchType::Photo);
    const QUuid id = QUuid::createUuidV5(UuidNamespace, Enum<BatchType>::GetName(type).toString());
    if (const auto batch = Dbs::Batches()[id])
        return batch;
    const auto batch = std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.ID = id;
        f.Name = Env::rsc(Phrase::RecoveredAssets);
        f.Type = type;
    });
    return Dbs::Batches().AddOrUpdate(batch);
}

} // namespace

Task<> Assets::OnLoaded() {
    indexes_ = {};
    unqueuedForMissingReleaseCount_ = 0;
    auto pendingSummary = OnPool([assets = Values()] { return FindAssetsToUpdateAfterLoading(assets); });
    indexes_ = co_await Indexes::BuildAsync(Values());
    LoadSummary summary = co_await std::move(pendingSummary);
    lastUploadOrder_ = std::max(lastUploadOrder_, summary.lastUploadOrder);
    Dbs::Terms().KeepNewTermIDsBelow(summary.lowestTermID);

    // Quarrin doesn't accept illustrations. If the account has moved there from Lumbre, its illustrations become
    // photos.
    if (Dbs::Admin().DomainIsQUARRIN())
        for (const QUuid& id : summary.illustrations)
            (*this)[id]->Change([](AssetFields& f) { f.Type = AssetType::Photo; });

    for (const QUuid& id : summary.withOldKeywords)
        MarkKeywordsToLookUp(*(*this)[id]);
    for (const QUuid& id : summary.withOldTags)
        ConvertOldTags(*(*this)[id]);
    // Save the converted assets soon. Their old file refers to tags by IDs that the next save of the tags drops. Then
    // the old file couldn't be converted any more.
    if (!summary.withOldTags.empty())
        NotifyChanged();

    for (const QUuid& id : summary.withFileBeingReplaced) {
        (*this)[id]->RemoveFromUploadQueue();
        (*this)[id]->SetFileBeingReplacedAndNotify(false);
    }

    // A release may be missing, because the file with the releases was lost or is older than the file with the assets.
    for (auto release = summary.byRelease.cbegin(); release != summary.byRelease.cend(); ++release)
        if (!Dbs::Releases().ContainsKey(release.key()))
            for (const QUuid& id : *release)
                RemoveMissingRelease(*(*this)[id], release.key());

    std::vector<QUuid> assetsWithoutBatch;
    for (auto [batchID, assets] : summary.byBatch.asKeyValueRange()) {
        if (const auto batch = Dbs::Batches()[batchID])
            batch->SetAssets(std::move(assets.all), assets.first);
        else
            assetsWithoutBatch.insert(assetsWithoutBatch.end(), assets.all.begin(), assets.all.end());
    }
    if (!assetsWithoutBatch.empty())
        MoveToRecoveryBatches(assetsWithoutBatch);
    FilesOfUnsavedRecords::DeleteLeftovers(
        [this](const QUuid& id) { return ContainsKey(id) || Dbs::Releases().ContainsKey(id); });
}

void Assets::RemoveMissingRelease(Asset& asset, const QUuid& releaseID) {
    asset.Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(releaseID); });
    // The user wanted to submit the asset with this release, so don't submit it without.
    if (asset.IsInQueue()) {
        asset.RemoveFromUploadQueue();
        ++unqueuedForMissingReleaseCount_;
    }
}

/// Moves assets without a batch to new batches of their type. Otherwise no list would show them.
void Assets::MoveToRecoveryBatches(const std::vector<QUuid>& assetsWithoutBatch) {
    for (const QUuid& id : assetsWithoutBatch) {
        const auto asset = (*this)[id];
        const auto batch = GetOrCreateRecoveryBatch(asset->Type());
        asset->SetBatchID(batch->ID());
        batch->AddAsset(id, true);
        VL::ReportAppEvent(AppEvent::AssetsWithoutBatch, nullptr,
                           QStringLiteral("Batch %1, type %2, %3 assets")
                               .arg(batch->ID().toString(QUuid::WithoutBraces))
                               .arg(int(asset->Type()))
                               .arg(batch->LocalAssetCount()));
    }
    NotifyChanged();
}

} // namespace Velmora
