#include "agency/SitePages.h"
#include "catalogue/Asset.h"
#include "catalogue/AssetTexts.h"
#include "export/ExportFields.h"
#include "runtime/Literals.h"
#include "submission/Batch.h"

namespace Velmora {

using ID = ColumnID;
using enum ExportForm;

namespace {

template <FieldDef Field>
ShownValue Controlled(const Asset& asset) {
    return AssetTexts::Controlled(asset, Field);
}

template <auto Member>
ShownValue Bytes(const Asset& asset) {
    return {Decimal(std::invoke(Member, asset)), 0};
}

ShownValue SiteDestinations(const Asset& asset) {
    return AssetTexts::SiteDestinations(asset).join(Literals::ListSeparator);
}

ShownValue BatchKRTID(const Asset& asset) {
    const auto batch = asset.Batch();
    return batch ? batch->KRTID() : QString();
}

} // namespace

template <>
const std::vector<ExportField<Asset>>& ExportFields<Asset>::All() {
    using enum FieldDef;
    static const auto all = Join({
        {
            {0, ID::AssetMasterID, u"MasterID"},
            {0, ID::AssetKRTID, u"KRTID"},
            {0, ID::AssetLumbreIDStr, u"LumbreID", Plain, {}, ExportAccess::Lumbre()},
            {0, ID::AssetTypeImg, u"Type", Plain, Show<&Asset::TypeStr>},
            {0, ID::AssetStatusStr, u"Status"},
            {0, ID::AssetErrorCountImg, u"ErrorCount", Plain, Show<&Asset::ErrorCount>},
            {0, ID::AssetStockDirtyImg, u"StockDirty", Plain, ShowYesNo<&Asset::StockDirty>},
            {0, ID::AssetShootDateStr, u"Created", Plain, Show<&Asset::ShootDate>},
            {0, ID::AssetAddedAt, u"AddedAt"},
            {0, ID::AssetUpdatedAt, u"UpdatedAt"},
            {0, ID::AssetUploadedAt, u"UploadedAt"},
            {0, ID::AssetSmartTermCount, u"SmartTermCount"},
            {0, ID::AssetHasReleaseImg, u"HasRelease", Plain, ShowYesNo<&Asset::HasRelease>},
            {0, ID::AssetReleaseCount, u"ReleaseCount"},
            {0, ID::AssetShootCountryCode, u"Country"},
            {0, ID::AssetEventID, u"EventID", Text},
            {0, ID::AssetVisualColorStr, u"VisualColor", Plain, {}, VisualColor},
            {0, ID::AssetTitle, u"Title", Text},
            {0, ID::AssetDescription, u"Description", Text, Show<&Asset::Description>},
            {0, ID::AssetCity, u"City", Text, {}, City},
            {0, ID::AssetProvinceState, u"ProvinceState", Text, {}, ProvinceState},
            {0, ID::AssetCopyright, u"Copyright", Text, {}, Copyright},
            {0, ID::AssetCreditLine, u"CreditLine", Text, {}, CreditLine},
            {0, ID::AssetAlternateId, u"AlternateId", Text, {}, AlternateId},
            {0, ID::AssetEditorialUseOnlyImg, u"EditorialUseOnly", Plain, ShowYesNo<&Asset::EditorialUseOnly>,
             EditorialUseOnly},
            {0, ID::None, u"ContentWarning", Text, Show<&Asset::ContentWarningStr>, ContentWarnings},
            {0, ID::None, u"ExclusiveToQuarrin", Plain, ShowYesNo<&Asset::ExclusiveToQuarrin>, ExclusiveToQuarrin},
            {0, ID::None, u"ReadyForSale", Plain, ShowYesNo<&Asset::ReadyForSale>, ReadyForSale},
            {0, ID::None, u"ExclusiveCoverage", Plain, ShowYesNo<&Asset::ExclusiveCoverage>, ExclusiveCoverage},
            {0, ID::None, u"ContentProviderTitle", Text, Controlled<ContentProviderTitle>, ContentProviderTitle},
            {0, ID::None, u"ContentProviderName", Text, Show<&Asset::ContentProviderName>, ContentProviderName},
            {0, ID::None, u"Source", Text, Controlled<Source>, Source},
            {0, ID::None, u"SourceCode", Text, Controlled<SourceCode>, SourceCode},
            {0, ID::None, u"ParentSource", Text, Controlled<ParentSource>, ParentSource},
            {0, ID::None, u"PreferredLicenseModel", Text, Controlled<PreferredLicenseModel>, PreferredLicenseModel},
            {0, ID::None, u"RiskCategory", Text, Controlled<RiskCategory>, RiskCategory},
            {0, ID::None, u"IptcCategory", Text, Controlled<IptcCategory>, IptcCategory},
            {0, ID::None, u"IptcCaptionWriter", Text, Show<&Asset::IptcCaptionWriter>, IptcCaptionWriter},
            {0, ID::None, u"SiteDestinationStrings", Text, SiteDestinations, SiteDestination},
            {0, ID::None, u"ReleaseInformation", Text, Controlled<ReleaseInformation>, ReleaseInformation},
            {0, ID::None, u"PulledReason", Text, Controlled<PulledReason>, PulledReason},
            {0, ID::None, u"Rank", Text, Controlled<Rank>, Rank},
            {0, ID::None, u"SpecialInstructions", Text, Show<&Asset::SpecialInstructions>, SpecialInstructions},
            {1, ID::None, u"BatchKRTID", Plain, BatchKRTID},
            {1, ID::AssetBatchName, u"BatchName", Text},
            {1, ID::AssetNominationImg, u"TPlusNominated", Plain, ShowYesNo<&Asset::TPlusNominated>,
             ExportAccess::Lumbre()},
            {1, ID::None, u"TPlusAccepted", Plain, ShowYesNo<&Asset::TPlusAccepted>, ExportAccess::Lumbre()},
            {1, ID::AssetCollectionCode, u"CollectionCode"},
            {1, ID::AssetLumbreCollectionImg, u"LumbreCollection", Plain, Show<&Asset::LumbreCollectionStr>,
             ExportAccess::Lumbre()},
            {1, ID::AssetQuarrinCollectionName, u"QuarrinCollectionName"},
            {1, ID::AssetPublishedImg, u"Published", Plain, Show<&Asset::PublishedStr>},
            {1, ID::AssetArtistName, u"ArtistName"},
            {2, ID::None, u"LargeThumbFilePath", Text, Show<&Asset::LargeThumbFilePath>},
            {2, ID::None, u"PublicThumbURL", Text, Show<&SitePages::ThumbnailOf>},
            {2, ID::None, u"FileOrigPath", Text, Show<&Asset::FileOrigPath>},
            {2, ID::None, u"RasterOrigPath", Text, Show<&Asset::RasterOrigPath>},
            {3, ID::None, u"FileSize", Plain, Bytes<&Asset::FileSize>},
            {3, ID::None, u"RasterFileSize", Plain, Bytes<&Asset::RasterFileSize>},
            {3, ID::None, u"ImageWidth", Plain, Show<&Asset::ImageWidth>},
            {3, ID::None, u"ImageHeight", Plain, Show<&Asset::ImageHeight>},
            {4, ID::None, u"ClipLength", Plain, Show<&Asset::ClipLengthStr>},
            {4, ID::None, u"Format", Text, Show<&Asset::Format>},
            {4, ID::None, u"VideoCodec", Text, Show<&Asset::VideoCodec>},
            {4, ID::None, u"VideoFramerate", Text, Show<&AssetTexts::VideoFramerateStr>},
            {4, ID::None, u"VideoPixelFormat", Text, Show<&Asset::VideoPixelFormat>},
            {4, ID::None, u"PosterTimecode", Text, Show<&Asset::PosterTimecode>},
            {4, ID::None, u"Audio", Plain, ShowYesNo<&Asset::Audio>},
            {4, ID::None, u"AudioCodec", Text, Show<&Asset::AudioCodec>},
            {4, ID::None, u"MasteredToCompression", Text, Show<&Asset::MasteredToCompression>, MasteredToCompression},
            {4, ID::None, u"ClipType", Text, Controlled<ClipType>, ClipType},
            {4, ID::None, u"ShotSpeed", Text, Controlled<ShotSpeed>, ShotSpeed},
            {4, ID::None, u"RawMediaType", Text, Controlled<RawMediaType>, RawMediaType},
            {4, ID::None, u"MediaFormat", Text, Controlled<MediaFormat>, MediaFormat},
            {4, ID::None, u"FrameComposition", Text, Controlled<FrameComposition>, FrameComposition},
            {4, ID::None, u"FrameRate", Text, Controlled<FrameRate>, FrameRate},
            {4, ID::None, u"FrameSize", Text, Show<&Asset::FrameSize>, FrameSize},
            {4, ID::None, u"OriginalMediaFormat", Text, Controlled<OriginalMediaFormat>, OriginalMediaFormat},
            {4, ID::None, u"OriginalFrameComposition", Text, Controlled<OriginalFrameComposition>,
             OriginalFrameComposition},
            {4, ID::None, u"OriginalFrameRate", Text, Controlled<OriginalFrameRate>, OriginalFrameRate},
            {4, ID::None, u"OriginalFrameSize", Text, Show<&Asset::OriginalFrameSize>, OriginalFrameSize},
            {5, ID::None, u"ExifDateTimeOriginal", Plain, Show<&Asset::ExifDateTimeOriginal>},
            {5, ID::None, u"IptcCountry", Text, Show<&Asset::IptcCountry>},
            {5, ID::None, u"IptcKeywords", Text, Show<&Asset::IptcKeywords>},
            {6, ID::AssetDownloads, u"Downloads"},
            {6, ID::AssetDownloadsPerMonthStr, u"DownloadsPerMonth"},
            {6, ID::AssetRoyaltyStr, u"Royalty"},
            {6, ID::AssetRoyaltyPerMonthStr, u"RoyaltyPerMonth"},
            {6, ID::AssetLastDownloadedAt, u"LastDownloadedAt"},
            {6, ID::AssetRPDStr, u"RPD"},
            {6, ID::AssetV2Views, u"V2Views", Plain, {}, ExportAccess::Lumbre()},
            {6, ID::AssetV2Downloads, u"V2Downloads", Plain, {}, ExportAccess::Lumbre()},
            {6, ID::AssetV2RoyaltyStr, u"V2Royalty", Plain, {}, ExportAccess::Lumbre()},
            {6, ID::AssetV2LastDownloadAt, u"V2LastDownloadAt", Plain, {}, ExportAccess::Lumbre()},
        },
        SaleBreakdown<Asset>(7, ID::AssetRoyaltyStr),
        {
            {7, ID::AssetRecentViewsStr, u"RecentViews", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetViewChangesStr, u"ViewChanges", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetLastViewDate, u"LastViewDate", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetRecentInteractionsStr, u"RecentInteractions", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetInteractionChangesStr, u"InteractionChanges", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetLastInteractionDate, u"LastInteractionDate", Plain, {}, ExportAccess::Lumbre()},
            {8, ID::None, u"ReleaseRefs", Text,
             [](const Asset& a) -> ShownValue { return a.ReleaseRefs().AsCompactCSV(); }},
            {9, ID::None, u"TermRefs", Text, [](const Asset& a) -> ShownValue { return a.TermRefs().AsCSV(); }},
        },
    });
    return all;
}

} // namespace Velmora
