#pragma once

#include "operations/Macro.h"

#include <memory>
#include <vector>

namespace Velmora {

class Macro_AddAssets;
class Macro_AddReleases;
class Macro_AddStatements;
class Macro_AfterLogin;
class Macro_AggregateAssetSales;
class Macro_AggregateBoardSales;
class Macro_AggregateTermSales;
class Macro_AutoLogin;
class Macro_DownloadAssetThumbs;
class Macro_DownloadBriefThumbs;
class Macro_DownloadReleaseThumbs;
class Macro_DownloadSoftUpdate;
class Macro_FormLogin;
class Macro_GenerateThumbs;
class Macro_ImportV2Data;
class Macro_ImportV2Dates;
class Macro_GetColorSuggestions;
class Macro_GetTextualSuggestions;
class Macro_GetVisualSuggestions;
class Macro_GetPortfolio;
class Macro_GetRecentActivity;
class Macro_LoadTermData;
class Macro_LookupKeywords;
class Macro_MatchKeywords;
class Macro_MoveAssets;
class Macro_PrefetchVisualSuggestions;
class Macro_RecalcStatements;
class Macro_ReImportAsset;
class Macro_Sync;
class Macro_UpdateBatches;
class Macro_UpdateRuntime;
class Macro_UploadAssets;

/// The background operations, one object of each: `Macros::AddAssets()`.
///
/// To add one, give it its function here and its line in Macros.cpp.
class Macros {
public:
    static Macro_AddAssets& AddAssets() { return The<Macro_AddAssets>(); }

    static Macro_AddReleases& AddReleases() { return The<Macro_AddReleases>(); }

    static Macro_AddStatements& AddStatements() { return The<Macro_AddStatements>(); }

    static Macro_AfterLogin& AfterLogin() { return The<Macro_AfterLogin>(); }

    static Macro_AggregateAssetSales& AggregateAssetSales() { return The<Macro_AggregateAssetSales>(); }

    static Macro_AggregateBoardSales& AggregateBoardSales() { return The<Macro_AggregateBoardSales>(); }

    static Macro_AggregateTermSales& AggregateTermSales() { return The<Macro_AggregateTermSales>(); }

    static Macro_AutoLogin& AutoLogin() { return The<Macro_AutoLogin>(); }

    static Macro_DownloadAssetThumbs& DownloadAssetThumbs() { return The<Macro_DownloadAssetThumbs>(); }

    static Macro_DownloadBriefThumbs& DownloadBriefThumbs() { return The<Macro_DownloadBriefThumbs>(); }

    static Macro_DownloadReleaseThumbs& DownloadReleaseThumbs() { return The<Macro_DownloadReleaseThumbs>(); }

    static Macro_DownloadSoftUpdate& DownloadSoftUpdate() { return The<Macro_DownloadSoftUpdate>(); }

    static Macro_FormLogin& FormLogin() { return The<Macro_FormLogin>(); }

    static Macro_GenerateThumbs& GenerateThumbs() { return The<Macro_GenerateThumbs>(); }

    static Macro_ImportV2Data& ImportV2Data() { return The<Macro_ImportV2Data>(); }

    static Macro_ImportV2Dates& ImportV2Dates() { return The<Macro_ImportV2Dates>(); }

    static Macro_GetColorSuggestions& GetColorSuggestions() { return The<Macro_GetColorSuggestions>(); }

    static Macro_GetTextualSuggestions& GetTextualSuggestions() { return The<Macro_GetTextualSuggestions>(); }

    static Macro_GetVisualSuggestions& GetVisualSuggestions() { return The<Macro_GetVisualSuggestions>(); }

    static Macro_GetPortfolio& GetPortfolio() { return The<Macro_GetPortfolio>(); }

    static Macro_GetRecentActivity& GetRecentActivity() { return The<Macro_GetRecentActivity>(); }

    static Macro_LoadTermData& LoadTermData() { return The<Macro_LoadTermData>(); }

    static Macro_LookupKeywords& LookupKeywords() { return The<Macro_LookupKeywords>(); }

    static Macro_MatchKeywords& MatchKeywords() { return The<Macro_MatchKeywords>(); }

    static Macro_MoveAssets& MoveAssets() { return The<Macro_MoveAssets>(); }

    static Macro_PrefetchVisualSuggestions& PrefetchVisualSuggestions() {
        return The<Macro_PrefetchVisualSuggestions>();
    }

    static Macro_RecalcStatements& RecalcStatements() { return The<Macro_RecalcStatements>(); }

    static Macro_ReImportAsset& ReImportAsset() { return The<Macro_ReImportAsset>(); }

    static Macro_Sync& Sync() { return The<Macro_Sync>(); }

    static Macro_UpdateBatches& UpdateBatches() { return The<Macro_UpdateBatches>(); }

    static Macro_UpdateRuntime& UpdateRuntime() { return The<Macro_UpdateRuntime>(); }

    static Macro_UploadAssets& UploadAssets() { return The<Macro_UploadAssets>(); }

    /// Whether pictures of assets or releases are still to come.
    static bool ThumbsAreDownloading();

    /// Makes them all. Settings and account need not be loaded yet.
    static void Init();

    /// Asks each operation to stop its current run. Does nothing before Init.
    static void CancelAll();

    /// Drops them all. For the program's very end and for tests.
    static void Close();

private:
    template <typename M>
    static M& The() {
        return *one_<M>;
    }

    template <typename M>
    static void Add();

    template <typename M>
    static inline M* one_ = nullptr;

    static std::vector<std::unique_ptr<Macro>>& All();
};

} // namespace Velmora
