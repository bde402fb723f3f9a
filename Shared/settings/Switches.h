#pragma once

namespace Velmora {

/// Hidden settings. No dialog shows them, and no code changes them, so they have their defaults unless a settings file
/// contains others. The numbers 0 to 63 are bits of OptionsFields::Switches, and the others are bits of Switches2.
enum class Switch {
    EnforceIllustrationRegion = 0,
    SkipPortfolioImport = 1,
    SkipStatementDownload = 2,
    SkipUserDataRefresh = 3,
    EnableHttpErrorReporting = 4,
    EnforcePortfolioArtistCheck = 5,
    SkipRecentActivityFetch = 6,
    SkipAWSReleaseProxy = 7,
    AutoFetchOnTick = 8,
    AllowAWSAssetProxy = 9,
    LoadStatScriptsInline = 10,
    SkipImportV2Dates = 11,
    Skip4000PlusLogEvents = 12,
    SkipStatementOn20thCheck = 13,
    ForceStatementDownload = 14,
    SkipBatchCleanBeforeUpload = 15,
    ClearLocalAssetTermsAtSync = 16,
    SkipGetProfileYTDCounts = 17,
    SendHTTPExpect100Header = 18,
    UseTCPNagleAlgorithm = 19,
    SkipManageSoftUpdates = 20,
    SkipBoardImport = 22,
    UseKeywordAPIFallback = 25,
    ForbidCandidateTerms = 26,
    OnlyCountCVTerms = 27,
    HideYTDDownloadCharts = 28,
    OnlySendCVTerms = 29,
    SkipBrowserDPIAwareSetting = 31,
    LogThumbDownloadErrors = 32,
    LogSubmitKeywordCheck = 33,
    SkipKeywordSuggestValidation = 34,
    SkipStartupMacro = 35,
    UseBlobBackupDomain = 36,
    DisableBatchKRTUpdates = 37,
    EnableBoardsFromNonDomain = 38,
    ForceSequentialFileUpload = 39,
    ForceSequentialChunkUpload = 40,
    RefetchThumbsWithoutWatermark = 41,
    SkipAssetDedup = 42,
    LogUnknownFieldRestrictions = 43,
    SkipVisualSuggestionPrefetch = 44,
    SkipSendMissingTermData = 45,
    SkipShowMoreForKeywords = 46,
    SkipReportMissingInSearchIndex = 47,
    SkipLogReleasesAtSync = 48,
    SkipBriefSync = 49,
    ForceCustomBriefUpdate = 50,
    ForceCreativeBriefUpdate = 51,
    SkipAutoEventIDAssign = 52,
    SkipAutoEventIDUpdate = 53,
    SkipAutoKeywordAddFromBrief = 54,
    SkipAutoEditorialCountryState = 55,
    SkipAutoNomination = 56,
    SkipLoginDelay = 57,
    UseApiInsteadOfWwwUriForLogin = 58,
    SkipGetRewards = 60,
    UseKrtAuthFlowV2 = 61,
    DetailedFetchPortfolioLogging = 62,
    UseFIRForBriefs = 64,
};

/// Groups of up to 31 flags. Most groups are filters of a list, which say which types and states of records the list
/// shows. The code of the list defines the meaning of each flag.
enum class FlagBank {
    Misc,
    Paste,
    Import,
    BatchListStatus,
    BatchListType,
    AssetListStatus,
    AssetListType,
    ReleaseListType,
    ReviewListType,
    StatementListType,
    SaleListType,
    SaleListFileType,
    HistoryListType,
    TermListType,
    BoardListType,
    BriefListStatus,
    BriefListType,
    BriefListMediaType,
    SaleListAssetType,
    Count,
};

/// Settings that are either on or off. They are stored in the group FlagBank::Misc.
enum class MiscFlag {
    SubmitAfterUpload = 0x1,
    DarkTheme = 0x2,
    HideAssetsWindowReleases = 0x4,
    /// This flag is on if its bit is 0, so that it is on by default.
    MakeNewBatchActive = 0x8,
    ShowAccountSelectAtStartup = 0x10,
};

} // namespace Velmora
