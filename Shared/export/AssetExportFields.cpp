/*
 * Defines the asset fields that can be exported, in the order of the file's columns. On its first
 * call, All() joins a written-out list, the generated downloads and royalties and a second
 * written-out list, and it returns the same vector from then on. A row gets its value from the
 * column it names, from a member read by Show or ShowYesNo, or from one of the helpers and lambdas
 * here. Many rows also name a FieldDef as their access, which ties the export to what the portal
 * shows.
 */
#include "agency/SitePages.h"
#include "catalogue/Asset.h"
#include "catalogue/AssetTexts.h"
#include "export/ExportFields.h"
#include "runtime/Literals.h"
#include "submission/Batch.h"

namespace Velmora {

using ID = ColumnID;
using enum ExportQuoting;

namespace {

// Exports the text of a field that has a value list. The field is a template argument because
// ExportField::Value is a plain function pointer that receives nothing but the asset.
// ShowControlledValue<Rank> and ShowControlledValue<Source> are thus two separate functions, each
// with its field built in.
template <FieldDef Field>
ShownValue ShowControlledValue(const Asset& asset) {
    // The text comes from AssetTexts, not from a member of Asset. Fields that are read from a
    // member use Show instead: FrameRate goes through this function, while FrameSize uses
    // Show<&Asset::FrameSize>.
    return AssetTexts::GetTextOfFieldWithValueList(asset, Field);
}

// Shared by FileSize and RasterFileSize. Member can be a data member or a member function without
// parameters, because std::invoke reads both. Like the field above, it has to be a template
// argument, since Value has no room for a second parameter.
template <auto Member>
ShownValue ShowByteCount(const Asset& asset) {
    return {Decimal(std::invoke(Member, asset)), 0};
}

// Puts all sites of an asset into one value, so the asset still takes up a single line in the
// file.
ShownValue ShowSiteDestinations(const Asset& asset) {
    // The separator stands only between names: three names get two separators, one name gets none,
    // and an asset without sites gives an empty text.
    return AssetTexts::GetNamesOfSitesToSellOn(asset).join(Literals::ListSeparator);
}

// Exports a value of the batch, not of the asset itself. An asset can be without a batch, and its
// value is then an empty text, so the line keeps its number of columns.
ShownValue ShowBatchKRTID(const Asset& asset) {
    const auto batch = asset.Batch();
    // Tests the same pointer that it then reads, so Batch() is called only once. The empty QString
    // gives both branches the same type.
    return batch ? batch->KRTID() : QString();
}

} // namespace

// A row with ID::None has no column to take a function from, so it must name its own. A row with a
// column can name one as well, and this one then wins: AssetHasReleaseImg exports true or false,
// and AssetShootDateStr exports ShootDate under the header Created. The column still decides
// whether the field is copied from a list.
template <>
const std::vector<ExportField<Asset>>& ExportFields<Asset>::All() {
    using enum FieldDef;
    // A FieldDef in the last place converts to an ExportAccess, so `City` there means that the
    // field can be exported if the portal shows City for some type of asset. Rows with
    // ShowControlledValue name their field twice, as the source of the text and as the access, and
    // both must be the same. Otherwise, the visibility of one field would decide about the export
    // of another. Rows without a last value can be exported by all accounts.
    static const auto all = JoinFieldLists({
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
            {0, ID::AssetEventID, u"EventID", Quoted},
            {0, ID::AssetVisualColorStr, u"VisualColor", Plain, {}, VisualColor},
            {0, ID::AssetTitle, u"Title", Quoted},
            {0, ID::AssetDescription, u"Description", Quoted, Show<&Asset::Description>},
            {0, ID::AssetCity, u"City", Quoted, {}, City},
            {0, ID::AssetProvinceState, u"ProvinceState", Quoted, {}, ProvinceState},
            {0, ID::AssetCopyright, u"Copyright", Quoted, {}, Copyright},
            {0, ID::AssetCreditLine, u"CreditLine", Quoted, {}, CreditLine},
            {0, ID::AssetAlternateId, u"AlternateId", Quoted, {}, AlternateId},
            {0, ID::AssetEditorialUseOnlyImg, u"EditorialUseOnly", Plain, ShowYesNo<&Asset::EditorialUseOnly>,
             EditorialUseOnly},
            {0, ID::None, u"ContentWarning", Quoted, Show<&Asset::ContentWarningStr>, ContentWarnings},
            {0, ID::None, u"ExclusiveToQuarrin", Plain, ShowYesNo<&Asset::ExclusiveToQuarrin>, ExclusiveToQuarrin},
            {0, ID::None, u"ReadyForSale", Plain, ShowYesNo<&Asset::ReadyForSale>, ReadyForSale},
            {0, ID::None, u"ExclusiveCoverage", Plain, ShowYesNo<&Asset::ExclusiveCoverage>, ExclusiveCoverage},
            {0, ID::None, u"ContentProviderTitle", Quoted, ShowControlledValue<ContentProviderTitle>,
             ContentProviderTitle},
            {0, ID::None, u"ContentProviderName", Quoted, Show<&Asset::ContentProviderName>, ContentProviderName},
            {0, ID::None, u"Source", Quoted, ShowControlledValue<Source>, Source},
            {0, ID::None, u"SourceCode", Quoted, ShowControlledValue<SourceCode>, SourceCode},
            {0, ID::None, u"ParentSource", Quoted, ShowControlledValue<ParentSource>, ParentSource},
            {0, ID::None, u"PreferredLicenseModel", Quoted, ShowControlledValue<PreferredLicenseModel>,
             PreferredLicenseModel},
            {0, ID::None, u"RiskCategory", Quoted, ShowControlledValue<RiskCategory>, RiskCategory},
            {0, ID::None, u"IptcCategory", Quoted, ShowControlledValue<IptcCategory>, IptcCategory},
            {0, ID::None, u"IptcCaptionWriter", Quoted, Show<&Asset::IptcCaptionWriter>, IptcCaptionWriter},
            {0, ID::None, u"SiteDestinationStrings", Quoted, ShowSiteDestinations, SiteDestination},
            {0, ID::None, u"ReleaseInformation", Quoted, ShowControlledValue<ReleaseInformation>, ReleaseInformation},
            {0, ID::None, u"PulledReason", Quoted, ShowControlledValue<PulledReason>, PulledReason},
            {0, ID::None, u"Rank", Quoted, ShowControlledValue<Rank>, Rank},
            {0, ID::None, u"SpecialInstructions", Quoted, Show<&Asset::SpecialInstructions>, SpecialInstructions},
            {1, ID::None, u"BatchKRTID", Plain, ShowBatchKRTID},
            {1, ID::AssetBatchName, u"BatchName", Quoted},
            {1, ID::AssetNominationImg, u"TPlusNominated", Plain, ShowYesNo<&Asset::TPlusNominated>,
             ExportAccess::Lumbre()},
            {1, ID::None, u"TPlusAccepted", Plain, ShowYesNo<&Asset::TPlusAccepted>, ExportAccess::Lumbre()},
            {1, ID::AssetCollectionCode, u"CollectionCode"},
            {1, ID::AssetLumbreCollectionImg, u"LumbreCollection", Plain, Show<&Asset::LumbreCollectionStr>,
             ExportAccess::Lumbre()},
            {1, ID::AssetQuarrinCollectionName, u"QuarrinCollectionName"},
            {1, ID::AssetPublishedImg, u"Published", Plain, Show<&Asset::PublishedStr>},
            {1, ID::AssetArtistName, u"ArtistName"},
            {2, ID::None, u"LargeThumbFilePath", Quoted, Show<&Asset::LargeThumbFilePath>},
            {2, ID::None, u"PublicThumbURL", Quoted, Show<&SitePages::GetThumbnailURL>},
            {2, ID::None, u"FileOrigPath", Quoted, Show<&Asset::FileOrigPath>},
            {2, ID::None, u"RasterOrigPath", Quoted, Show<&Asset::RasterOrigPath>},
            {3, ID::None, u"FileSize", Plain, ShowByteCount<&Asset::FileSize>},
            {3, ID::None, u"RasterFileSize", Plain, ShowByteCount<&Asset::RasterFileSize>},
            {3, ID::None, u"ImageWidth", Plain, Show<&Asset::ImageWidth>},
            {3, ID::None, u"ImageHeight", Plain, Show<&Asset::ImageHeight>},
            {4, ID::None, u"ClipLength", Plain, Show<&Asset::ClipLengthStr>},
            {4, ID::None, u"Format", Quoted, Show<&Asset::Format>},
            {4, ID::None, u"VideoCodec", Quoted, Show<&Asset::VideoCodec>},
            {4, ID::None, u"VideoFramerate", Quoted, Show<&AssetTexts::VideoFramerateStr>},
            {4, ID::None, u"VideoPixelFormat", Quoted, Show<&Asset::VideoPixelFormat>},
            {4, ID::None, u"PosterTimecode", Quoted, Show<&Asset::PosterTimecode>},
            {4, ID::None, u"Audio", Plain, ShowYesNo<&Asset::Audio>},
            {4, ID::None, u"AudioCodec", Quoted, Show<&Asset::AudioCodec>},
            {4, ID::None, u"MasteredToCompression", Quoted, Show<&Asset::MasteredToCompression>, MasteredToCompression},
            {4, ID::None, u"ClipType", Quoted, ShowControlledValue<ClipType>, ClipType},
            {4, ID::None, u"ShotSpeed", Quoted, ShowControlledValue<ShotSpeed>, ShotSpeed},
            {4, ID::None, u"RawMediaType", Quoted, ShowControlledValue<RawMediaType>, RawMediaType},
            {4, ID::None, u"MediaFormat", Quoted, ShowControlledValue<MediaFormat>, MediaFormat},
            {4, ID::None, u"FrameComposition", Quoted, ShowControlledValue<FrameComposition>, FrameComposition},
            {4, ID::None, u"FrameRate", Quoted, ShowControlledValue<FrameRate>, FrameRate},
            {4, ID::None, u"FrameSize", Quoted, Show<&Asset::FrameSize>, FrameSize},
            {4, ID::None, u"OriginalMediaFormat", Quoted, ShowControlledValue<OriginalMediaFormat>,
             OriginalMediaFormat},
            {4, ID::None, u"OriginalFrameComposition", Quoted, ShowControlledValue<OriginalFrameComposition>,
             OriginalFrameComposition},
            {4, ID::None, u"OriginalFrameRate", Quoted, ShowControlledValue<OriginalFrameRate>, OriginalFrameRate},
            {4, ID::None, u"OriginalFrameSize", Quoted, Show<&Asset::OriginalFrameSize>, OriginalFrameSize},
            {5, ID::None, u"ExifDateTimeOriginal", Plain, Show<&Asset::ExifDateTimeOriginal>},
            {5, ID::None, u"IptcCountry", Quoted, Show<&Asset::IptcCountry>},
            {5, ID::None, u"IptcKeywords", Quoted, Show<&Asset::IptcKeywords>},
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
        MakeDownloadAndRoyaltyFields<Asset>(7, ID::AssetRoyaltyStr),
        {
            {7, ID::AssetRecentViewsStr, u"RecentViews", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetViewChangesStr, u"ViewChanges", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetLastViewDate, u"LastViewDate", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetRecentInteractionsStr, u"RecentInteractions", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetInteractionChangesStr, u"InteractionChanges", Plain, {}, ExportAccess::Lumbre()},
            {7, ID::AssetLastInteractionDate, u"LastInteractionDate", Plain, {}, ExportAccess::Lumbre()},
            {8, ID::None, u"ReleaseRefs", Quoted,
             [](const Asset& a) -> ShownValue { return a.ReleaseRefs().AsCompactCSV(); }},
            {9, ID::None, u"TermRefs", Quoted, [](const Asset& a) -> ShownValue { return a.TermRefs().AsCSV(); }},
        },
    });
    // Group 7 is spread over two lists: the 22 generated fields, with IDs from AssetRoyaltyStr + 3
    // to + 24, and the six rows from RecentViews to LastInteractionDate. Of these 28 fields, the
    // last six are only for accounts of Lumbre. ReleaseRefs and TermRefs have a group each, so the
    // user can choose them separately. Their lambdas state ShownValue as the return type because a
    // lambda converts to the function pointer Value only if its return type is the same. The
    // returned reference stays valid until the program ends.
    return all;
}

} // namespace Velmora
