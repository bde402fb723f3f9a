#include "operations/Macros.h"

#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macro_AggregateTermSales.h"
#include "operations/Macro_AutoLogin.h"
#include "operations/Macro_DownloadSoftUpdate.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macro_GenerateThumbs.h"
#include "operations/Macro_GetColorSuggestions.h"
#include "operations/Macro_GetTextualSuggestions.h"
#include "operations/Macro_GetVisualSuggestions.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_MatchKeywords.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_PrefetchVisualSuggestions.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macro_RecalcStatements.h"
#include "operations/Macro_UpdateRuntime.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/Macro_DownloadBriefThumbs.h"
#include "sync/Macro_DownloadReleaseThumbs.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/Macro_ImportV2Data.h"
#include "sync/Macro_ImportV2Dates.h"
#include "sync/Macro_Sync.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

namespace Velmora {

std::vector<std::unique_ptr<Macro>>& Macros::All() {
    // Don't let the end of the process destroy this list: by then, parts of Qt no longer exist.
    static auto* all = new std::vector<std::unique_ptr<Macro>>;
    return *all;
}

template <typename M>
void Macros::Add() {
    auto macro = std::make_unique<M>();
    instance_<M> = macro.get();
    All().push_back(std::move(macro));
}

void Macros::Init() {
    Close();
    Add<Macro_AddAssets>();
    Add<Macro_AddReleases>();
    Add<Macro_AddStatements>();
    Add<Macro_AfterLogin>();
    Add<Macro_AggregateAssetSales>();
    Add<Macro_AggregateBoardSales>();
    Add<Macro_AggregateTermSales>();
    Add<Macro_AutoLogin>();
    Add<Macro_DownloadAssetThumbs>();
    Add<Macro_DownloadBriefThumbs>();
    Add<Macro_DownloadReleaseThumbs>();
    Add<Macro_DownloadSoftUpdate>();
    Add<Macro_FormLogin>();
    Add<Macro_GenerateThumbs>();
    Add<Macro_ImportV2Data>();
    Add<Macro_ImportV2Dates>();
    Add<Macro_GetColorSuggestions>();
    Add<Macro_GetTextualSuggestions>();
    Add<Macro_GetVisualSuggestions>();
    Add<Macro_GetPortfolio>();
    Add<Macro_GetRecentActivity>();
    Add<Macro_LoadTermData>();
    Add<Macro_LookupKeywords>();
    Add<Macro_MatchKeywords>();
    Add<Macro_MoveAssets>();
    Add<Macro_PrefetchVisualSuggestions>();
    Add<Macro_RecalcStatements>();
    Add<Macro_ReImportAsset>();
    Add<Macro_Sync>();
    Add<Macro_UpdateBatches>();
    Add<Macro_UpdateRuntime>();
    Add<Macro_UploadAssets>();
}

bool Macros::ThumbsAreDownloading() {
    return DownloadAssetThumbs().Running() || DownloadReleaseThumbs().Running() || GenerateThumbs().Running();
}

void Macros::CancelAll() {
    for (const auto& macro : All())
        macro->Cancel();
}

void Macros::Close() {
    // A run that was cancelled still uses its operation until its last co_await returns. So wait for all runs before
    // destroying the operations.
    const auto isAnyRunning = [] { return std::ranges::any_of(All(), &Macro::HasActiveRun); };
    for (const QDeadlineTimer deadline(30'000); isAnyRunning() && !deadline.hasExpired();) {
        CancelAll();
        QCoreApplication::processEvents();
        QThread::msleep(1);
    }
    while (!All().empty())
        All().pop_back();
}

} // namespace Velmora
