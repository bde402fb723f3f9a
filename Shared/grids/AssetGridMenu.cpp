/*
 * Builds the column menu and the context menu of the asset lists. Both ask Dbs::Admin() for the
 * domain on each call: the column menu picks a whole set of columns by it, the context menu just
 * one label. In both menus, std::nullopt stands for a separator between groups. Neither looks at
 * the selected assets, so whether a command can run is decided elsewhere, through CommandAllow.
 */
#include "grids/AssetGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

// Puts the menu together from static tables that are built once, on the first call. The order is
// the columns of the domain, then the sales columns, then the older statistics.
ColumnMenu AssetGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    static const ColumnMenu sales = {
        AssetDownloads, AssetDownloadsPerMonthStr, AssetRoyaltyStr, AssetRoyaltyPerMonthStr,
        AssetLastDownloadedAt, AssetRPDStr, separator,
        AssetDownloadsUS, AssetDownloadsNonUS, AssetDownloadsPremium, AssetDownloadsSubscription,
        AssetDownloadsCredits, AssetDownloadsLumbre, AssetDownloadsQuarrin, AssetDownloadsVornhall,
        AssetDownloadsOstrova, AssetDownloadsPartnerPortal, AssetConnectTransactions, separator,
        AssetRoyaltyUSStr, AssetRoyaltyNonUSStr, AssetRoyaltyPremiumStr, AssetRoyaltySubscriptionStr,
        AssetRoyaltyCreditsStr, AssetRoyaltyLumbreStr, AssetRoyaltyQuarrinStr, AssetRoyaltyVornhallStr,
        AssetRoyaltyOstrovaStr, AssetRoyaltyPartnerPortalStr, AssetRoyaltyConnectStr,
    };
    // This table and the one for Quarrin end with a separator, because the sales columns are
    // appended directly after them and start without one.
    static const ColumnMenu lumbre = {
        AssetThumb, AssetMasterID, AssetKRTID, AssetLumbreIDStr, AssetStockDirtyImg, separator,
        AssetBatchName, AssetTitle, AssetFileOrRasterOrigPath, AssetFileOrRasterOrigName, separator,
        AssetAddedAt, AssetUploadedAt, AssetShootDateStr, separator,
        AssetSmartTermCount, AssetHasReleaseImg, AssetReleaseCount, separator,
        AssetNominationImg, AssetCollectionCode, AssetLumbreCollectionImg, AssetQuarrinCollectionName,
        AssetPublishedImg, AssetArtistName, AssetBriefNotes, separator,
        AssetShootCountryCode, AssetEventID, AssetVisualColorStr, separator,
        AssetStatusStr, AssetTypeImg, AssetErrorCountImg, separator,
        AssetRecentViewsStr, AssetViewChangesStr, AssetLastViewDate, AssetRecentInteractionsStr,
        AssetInteractionChangesStr, AssetLastInteractionDate, AssetViewsIndicationImg, separator,
    };
    // Starts with a separator, because the sales columns before it end without one.
    static const ColumnMenu olderStatistics = {
        separator, AssetV2LastDownloadAt, AssetV2RoyaltyStr, AssetV2Views, AssetV2Downloads,
    };
    static const ColumnMenu quarrin = {
        AssetThumb, AssetMasterID, AssetKRTID, AssetStockDirtyImg, separator,
        AssetBatchName, AssetTitle, AssetFileOrRasterOrigPath, AssetFileOrRasterOrigName, separator,
        AssetAddedAt, AssetUploadedAt, AssetShootDateStr, separator,
        AssetSmartTermCount, AssetHasReleaseImg, AssetReleaseCount, separator,
        AssetCollectionCode, AssetQuarrinCollectionName, AssetPublishedImg, AssetArtistName, separator,
        AssetShootCountryCode, AssetEventID, AssetVisualColorStr, separator,
        AssetStatusStr, AssetTypeImg, AssetErrorCountImg, separator,
        AssetCity, AssetProvinceState, AssetCopyright, AssetCreditLine, AssetAlternateId,
        AssetEditorialUseOnlyImg, separator,
    };
    // clang-format on
    const bool isQuarrin = Dbs::Admin().DomainIsQUARRIN();
    // This has to be a copy. The inserts below would otherwise add the sales columns to the static
    // table again on each call.
    ColumnMenu columns = isQuarrin ? quarrin : lumbre;
    columns.insert(columns.end(), sales.begin(), sales.end());
    // Only accounts outside Quarrin get the older statistics.
    if (!isQuarrin)
        columns.insert(columns.end(), olderStatistics.begin(), olderStatistics.end());
    return columns;
}

// Builds a new menu on each call, so the label of ViewOnWebsite follows the current domain.
// ToggleEditMode has no entry here.
GridMenu AssetGrid::ContextMenu() {
    using enum AssetGridCommand;
    using enum GridHotkeyModifier;
    // A key may appear twice if the modifiers differ: "c" with Command copies the assets, and "c"
    // with CommandOption copies their keywords.
    return {
        GridCommand(Edit, Phrase::Edit, true, "\r"),
        std::nullopt,
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        GridCommand(Undelete, Phrase::Restore, true),
        std::nullopt,
        GridCommand(ReImport, Phrase::ReplaceFile, true),
        std::nullopt,
        GridCommand(QueueUpload, Phrase::QueueForUpload, false, "u", Command),
        std::nullopt,
        GridCommand(CopyKeywords, Phrase::CopyKeywords, false, "c", CommandOption),
        GridCommand(Copy, Phrase::Copy, true, "c", Command),
        GridCommand(Paste, Phrase::Paste, true, "v", Command),
        GridCommand(Move, Phrase::Move, true),
        GridCommand(Export, Phrase::Export, true),
        std::nullopt,
        GridCommand(GoToBatch, Phrase::GoToBatch),
        GridCommand(ViewOnKRTSite, Phrase::ViewOnPortal, true, "b", Command),
        GridCommand(ViewOnWebsite, Dbs::Admin().DomainIsQUARRIN() ? Phrase::ViewOnQuarrin : Phrase::ViewOnLumbre, true),
        GridCommand(ViewBrief, Phrase::ViewBrief, true),
        GridCommand(Download, Phrase::Download, true),
        GridCommand(GoogleSearch, Phrase::SearchWebByImage, true),
    };
}

} // namespace Velmora
