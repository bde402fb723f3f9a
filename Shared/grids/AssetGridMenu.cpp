#include "grids/AssetGrid.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"

namespace Velmora {

ColumnChoice AssetGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    static const ColumnChoice sales = {
        AssetDownloads, AssetDownloadsPerMonthStr, AssetRoyaltyStr, AssetRoyaltyPerMonthStr,
        AssetLastDownloadedAt, AssetRPDStr, separator,
        AssetDownloadsUS, AssetDownloadsNonUS, AssetDownloadsPremium, AssetDownloadsSubscription,
        AssetDownloadsCredits, AssetDownloadsLumbre, AssetDownloadsQuarrin, AssetDownloadsVornhall,
        AssetDownloadsOstrova, AssetDownloadsPartnerPortal, AssetConnectTransactions, separator,
        AssetRoyaltyUSStr, AssetRoyaltyNonUSStr, AssetRoyaltyPremiumStr, AssetRoyaltySubscriptionStr,
        AssetRoyaltyCreditsStr, AssetRoyaltyLumbreStr, AssetRoyaltyQuarrinStr, AssetRoyaltyVornhallStr,
        AssetRoyaltyOstrovaStr, AssetRoyaltyPartnerPortalStr, AssetRoyaltyConnectStr,
    };
    static const ColumnChoice lumbre = {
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
    static const ColumnChoice earlierFigures = {
        separator, AssetV2LastDownloadAt, AssetV2RoyaltyStr, AssetV2Views, AssetV2Downloads,
    };
    static const ColumnChoice quarrin = {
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
    ColumnChoice columns = isQuarrin ? quarrin : lumbre;
    columns.insert(columns.end(), sales.begin(), sales.end());
    if (!isQuarrin)
        columns.insert(columns.end(), earlierFigures.begin(), earlierFigures.end());
    return columns;
}

GridMenu AssetGrid::ContextMenu() {
    using enum AssetGridCommand;
    using enum GridHotkeyModifier;
    return {
        GridCommand(Edit, 121, true, "\r"),
        std::nullopt,
        GridCommand(Delete, 122, true, "\b"),
        GridCommand(Undelete, 774, true),
        std::nullopt,
        GridCommand(ReImport, 123, true),
        std::nullopt,
        GridCommand(QueueUpload, 124, false, "u", Command),
        std::nullopt,
        GridCommand(CopyKeywords, 1186, false, "c", CommandOption),
        GridCommand(Copy, 125, true, "c", Command),
        GridCommand(Paste, 126, true, "v", Command),
        GridCommand(Move, 465, true),
        GridCommand(Export, 1180, true),
        std::nullopt,
        GridCommand(GoToBatch, 990),
        GridCommand(ViewOnKRTSite, 466, true, "b", Command),
        GridCommand(ViewOnWebsite, Dbs::Admin().DomainIsQUARRIN() ? 1129 : 692, true),
        GridCommand(ViewBrief, 1241, true),
        GridCommand(Download, 467, true),
        GridCommand(GoogleSearch, 685, true),
    };
}

} // namespace Velmora
