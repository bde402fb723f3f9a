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

/// Creates and holds the background operations, one object of each class. `Macros::AddAssets()` returns the one that
/// adds assets.
///
/// To add an operation, declare its function here and create its object in Macros::Init.
class Macros {
public:
    static Macro_AddAssets& AddAssets() { return Get<Macro_AddAssets>(); }

    static Macro_AddReleases& AddReleases() { return Get<Macro_AddReleases>(); }

    static Macro_AddStatements& AddStatements() { return Get<Macro_AddStatements>(); }

    static Macro_AfterLogin& AfterLogin() { return Get<Macro_AfterLogin>(); }

    static Macro_AggregateAssetSales& AggregateAssetSales() { return Get<Macro_AggregateAssetSales>(); }

    static Macro_AggregateBoardSales& AggregateBoardSales() { return Get<Macro_AggregateBoardSales>(); }

    static Macro_AggregateTermSales& AggregateTermSales() { return Get<Macro_AggregateTermSales>(); }

    static Macro_AutoLogin& AutoLogin() { return Get<Macro_AutoLogin>(); }

    static Macro_DownloadAssetThumbs& DownloadAssetThumbs() { return Get<Macro_DownloadAssetThumbs>(); }

    static Macro_DownloadBriefThumbs& DownloadBriefThumbs() { return Get<Macro_DownloadBriefThumbs>(); }

    static Macro_DownloadReleaseThumbs& DownloadReleaseThumbs() { return Get<Macro_DownloadReleaseThumbs>(); }

    static Macro_DownloadSoftUpdate& DownloadSoftUpdate() { return Get<Macro_DownloadSoftUpdate>(); }

    static Macro_FormLogin& FormLogin() { return Get<Macro_FormLogin>(); }

    static Macro_GenerateThumbs& GenerateThumbs() { return Get<Macro_GenerateThumbs>(); }

    static Macro_ImportV2Data& ImportV2Data() { return Get<Macro_ImportV2Data>(); }

    static Macro_ImportV2Dates& ImportV2Dates() { return Get<Macro_ImportV2Dates>(); }

    static Macro_GetColorSuggestions& GetColorSuggestions() { return Get<Macro_GetColorSuggestions>(); }

    static Macro_GetTextualSuggestions& GetTextualSuggestions() { return Get<Macro_GetTextualSuggestions>(); }

    static Macro_GetVisualSuggestions& GetVisualSuggestions() { return Get<Macro_GetVisualSuggestions>(); }

    static Macro_GetPortfolio& GetPortfolio() { return Get<Macro_GetPortfolio>(); }

    static Macro_GetRecentActivity& GetRecentActivity() { return Get<Macro_GetRecentActivity>(); }

    static Macro_LoadTermData& LoadTermData() { return Get<Macro_LoadTermData>(); }

    static Macro_LookupKeywords& LookupKeywords() { return Get<Macro_LookupKeywords>(); }

    static Macro_MatchKeywords& MatchKeywords() { return Get<Macro_MatchKeywords>(); }

    static Macro_MoveAssets& MoveAssets() { return Get<Macro_MoveAssets>(); }

    static Macro_PrefetchVisualSuggestions& PrefetchVisualSuggestions() {
        return Get<Macro_PrefetchVisualSuggestions>();
    }

    static Macro_RecalcStatements& RecalcStatements() { return Get<Macro_RecalcStatements>(); }

    static Macro_ReImportAsset& ReImportAsset() { return Get<Macro_ReImportAsset>(); }

    static Macro_Sync& Sync() { return Get<Macro_Sync>(); }

    static Macro_UpdateBatches& UpdateBatches() { return Get<Macro_UpdateBatches>(); }

    static Macro_UpdateRuntime& UpdateRuntime() { return Get<Macro_UpdateRuntime>(); }

    static Macro_UploadAssets& UploadAssets() { return Get<Macro_UploadAssets>(); }

    /// True while the program downloads previews of assets or releases, or makes them from videos.
    static bool ThumbsAreDownloading();

    /// Creates all operations. The settings and the account needn't be loaded yet.
    static void Init();

    /// Asks each operation to stop its current run. Does nothing before Init.
    static void CancelAll();

    /// Cancels all operations, waits up to 30 seconds for their runs to end, and destroys them. Only Init, tests and
    /// benchmarks call this.
    static void Close();

private:
    template <typename M>
    static M& Get() {
        return *instance_<M>;
    }

    template <typename M>
    static void Add();

    template <typename M>
    static inline M* instance_ = nullptr;

    static std::vector<std::unique_ptr<Macro>>& All();
};

} // namespace Velmora
