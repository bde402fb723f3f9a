#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/PortfolioSteps.h"
#include "vocabulary/ControlledValues.h"

#include <QDir>

namespace Velmora::Portfolio {

namespace {

/// Copies the values that only the agency sets, such as the asset's status.
void CopyState(Asset& asset, const QRN_Asset& published, const QString& collectionCode) {
    const bool accepted = Asset::QuarrinCollectionIndicatesNominationAccepted(collectionCode);
    asset.SetLumbreID(published.LumbreID());
    asset.SetType(published.AssetType());
    asset.SetStatus(AssetStatus::Active);
    asset.SetIsDeleted(false);
    asset.SetHasRelease(published.HasRelease());
    asset.SetRawUploadedAt(published.DateSubmitted());
    asset.SetTPlusAccepted(accepted);
    asset.SetTPlusNominated(accepted);
}

// CopyTexts and CopyDetails copy the metadata of a published asset. CopyDetails is called only if there are signs of a
// change.

void CopyTexts(Asset& asset, const QRN_Asset& published) {
    asset.SetTitle(published.title);
    asset.SetDescription(published.caption);
    asset.SetShootDate(published.DateCreated());
}

void CopyDetails(Asset& asset, const QRN_Asset& published) {
    asset.SetShootCountry(published.Country());
    asset.SetCity(published.city);
    asset.SetProvinceState(published.state_province);
    asset.SetCopyright(published.copyright);
    asset.SetEditorialUseOnly(published.EditorialUse());
    // The agency may return the path of the file on another computer, so store only the file's name. But if the asset
    // has a file on this computer, keep the path of that file.
    if (!QDir::isAbsolutePath(asset.FileOrigPath()))
        asset.SetFileOrigPath(published.object_name.section('/', -1).section('\\', -1));
    asset.SetRank(published.quality_rank.value_or(0));
    const QString color = published.VisualColor();
    asset.SetVisualColor(color.isEmpty() ? 0 : ControlledValues::GetValueIndex(FieldDef::VisualColor, color));
    asset.Change([&](AssetFields& f) { AddKeywords(f.TermRefs, published); });
}

/// Finds the stored asset by its master ID. Assets from version 2 of the program may have only a Lumbre ID, so this
/// function also compares that. But it never finds a stored video by its Lumbre ID, since a photo may have the same
/// one.
std::shared_ptr<Asset> Find(const QRN_Asset& published) {
    const auto& assets = Dbs::Assets();
    const qint64 lumbreID = published.LumbreID();
    if (auto known = assets.GetForMasterID(published.id); known || lumbreID <= 0)
        return known;
    const auto older = assets.GetForLumbreID(lumbreID);
    return older && older->MasterID().isEmpty() && older->AssetMediaType() != MediaType::Video ? older : nullptr;
}

void CreateOrUpdateAsset(const QRN_Asset& published, const QString& collectionCode, bool rewrite) {
    const auto stored = Find(published);
    const auto asset = stored ? std::make_shared<Asset>(*stored) : std::make_shared<Asset>();
    asset->SetMasterID(published.id);
    const auto hasChanged = [&] { return !stored || asset->Data() != stored->Data(); };

    // If the asset is on the portal, the sync has already got better values from there. So copy these values only for
    // other assets.
    if (!asset->IsOnKRT()) {
        CopyState(*asset, published, collectionCode);
        if (!asset->StockDirty()) {
            CopyTexts(*asset, published);
            if (rewrite || hasChanged() || asset->TermCount() != published.ValidKeywordCount())
                CopyDetails(*asset, published);
        }
        if (asset->BatchID().isNull())
            asset->SetBatchID(
                Dbs::Batches().CreateOrUpdatePortfolioBatch(Batch::TypeForAssetType(asset->Type()))->ID());
    }
    asset->SetRawLumbreCollection(Dbs::Admin().DomainIsLUMBRE() ? published.LumbreCollection()
                                                                : AssetLumbreCollection::None);
    asset->SetCollectionCode(collectionCode);
    asset->SetArtistName(published.artist);
    if (!rewrite && !hasChanged())
        return;

    Dbs::Assets().AddOrUpdate(asset, false);
    if (stored) {
        LogSyncResult(Env::rsc(Phrase::UpdatedPortfolioAsset, asset->Title()),
                      Env::rsc(Phrase::IDWithKeywordCount, published.id, asset->TermCount()), asset->BatchName());
        return;
    }
    Macros::DownloadAssetThumbs().Request(asset->ID());
    LogSyncResult(Env::rsc(Phrase::AddedPortfolioAsset, asset->Title()),
                  Env::rsc(Phrase::IDWithDetail, published.id, asset->TypeStr()), asset->BatchName());
}

void UpdateAssetPublishStates(const QRN_AssetForKey& entry) {
    const auto stored = Dbs::Assets().GetForMasterID(entry.MasterID);
    if (!stored)
        return;
    const Admin& admin = Dbs::Admin();
    const auto asset = std::make_shared<Asset>(*stored);
    asset->SetPublishedValid(entry.IsValid);
    asset->SetPublishedLUMBRE(entry.IsOnLUMBRE());
    // Quarrin's API returns all assets of Lumbre, also those that Quarrin doesn't sell. So for a Lumbre account, the
    // collection tells whether Quarrin sells the asset.
    asset->SetPublishedQUARRIN(admin.DomainIsLUMBRE()
                                   ? Asset::QuarrinCollectionIndicatesInQuarrinPortfolio(asset->CollectionCode())
                                   : admin.DomainIsQUARRIN() && entry.IsOnQUARRIN());
    if (entry.LUMBRE)
        asset->SetType(entry.LUMBRE->AssetType());
    if (asset->SharedData() != stored->SharedData())
        Dbs::Assets().AddOrUpdate(asset, false);
}

Task<> ForEachEntry(SyncRun run, const Map* publishedAssets, std::function<void(const QRN_AssetForKey&)> action) {
    TimeSlice timeSlice;
    for (const bool videos : {false, true})
        for (const auto& entry : publishedAssets->Entries(videos)) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (run.Cancelled())
                co_return;
            action(entry);
        }
}

} // namespace

void AddKeywords(TermRefs& terms, const QRN_Asset& published) {
    TermRefs publishedTerms;
    for (const auto& term : published.Terms()) {
        // Don't change a term that is already stored: the vocabulary has more data about it than the image API.
        if (!term->IsCandidate() && Dbs::Terms().ContainsKey(term->ID()))
            publishedTerms.Add(term->ID());
        else
            publishedTerms.RegisterAndAddTerms({term});
    }
    terms.MergeAgencyTerms(publishedTerms);
}

Task<> CreateOrUpdateAssets(SyncRun run, const Map* publishedAssets, bool includeUnchanged) {
    return ForEachEntry(run, publishedAssets, [includeUnchanged](const QRN_AssetForKey& entry) {
        if (const QRN_Asset* published = entry.GetQRNAsset(QRNKey::AccountSite))
            CreateOrUpdateAsset(*published, entry.QUARRIN ? entry.QUARRIN->collection_code : QString(),
                                includeUnchanged);
    });
}

Task<> UpdateAllAssetPublishStates(SyncRun run, const Map* publishedAssets) {
    return ForEachEntry(run, publishedAssets, UpdateAssetPublishStates);
}

} // namespace Velmora::Portfolio
