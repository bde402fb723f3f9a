/*
 * Finds the editable assets that still have keywords to match and passes them together to
 * Macro_LookupKeywords, which adds the terms. A pool task preselects IDs, and each asset is then
 * fetched and checked again before the lookup. Sign-in, new answers from a lookup and the retry
 * timer all start the same kind of run.
 */
#include "operations/Macro_MatchKeywords.h"

#include "base/Clock.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

constexpr qint64 RetryMs = 600'000;

Task<std::vector<QUuid>> FindAssetsToMatchAsync() {
    return OnPool([assets = Dbs::Assets().Values()] {
        std::vector<QUuid> ids;
        assets.ForEach([&](const auto& asset) {
            if (!asset->Keywords->AutoMatch.isEmpty() && Asset(asset).AllowEdit())
                ids.push_back(asset->ID);
        });
        return ids;
    });
}

Task<> MatchOnceAsync(std::stop_token stop) {
    std::vector<std::shared_ptr<Asset>> waiting;
    TimeSlice timeSlice;
    for (const QUuid& id : co_await FindAssetsToMatchAsync()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        // The asset may have been removed since its ID was collected, so the result can be null.
        if (const auto asset = Dbs::Assets()[id]; asset && AssetMetadataWriter::HasKeywordsToLookUp(*asset))
            waiting.push_back(asset);
    }
    co_await Macro_LookupKeywords::MatchPendingKeywordsAsync(std::move(waiting), std::move(stop));
}

} // namespace

Macro_MatchKeywords::Macro_MatchKeywords()
    : retryTimer_([this] { Request(); }), onSignedIn_(Macros::AfterLogin().SignedIn.connect([this] { Request(); })) {}

void Macro_MatchKeywords::Request() {
    // MatchPendingKeywordsAsync also calls Request when it gets new answers. During a run started
    // here, that call does nothing, so a run doesn't trigger another one.
    if (!Running())
        Forget(MatchAllAsync());
}

Task<> Macro_MatchKeywords::MatchAllAsync() {
    const Run run(*this);
    // Retry only after an outage. Other failures have been reported, and each asset's keywords are looked up again
    // before its submission.
    if (IsOutage(co_await CatchFailure(MatchOnceAsync(run.Token()))))
        retryTimer_.Start(RetryMs);
}

} // namespace Velmora
