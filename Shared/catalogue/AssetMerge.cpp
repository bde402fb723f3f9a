/*
 * Merges a second record of an asset into this one, field by field. MergeToThis does it all inside
 * one Change call and passes groups of fields to helpers, which fill what is empty, keep the
 * higher value or keep the longer list. If both records have a text, this asset's text stays.
 * Values that belong together, such as a path and its digest, are taken over together.
 */
#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"

namespace Velmora {

namespace {

// A value counts as empty if it equals a default-constructed T, so a number 0 would count, too. A
// value that is already there is never replaced.
template <typename T>
void FillIfEmpty(T& mine, const T& other) {
    if (mine == T())
        mine = other;
}

/// Keeps the higher value. A missing date is lower than any other.
template <typename T>
void KeepHigher(T& mine, const T& other) {
    if (mine < other)
        mine = other;
}

// Takes one list whole and never joins the two: with 3 entries here and 5 in `other`, the result
// is the 5 of `other`. If both are equally long, `mine` stays.
template <typename List>
void KeepLonger(List& mine, const List& other) {
    if (mine.Count() < other.Count())
        mine = other;
}

void MergeFlags(AssetFields& mine, const AssetFields& other) {
    using enum AssetFlag;
    // For these flags, one record that has the flag is enough. PartlyUploaded isn't among them,
    // because MergeToThis takes it over together with the KRTID.
    for (const AssetFlag flag :
         {TPlusNominated, TPlusAccepted, HasRelease, ReImported, PublishedValid, PublishedLUMBRE, PublishedQUARRIN})
        mine.Set(flag, mine.Has(flag) || other.Has(flag));
    // The result is deleted only if both records are, so a deleted record can't hide one that is
    // still in use.
    mine.Set(IsDeleted, mine.Has(IsDeleted) && other.Has(IsDeleted));
}

AssetEmbeddedMetadata Merged(AssetEmbeddedMetadata mine, const AssetEmbeddedMetadata& other) {
    KeepHigher(mine.ExifDateTimeOriginal, other.ExifDateTimeOriginal);
    FillIfEmpty(mine.IptcObjectName, other.IptcObjectName);
    FillIfEmpty(mine.IptcCaption, other.IptcCaption);
    FillIfEmpty(mine.IptcKeywords, other.IptcKeywords);
    FillIfEmpty(mine.IptcCountry, other.IptcCountry);
    return mine;
}

// Counts are compared, not added: 120 views here and 95 in `other` give 120, not 215. Each field
// is compared alone, so the result can combine values of both records.
AssetStatistics Merged(AssetStatistics mine, const AssetStatistics& other) {
    KeepHigher(mine.RecentViews, other.RecentViews);
    KeepHigher(mine.ViewChanges, other.ViewChanges);
    KeepHigher(mine.LastViewDate, other.LastViewDate);
    KeepHigher(mine.RecentInteractions, other.RecentInteractions);
    KeepHigher(mine.InteractionChanges, other.InteractionChanges);
    KeepHigher(mine.LastInteractionDate, other.LastInteractionDate);
    return mine;
}

AssetV2Statistics Merged(AssetV2Statistics mine, const AssetV2Statistics& other) {
    KeepHigher(mine.V2LastDownloadAt, other.V2LastDownloadAt);
    KeepHigher(mine.V2Royalty, other.V2Royalty);
    KeepHigher(mine.V2Views, other.V2Views);
    KeepHigher(mine.V2Downloads, other.V2Downloads);
    return mine;
}

AssetVideo Merged(AssetVideo mine, const AssetVideo& other) {
    FillIfEmpty(mine.PosterTimecode, other.PosterTimecode);
    KeepHigher(mine.ClipLength, other.ClipLength);
    FillIfEmpty(mine.Format, other.Format);
    FillIfEmpty(mine.VideoCodec, other.VideoCodec);
    KeepHigher(mine.VideoFramerate, other.VideoFramerate);
    FillIfEmpty(mine.VideoPixelFormat, other.VideoPixelFormat);
    FillIfEmpty(mine.AudioCodec, other.AudioCodec);
    return mine;
}

/// True if `other` has the better information about a file. The path, digest and size must come from the same record,
/// or the upload would reject the file as changed. A record with a digest is better, because its file was added on this
/// computer.
bool HasBetterFileInfo(const AssetRaster& other, const AssetRaster& mine) {
    // A digest in `mine` decides at once. If neither record has a digest, `other` wins only if
    // `mine` has no path.
    return mine.File.Digest.isEmpty() && (!other.File.Digest.isEmpty() || mine.RasterOrigPath.isEmpty());
}

void MergeFiles(AssetFields& mine, const AssetFields& other) {
    // Wraps the main file as an AssetRaster, so that one test serves both files. They are decided
    // separately: the main file may come from `other` while the raster stays.
    const auto getMainFile = [](const AssetFields& f) { return AssetRaster{f.FileOrigPath, f.File}; };
    if (HasBetterFileInfo(getMainFile(other), getMainFile(mine))) {
        mine.FileOrigPath = other.FileOrigPath;
        mine.File = other.File;
    }
    if (HasBetterFileInfo(*other.Raster, *mine.Raster))
        mine.Raster = other.Raster;
}

AssetRuntimeData Merged(AssetRuntimeData mine, const AssetRuntimeData& other) {
    FillIfEmpty(mine.TempKeywords, other.TempKeywords);
    FillIfEmpty(mine.ThumbnailUrl, other.ThumbnailUrl);
    return mine;
}

} // namespace

void Asset::MergeToThis(const Asset& otherAsset) {
    const AssetFields& other = otherAsset.Data();
    Change([&](AssetFields& f) {
        // The contribution and the flag go with the KRTID. An asset that has its own KRTID keeps
        // all three.
        if (f.KRTID.isEmpty()) {
            f.KRTID = other.KRTID;
            f.Contribution = other.Contribution;
            f.Set(AssetFlag::PartlyUploaded, other.Has(AssetFlag::PartlyUploaded));
        }
        FillIfEmpty(f.MasterID, other.MasterID);
        if (f.Origin.isNull())
            f.Origin = other.Origin;
        // The missing value is -1 here, which FillIfEmpty wouldn't recognize.
        if (f.LumbreID == -1)
            f.LumbreID = other.LumbreID;
        FillIfEmpty(f.Title, other.Title);
        FillIfEmpty(f.Description, other.Description);
        FillIfEmpty(f.ShootCountry, other.ShootCountry);
        FillIfEmpty(f.ShootDate, other.ShootDate);
        KeepHigher(f.UpdatedAt, other.UpdatedAt);
        KeepHigher(f.RawUploadedAt, other.RawUploadedAt);
        KeepHigher(f.KRTUpdatedAt, other.KRTUpdatedAt);
        KeepHigher(f.KRTPublishedAt, other.KRTPublishedAt);
        KeepHigher(f.ImageWidth, other.ImageWidth);
        KeepHigher(f.ImageHeight, other.ImageHeight);
        MergeFiles(f, other);
        MergeFlags(f, other);
        if (f.Details->EventID.isEmpty() && !other.Details->EventID.isEmpty())
            f.Details.Edit().EventID = other.Details->EventID;
        f.Embedded = Merged(*f.Embedded, *other.Embedded);
        f.Statistics = Merged(*f.Statistics, *other.Statistics);
        f.V2Statistics = Merged(*f.V2Statistics, *other.V2Statistics);
        f.Video = Merged(*f.Video, *other.Video);
        f.RuntimeData = Merged(*f.RuntimeData, *other.RuntimeData);

        // Terms and keyword texts are compared separately. With 4 terms and 6 texts here, and 3
        // terms and 10 texts in `other`, the asset keeps its 4 terms but gets the 10 texts.
        KeepLonger(f.TermRefs, other.TermRefs);
        if (f.ReleaseRefs->Count() < other.ReleaseRefs->Count())
            f.ReleaseRefs = other.ReleaseRefs;
        if (f.Keywords->Count() < other.Keywords->Count()) {
            // Mark these keywords to be looked up again. The asset may lack their terms, because KeepLonger has kept
            // only the longer one of the two lists of terms.
            Velmora::Keywords keywords = *other.Keywords;
            // Texts that already have an entry in AutoMatch keep its locale.
            for (const QString& text : keywords.Texts)
                if (!keywords.AutoMatch.contains(text))
                    keywords.AutoMatch[text] = KeywordText::Language().Locale;
            f.Keywords = std::move(keywords);
        }
    });
}

} // namespace Velmora
