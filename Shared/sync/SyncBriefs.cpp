/*
 * Mirrors the agency's list of briefs in Dbs. SyncBriefsAsync fetches the whole list, stores the
 * briefs that suit the account, collects in keptIDs the IDs that may stay, and finally deletes
 * each stored brief whose ID isn't among them. The order matters: FetchAsync throws on a doubtful
 * answer before any brief is changed, and deletion starts only when keptIDs is complete. Both
 * loops yield when the time slice is over, so records can change in the meantime.
 */
#include "sync/SyncBriefs.h"

#include "agency/Briefs.h"
#include "backend/APIExceptions.h"
#include "base/TimeSlice.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "services/BriefFeeds.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "sync/Macro_DownloadBriefThumbs.h"

namespace Velmora {

namespace {

struct UpdateStats {
    int Added = 0;
    int Updated = 0;
    int Deleted = 0;
};

// A brief with neither restriction is open to everyone, and a restricted one to each account of
// the Quarrin domain. In the Lumbre domain, an account that is exclusive for one of the types
// needs ExclusiveLumbre, and any other needs NonExclusiveLumbre. So a brief with only
// ExclusivesOnly and ExclusiveLumbre set is closed to a non-exclusive Lumbre account.
bool IsOpenToAccount(const FIR_Brief& brief) {
    const Admin& admin = Dbs::Admin();
    const bool isRestricted = brief.ExclusivesOnly() || brief.NonExclusiveLumbre();
    if (!isRestricted || admin.DomainIsQUARRIN())
        return true;
    return admin.DomainIsLUMBRE()
           && (brief.UserIsLumbreExclusiveForOneOfTheTypes() ? brief.ExclusiveLumbre() : brief.NonExclusiveLumbre());
}

// The first condition drops only briefs that are shown on mobile but not on desktop. A brief with
// neither flag passes it.
bool IsForAccount(const FIR_Brief& brief) {
    const Admin& admin = Dbs::Admin();
    return (brief.ShowOnDesktop() || !brief.ShowOnMobile()) && (!brief.LumbreOnly() || admin.DomainIsLUMBRE())
           && (!brief.QuarrinOnly() || admin.DomainIsQUARRIN()) && brief.UserCanUploadOneOfTheTypes()
           && IsOpenToAccount(brief) && !brief.IsFernick();
}

void Store(const SyncRun& run, const FIR_Brief& message, UpdateStats& stats) {
    const auto stored = Dbs::Briefs().GetForKRTID(message.id);
    const auto brief = stored ? std::make_shared<Brief>(*stored) : std::make_shared<Brief>();
    brief->Change([&](BriefFields& f) { ReadFromKRT(f, message); });
    const bool isForced =
        Dbs::Options().Is(Switch::ForceCreativeBriefUpdate) || Dbs::Options().Is(Switch::ForceCustomBriefUpdate);
    if (isForced || BriefChanges(stored.get()).SetNewAndHasChanged(*brief)) {
        const QString title = brief->Data().Title;
        run.ShowAction(Env::rsc(Phrase::UpdatingBrief, title));
        ++(stored ? stats.Updated : stats.Added);
        if (stored)
            brief->Change([](BriefFields& f) { f.UpdatedAt = DateTime::Now(); });
        Dbs::Briefs().AddOrUpdate(brief);
        LogSyncResult(Env::rsc(stored ? Phrase::UpdatingBrief : Phrase::AddingBrief, title), Env::rsc(Phrase::OK));
    } else {
        // The address of the picture is not saved with the brief, so set it again for the download.
        stored->Change([&](BriefFields& f) { f.ThumbUrl = message.backgroundImageUrl; });
    }
    // Also checked for unchanged briefs, so a picture that is still missing is requested again by
    // the next sync.
    if (!brief->ThumbsExist())
        Macros::DownloadBriefThumbs().Request(brief->ID());
}

Task<std::vector<FIR_Brief>> FetchAsync(std::stop_token stop) {
    const DO_Briefs answer = co_await (Dbs::Options().Is(Switch::UseFIRForBriefs) ? DOCmd::GetBriefsAsync(stop)
                                                                                  : KRTCmd::GetBriefsAsync(stop));
    std::vector<FIR_Brief> briefs = answer.asList();
    std::erase_if(briefs, [](const FIR_Brief& brief) { return brief.id.isEmpty(); });
    // The sync deletes each brief that the answer lacks, and with it the mark that the user gave it. So reject an
    // answer that isn't a list of briefs. In every real list that isn't empty, at least one brief has content types.
    const bool hasBriefs = std::ranges::any_of(briefs, [](const auto& brief) { return !brief.contentTypes.isEmpty(); });
    // An empty list is valid, and then all stored briefs are deleted. Briefs without an ID are
    // already gone here: if all of 40 received ones lack an ID, hasBriefs is false and the answer
    // is refused.
    if (!answer.briefsById || (!answer.briefsById->empty() && !hasBriefs))
        throw APIParseException(nullptr);
    co_return briefs;
}

} // namespace

Task<bool> SyncBriefsAsync(SyncRun run) {
    run.ShowAction(Env::rsc(Phrase::GettingBriefs));
    LogSyncResult(Env::rsc(Phrase::GettingBriefs), Env::rsc(Phrase::Started));
    // This entry reaches the history only after a failure. A successful run ends with the summary
    // instead, for example with 3 added, 2 updated and 1 deleted.
    StepEntry entry(Phrase::GettingBriefs);
    try {
        UpdateStats stats;
        QSet<QString> keptIDs;
        const std::vector<FIR_Brief> messages = co_await FetchAsync(run.Token);
        TimeSlice timeSlice;
        for (const FIR_Brief& message : messages) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            const bool isForAccount = IsForAccount(message);
            if (isForAccount)
                Store(run, message, stats);
            // While the account's roles are unknown, IsForAccount is false for every brief. So keep all of them.
            if (isForAccount || !Dbs::Admin().UserDataIsValid())
                keptIDs.insert(message.id);
        }
        for (const auto& brief : Dbs::Briefs().AsList()) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            const BriefFields& f = brief->Data();
            // The brief may have been deleted during a yield, so don't delete, log and count it a
            // second time.
            if (!brief->IsStored() || keptIDs.contains(f.KRTID))
                continue;
            LogSyncResult(Env::rsc(Phrase::RemovingBrief, QString(f.MEID).append(Literals::LabelSeparator) + f.Title),
                          Env::rsc(Phrase::OK));
            brief->Delete();
            ++stats.Deleted;
        }
        // Reached only if nothing has thrown, so after a failure the old date stays.
        Dbs::Admin().Change([](AdminFields& f) { f.BriefsSyncedOn = DateTime::Now(); });
        LogSyncResult(Env::rsc(Phrase::BriefsSummary, stats.Added, stats.Updated, stats.Deleted), Env::rsc(Phrase::OK));
        co_return true;
    } catch (...) {
        co_return entry.LogFailure(AppEvent::SyncBriefsFailed);
    }
}

} // namespace Velmora
