/*
 * Turns the records that V2Files reads into releases and assets of the catalogue, one file at a
 * time. Reading, hashing and copying pictures run in OnPool, and the coroutines pass the results
 * on to the databases. Releases go first because they fill importedReleaseIDs_, which AddAsset
 * uses to translate the release numbers stored in an asset. An exception from a single file is
 * caught, counted, reported and written to the history, so the loop goes on with the next file.
 * Pictures are made before the record is stored, so a failure there leaves no entry in the
 * catalogue.
 */
#include "exchange/V2Import.h"

#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "media/ImageFiles.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "submission/Batch.h"
#include "submission/History.h"
#include "submission/Releases.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

namespace {

// An empty result means that the status is unknown. ImportAsset must test for this first, since
// CopyValues dereferences the result without a check.
std::optional<AssetStatus> ConvertStatus(const V2Asset& old) {
    switch (old.Status) {
    case 10:
        return AssetStatus::New;
    case 20:
    case 40:
        return AssetStatus::Ready;
    case 30:
    case 50:
    case 70:
    case 120:
        return AssetStatus::Submitted;
    case 80:
        return AssetStatus::Active;
    default:
        return {};
    }
}

// The editorial flag only changes the type of photos. None makes ImportAsset skip the asset with a
// note in the history.
AssetType ConvertType(const V2Asset& old) {
    switch (old.FileType) {
    case 0:
        return old.Is(V2Asset::Editorial) ? AssetType::EditorialPhoto : AssetType::Photo;
    case 2:
        return AssetType::Illustration;
    case 3:
        return AssetType::Video;
    default:
        return AssetType::None;
    }
}

void CopyStatistics(AssetFields& f, const V2Asset& old) {
    f.V2Statistics = AssetV2Statistics{old.LastDownloadAt, old.Royalty, old.Views, old.Downloads};
}

// Requires a status that ConvertStatus knows. The order matters: the editorial block near the end
// replaces values that were set from the general fields.
void CopyValues(AssetFields& f, const V2Asset& old) {
    f.Type = ConvertType(old);
    f.Status = *ConvertStatus(old);
    f.LumbreID = old.LumbreID();
    // The flags for the better collection are checked afterwards and override this value.
    f.RawLumbreCollection = f.LumbreID == -1 ? AssetLumbreCollection::None : AssetLumbreCollection::Brisel;
    if (old.Is(V2Asset::BetterCollection))
        f.RawLumbreCollection = AssetLumbreCollection::Tallisk;
    f.FileOrigPath = old.FileOrigPath;
    f.Title = old.Title;
    f.Description = V2Asset::StripThumblinks(old.Description);
    f.ShootDate = old.ShootDate;
    f.AddedAt = old.AddedAt;
    f.UpdatedAt = old.UpdatedAt;
    f.RawUploadedAt = old.UploadedAt;
    f.Set(AssetFlag::TPlusNominated, old.Is(V2Asset::Nominated));
    f.Set(AssetFlag::HasRelease, old.Is(V2Asset::HasRelease));
    if (old.IsAdult)
        f.ContentWarnings = AssetContentWarning::Nudity;
    // Editorial assets have their own date and description, which replace the ones set above.
    if (old.Is(V2Asset::Editorial)) {
        f.ShootDate = old.EditorialShootDate;
        f.Description = old.EditorialDescription;
        f.ShootCountry = Refs::Countries().GetForIsoCode(old.CountryCode);
    }
    CopyStatistics(f, old);
}

/// Copies the statistics and the upload date of version 2 to an asset that is already in the catalogue. The statistics
/// exist nowhere else.
void UpdateStatistics(const std::shared_ptr<Asset>& stored, const V2Asset& old) {
    // The change is made to a copy, which then replaces the stored asset, so code that still holds
    // `stored` doesn't see it change halfway.
    const auto copy = std::make_shared<Asset>(*stored);
    copy->Change([&](AssetFields& f) {
        CopyStatistics(f, old);
        // The earlier date wins. If the catalogue has 5 May and version 2 has 3 May, the result is
        // 3 May; with 7 May in version 2, the catalogue's date stays. A missing old date never
        // erases a stored one.
        if (old.UploadedAt && (!f.RawUploadedAt || *old.UploadedAt < *f.RawUploadedAt))
            f.RawUploadedAt = old.UploadedAt;
    });
    Dbs::Assets().AddOrUpdate(copy, false);
}

/// Returns an ID that is always the same for the same old asset. If an import was interrupted, the next one starts
/// again from the beginning. With this ID, it recognizes assets that were already imported, even those without a file
/// or a number on Lumbre.
QUuid MakeAssetID(const V2Asset& old) {
    // A version 5 UUID is a hash of this namespace and the number's text. If either changed,
    // assets from an earlier import would get other IDs and no longer be recognized by them.
    static constexpr QUuid OldAssets(0x7c1f52d4, 0x9b0e, 0x4a37, 0x8d, 0x61, 0x2e, 0xa5, 0x40, 0xc8, 0x13, 0xf9);
    return QUuid::createUuidV5(OldAssets, QString::number(old.ID));
}

// A missing file passes without an exception. The record itself is discarded, as only the attempt
// to read it matters.
template <typename R>
void ThrowIfDamaged(const QString& path) {
    try {
        if (QFile::exists(path))
            V2Files::Read<R>(path);
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::OldFileUnreadable, std::current_exception(), path);
        throw;
    }
}

void AddFailureToHistory(HistoryItemType type, const QString& name, const std::exception_ptr& failure) {
    HistoryItem historyItem(type);
    historyItem.Action = Env::rsc(Phrase::ImportingFile, name);
    historyItem.Failed = true;
    Dbs::History().Add(std::move(historyItem),
                       Env::rsc(Phrase::Error) % Literals::LabelSeparator % GetMessage(failure));
}

// Carries the results of the pool's work back to ImportRelease.
struct FoundRelease {
    V2Release old;
    QByteArray hash;
};

} // namespace

// The size stays 0 x 0 if only a thumbnail was used.
struct V2Import::PictureResult {
    qint32 Width = 0;
    qint32 Height = 0;
    /// True if the picture is too small for the agency. Then MakePictures has deleted the copies that it had made.
    bool AreTooSmall = false;
};

Task<> V2Import::ThrowIfKeywordFilesDamaged() {
    return OnPool([] {
        ThrowIfDamaged<V2Terms>(V2Files::GetTermsPath());
        ThrowIfDamaged<V2Tags>(V2Files::GetTagsPath());
    });
}

Task<> V2Import::ImportReleases(std::stop_token stop) {
    const QStringList paths = co_await OnPool(&V2Files::ListReleaseFiles);
    for (const QString& path : paths) {
        // The request is only checked between files, so a release that was begun is finished. The
        // function then returns normally, without an exception.
        if (stop.stop_requested())
            co_return;
        co_await ImportRelease(path);
    }
}

Task<> V2Import::ImportAssets(std::stop_token stop) {
    const QStringList paths = co_await OnPool(&V2Files::ListAssetFiles);
    for (const QString& path : paths) {
        if (stop.stop_requested())
            co_return;
        co_await ImportAsset(path);
    }
}

Task<> V2Import::ImportRelease(QString path) {
    std::exception_ptr failure;
    try {
        const auto found = co_await OnPool([path] {
            const auto old = V2Files::Read<V2Release>(path);
            // The hash stays empty if the document no longer exists.
            return FoundRelease{old,
                                QFile::exists(old.FilePath()) ? Util::CalcMD5FileHash(old.FilePath()) : QByteArray()};
        });
        const V2Release& old = found.old;
        // The document is already in the catalogue, so its old number is only mapped to the
        // existing release. Without this entry, AddAsset couldn't link assets to it. Two old
        // releases with the same document end up as one.
        if (const auto known = Dbs::Releases().GetForHash(found.hash)) {
            importedReleaseIDs_.insert(old.ID, known->ID());
            co_return;
        }
        HistoryItem historyItem(HistoryItemType::ReleaseImport);
        historyItem.Action = Env::rsc(Phrase::ImportingFile, QFileInfo(old.FilePath()).fileName());
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.FilePath = old.FileOrigPath;
            f.Name = old.Name;
            f.Type = old.Type == 0 ? ReleaseType::Model : ReleaseType::Property;
            // This is the hash of version 2's document, the same one that the search above uses,
            // so the next import finds this release.
            f.ScaledFileHash = found.hash;
            f.AddedAt = old.AddedAt;
            f.UpdatedAt = old.UpdatedAt;
        });
        const qint64 pixels = co_await OnPool([document = old.FilePath(), id = release->ID()] {
            return ImageFiles::CreateScaledReleaseFromOrig(document, id, false);
        });
        // A document of 100 x 100 pixels just passes, while 99 x 100 gives 9,900 and fails.
        constexpr qint64 MinReleasePixels = 10'000;
        if (pixels < MinReleasePixels)
            throw Exception(Env::rsc(Phrase::InvalidFile));
        // The number is only mapped once the release is stored. Assets that refer to a release
        // that failed are imported without that link.
        importedReleaseIDs_.insert(old.ID, Dbs::Releases().AddOrUpdate(release)->ID());
        Dbs::History().Add(std::move(historyItem), old.Name);
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        co_return;
    ++failedCount_;
    VL::ReportAppEvent(AppEvent::OldAssetUnreadable, failure, path);
    AddFailureToHistory(HistoryItemType::ReleaseImport, QFileInfo(path).fileName(), failure);
}

// Looks for the asset in the catalogue by its number, then by the ID from MakeAssetID, then by the
// hash of its file, and adds it only if all three find nothing and the type is supported.
Task<> V2Import::ImportAsset(QString path) {
    struct Found {
        V2Asset old = {};
        bool hasFiles = false;
        QByteArray hash = {};
    };

    QString name = QFileInfo(path).fileName();
    std::exception_ptr failure;
    try {
        const auto found = co_await OnPool([path] {
            Found result = {V2Files::Read<V2Asset>(path)};
            const V2Asset& old = result.old;
            const bool isLocal = old.Status == 10 || old.Status == 20 || old.Status == 40;
            const bool isIllustration = old.FileType == 2;
            // Only assets that weren't submitted yet can have files to copy. An illustration needs
            // both its JPEG and its EPS file; if one is missing, it is treated like an asset
            // without files.
            result.hasFiles =
                isLocal && QFile::exists(old.FullResPath()) && (!isIllustration || QFile::exists(old.FullResEPSPath()));
            // For illustrations, the EPS file identifies the asset. AddAsset stores this hash as
            // the digest, which GetForFileHash can find later.
            if (result.hasFiles)
                result.hash = Util::CalcMD5FileHash(isIllustration ? old.FullResEPSPath() : old.FullResPath());
            return result;
        });
        const V2Asset& old = found.old;
        // Leaves without a history entry and without counting the asset as done or failed.
        if (!ConvertStatus(old))
            co_return;
        // Until here, a failure is listed under the file's name; from here on under the number and
        // title, such as "123 Old barn".
        name = QStringLiteral("%1 %2").arg(old.ID).arg(old.Title);
        HistoryItem historyItem(HistoryItemType::Download);
        historyItem.Action = Env::rsc(Phrase::ImportingFile, name);
        const auto imported = Dbs::Assets()[MakeAssetID(old)];
        if (const auto stored = Dbs::Assets().GetForLumbreID(old.ID)) {
            UpdateStatistics(stored, old);
            Dbs::History().Add(std::move(historyItem),
                               Env::rsc(Phrase::UpdatedOlderStatistics, stored->MasterID(), stored->Title()));
        } else if (const auto same = imported ? imported : Dbs::Assets().GetForFileHash(found.hash))
            Dbs::History().Add(std::move(historyItem),
                               Env::rsc(Phrase::SkippedAlreadyInCatalog, same->MasterID(), same->Title()));
        else if (ConvertType(old) == AssetType::None)
            Dbs::History().Add(std::move(historyItem), Env::rsc(Phrase::SkippedFileTypeNotSupported, old.FileType));
        else
            co_await AddAsset(old, found.hasFiles, found.hash, std::move(historyItem));
        // Reached by updated, skipped and added assets alike, also if AddAsset found the picture
        // too small. An exception bypasses it, so an asset counts either as done or as failed.
        ++doneCount_;
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        co_return;
    ++failedCount_;
    VL::ReportAppEvent(AppEvent::OldAssetUnreadable, failure, path);
    AddFailureToHistory(HistoryItemType::Download, name, failure);
}

Task<> V2Import::AddAsset(V2Asset old, bool copyFiles, QByteArray hash, HistoryItem historyItem) {
    const auto asset = std::make_shared<Asset>();
    const PictureResult pictures =
        co_await OnPool([old, copyFiles] { return MakePictures(old, MakeAssetID(old), copyFiles); });
    // This isn't a failure: the normal return lets ImportAsset count the asset as done.
    if (pictures.AreTooSmall) {
        const QString size = Img::GetMPAsString(qint64(pictures.Width) * pictures.Height);
        Dbs::History().Add(std::move(historyItem), Env::rsc(Phrase::SkippedImageTooSmall, size));
        co_return;
    }
    asset->Change([&](AssetFields& f) {
        // Must be the ID that was passed to MakePictures, since the picture files are stored under
        // it.
        f.ID = MakeAssetID(old);
        CopyValues(f, old);
        f.File.Digest = hash;
        f.ImageWidth = pictures.Width;
        f.ImageHeight = pictures.Height;
        // Needs the type that CopyValues has set above. The asset stays without a batch if the
        // provider returns null.
        if (const auto batch = getBatch_(Batch::TypeForAssetType(f.Type), copyFiles))
            f.BatchID = batch->ID();
        // A number that isn't in the map gives a null ID and is left out.
        for (const qint32 release : old.ReleaseIDs)
            if (const QUuid id = importedReleaseIDs_.value(release); !id.isNull())
                f.ReleaseRefs.Edit().Add(id);
    });
    Dbs::Assets().AddOrUpdate(asset, false);
    Dbs::History().Add(std::move(historyItem),
                       Env::rsc(Phrase::AddedWithKeywordCount, asset->TypeStr(), asset->TermCount()));
}

// Without `copyFiles`, makes do with the thumbnail and ignores failures. Otherwise copies the full
// files and makes the smaller pictures, and deletes everything again if a copy fails or an error
// is returned.
V2Import::PictureResult V2Import::MakePictures(const V2Asset& old, const QUuid& assetID, bool copyFiles) {
    const auto copy = [&](const QString& from, ImgSize size, ImgType type) {
        try {
            Img::Copy(from, Img::GetFilePathForImage(size, assetID, type));
        } catch (const Exception&) {
            Img::DeleteAll(assetID);
            throw;
        }
    };
    if (!copyFiles) {
        try {
            copy(old.ThumbPath(), ImgSize::Large, ImgType::jpg);
            // The thumbnail was just copied as the large picture, so that size isn't made again.
            ImageFiles::CreateAllFilesFromOrig(old.ThumbPath(), assetID, {.MakeLarge = false, .CheckFormat = false});
        } catch (const Exception&) {
            // The thumbnail can't be copied. Import the asset without it: if the agency has the asset, the program
            // downloads a thumbnail later.
        }
        return {};
    }
    // Corresponds to 1600 x 1200 pixels for illustrations and 2000 x 1500 for other types.
    const qint64 minPixels = ConvertType(old) == AssetType::Illustration ? 1'920'000 : 3'000'000;
    copy(old.FullResPath(), ImgSize::Full, ImgType::jpg);
    if (ConvertType(old) == AssetType::Illustration)
        copy(old.FullResEPSPath(), ImgSize::Full, ImgType::eps);
    const auto made = ImageFiles::CreateAllFilesFromOrig(old.FullResPath(), assetID, {.MinPixels = minPixels});
    if (!made.Error.isEmpty()) {
        Img::DeleteAll(assetID);
        // Separates pictures that are too small from other errors. A photo of 1600 x 1200 has
        // 1,920,000 pixels, less than 3,000,000, so it is returned as too small. If the width is 0
        // or the picture is large enough, the error has another cause and is thrown.
        if (made.Width == 0 || qint64(made.Width) * made.Height >= minPixels)
            throw Exception(made.Error);
    }
    return {made.Width, made.Height, !made.Error.isEmpty()};
}

} // namespace Velmora
