#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"

namespace Velmora {

namespace {

template <typename T>
void FillIn(T& mine, const T& other) {
    if (mine == T())
        mine = other;
}

/// A date that is missing counts as the earliest.
template <typename T>
void TakeHigher(T& mine, const T& other) {
    if (mine < other)
        mine = other;
}

template <typename List>
void TakeLonger(List& mine, const List& other) {
    if (mine.Count() < other.Count())
        mine = other;
}

void MergeFlags(AssetFields& mine, const AssetFields& other) {
    using enum AssetFlag;
    for (const AssetFlag flag :
         {TPlusNominated, TPlusAccepted, HasRelease, ReImported, PublishedValid, PublishedLUMBRE, PublishedQUARRIN})
        mine.Set(flag, mine.Has(flag) || other.Has(flag));
    mine.Set(IsDeleted, mine.Has(IsDeleted) && other.Has(IsDeleted));
}

AssetEmbedded Merged(AssetEmbedded mine, const AssetEmbedded& other) {
    TakeHigher(mine.ExifDateTimeOriginal, other.ExifDateTimeOriginal);
    FillIn(mine.IptcObjectName, other.IptcObjectName);
    FillIn(mine.IptcCaption, other.IptcCaption);
    FillIn(mine.IptcKeywords, other.IptcKeywords);
    FillIn(mine.IptcCountry, other.IptcCountry);
    return mine;
}

AssetStatistics Merged(AssetStatistics mine, const AssetStatistics& other) {
    TakeHigher(mine.RecentViews, other.RecentViews);
    TakeHigher(mine.ViewChanges, other.ViewChanges);
    TakeHigher(mine.LastViewDate, other.LastViewDate);
    TakeHigher(mine.RecentInteractions, other.RecentInteractions);
    TakeHigher(mine.InteractionChanges, other.InteractionChanges);
    TakeHigher(mine.LastInteractionDate, other.LastInteractionDate);
    return mine;
}

AssetV2Statistics Merged(AssetV2Statistics mine, const AssetV2Statistics& other) {
    TakeHigher(mine.V2LastDownloadAt, other.V2LastDownloadAt);
    TakeHigher(mine.V2Royalty, other.V2Royalty);
    TakeHigher(mine.V2Views, other.V2Views);
    TakeHigher(mine.V2Downloads, other.V2Downloads);
    return mine;
}

AssetVideo Merged(AssetVideo mine, const AssetVideo& other) {
    FillIn(mine.PosterTimecode, other.PosterTimecode);
    TakeHigher(mine.ClipLength, other.ClipLength);
    FillIn(mine.Format, other.Format);
    FillIn(mine.VideoCodec, other.VideoCodec);
    TakeHigher(mine.VideoFramerate, other.VideoFramerate);
    FillIn(mine.VideoPixelFormat, other.VideoPixelFormat);
    FillIn(mine.AudioCodec, other.AudioCodec);
    return mine;
}

/// All that is known of a file comes from one record, or the upload would take the file for another. What has a digest
/// was added here.
bool KnowsFileBetter(const AssetRaster& other, const AssetRaster& mine) {
    return mine.RasterHash.isEmpty() && (!other.RasterHash.isEmpty() || mine.RasterOrigPath.isEmpty());
}

void MergeFiles(AssetFields& mine, const AssetFields& other) {
    const auto mainFileOf = [](const AssetFields& f) { return AssetRaster{f.FileOrigPath, f.FileHash, f.FileSize}; };
    if (KnowsFileBetter(mainFileOf(other), mainFileOf(mine))) {
        mine.FileOrigPath = other.FileOrigPath;
        mine.FileHash = other.FileHash;
        mine.FileSize = other.FileSize;
    }
    if (KnowsFileBetter(*other.Raster, *mine.Raster))
        mine.Raster = other.Raster;
}

AssetMemory Merged(AssetMemory mine, const AssetMemory& other) {
    FillIn(mine.TempKeywords, other.TempKeywords);
    FillIn(mine.ThumbnailUrl, other.ThumbnailUrl);
    return mine;
}

} // namespace

void Asset::MergeToThis(const Asset& otherAsset) {
    const AssetFields& other = otherAsset.Data();
    Change([&](AssetFields& f) {
        if (f.KRTID.isEmpty()) {
            f.KRTID = other.KRTID;
            f.Contribution = other.Contribution;
            f.Set(AssetFlag::PartlyUploaded, other.Has(AssetFlag::PartlyUploaded));
        }
        FillIn(f.MasterID, other.MasterID);
        if (f.Origin.isNull())
            f.Origin = other.Origin;
        if (f.LumbreID == -1)
            f.LumbreID = other.LumbreID;
        FillIn(f.Title, other.Title);
        FillIn(f.Description, other.Description);
        FillIn(f.ShootCountry, other.ShootCountry);
        FillIn(f.ShootDate, other.ShootDate);
        TakeHigher(f.UpdatedAt, other.UpdatedAt);
        TakeHigher(f.RawUploadedAt, other.RawUploadedAt);
        TakeHigher(f.KRTUpdatedAt, other.KRTUpdatedAt);
        TakeHigher(f.KRTPublishedAt, other.KRTPublishedAt);
        TakeHigher(f.ImageWidth, other.ImageWidth);
        TakeHigher(f.ImageHeight, other.ImageHeight);
        MergeFiles(f, other);
        MergeFlags(f, other);
        if (f.Details->EventID.isEmpty() && !other.Details->EventID.isEmpty())
            f.Details.Edit().EventID = other.Details->EventID;
        f.Embedded = Merged(*f.Embedded, *other.Embedded);
        f.Statistics = Merged(*f.Statistics, *other.Statistics);
        f.V2Statistics = Merged(*f.V2Statistics, *other.V2Statistics);
        f.Video = Merged(*f.Video, *other.Video);
        f.Memory = Merged(*f.Memory, *other.Memory);

        TakeLonger(f.TermRefs, other.TermRefs);
        if (f.ReleaseRefs->Count() < other.ReleaseRefs->Count())
            f.ReleaseRefs = other.ReleaseRefs;
        if (f.Keywords->Count() < other.Keywords->Count()) {
            // They may have been looked up for the other one, and what was found is not taken over with them.
            Velmora::Keywords keywords = *other.Keywords;
            for (const QString& text : keywords.Texts)
                if (!keywords.AutoMatch.contains(text))
                    keywords.AutoMatch[text] = KeywordText::Language().Locale;
            f.Keywords = std::move(keywords);
        }
    });
}

} // namespace Velmora
