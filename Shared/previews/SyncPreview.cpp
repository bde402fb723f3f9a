/*
 * Builds the pages of the sync section from a table that maps each mode to its title, the time of
 * its data and the part of the sync it needs. AppendHTML writes the title first, then stops with a
 * notice if the account can't use the page or the data is missing, and otherwise waits for the
 * function that builds the cards. BuildEmptyPage also serves other sections that depend on a sync.
 */
#include "previews/SyncPreview.h"

#include "operations/Macros.h"
#include "previews/Preview.h"
#include "previews/SetupStep.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "sync/Macro_Sync.h"

namespace Velmora {

namespace {

using TimeField = std::optional<DateTime> AdminFields::*;

// A mode without an entry here gets an empty notice from AppendHTML. A new entry also needs a
// branch where AppendHTML chooses the content, because the last branch there takes every mode that
// isn't named.
constexpr struct Page {
    PreviewMode mode;
    Phrase title;
    /// The time when a sync last fetched the page's data.
    TimeField source;
    /// The name of the part of the sync that fetches the page's data, or NoText if every sync fetches it. Accounts at
    /// Quarrin can only use pages with NoText.
    Phrase syncPart = Phrase::NoText;
} Pages[] = {
    {PreviewMode::SyncReviewQueue, Phrase::ReviewQueue, &AdminFields::LastSyncOn},
    {PreviewMode::SyncReviews, Phrase::ReviewsPage, &AdminFields::LastSyncOn},
    {PreviewMode::SyncLatestViews, Phrase::LatestViewsHeading, &AdminFields::ActivityFetchedOn,
     Phrase::SalesAndActivity},
    {PreviewMode::SyncLatestInteractions, Phrase::LatestInteractions, &AdminFields::ActivityFetchedOn,
     Phrase::SalesAndActivity},
    {PreviewMode::SyncPortfolio, Phrase::Portfolio, &AdminFields::PortfolioImportedOn, Phrase::PortfolioImportSummary},
};

// The rows of the table of sync times, in this order. Rows with isAlwaysShown appear even without
// a time, and the others only once the operation has a time.
constexpr struct {
    Phrase label;
    TimeField time;
    bool isAlwaysShown;
} Operations[] = {
    {Phrase::LastSync, &AdminFields::LastSyncOn, true},
    {Phrase::PortfolioImportSummary, &AdminFields::PortfolioImportedOn, true},
    {Phrase::SalesAndActivity, &AdminFields::StatementsImportedOn, true},
    {Phrase::RecentActivity, &AdminFields::ActivityFetchedOn, false},
    {Phrase::Boards, &AdminFields::BoardsSyncedOn, true},
    {Phrase::ImportFromOlderVersion, &AdminFields::V2DataImportedOn, false},
};

Html BuildLastSyncTable() {
    Html detailRows;
    for (const auto& [label, timeField, isAlwaysShown] : Operations)
        if (const auto& time = Dbs::Admin().Data().*timeField; time || isAlwaysShown)
            detailRows << Preview::DetailRow(label, Preview::ConstructDate(time));
    return Preview::Section(Phrase::LastSync, Preview::DetailList(detailRows));
}

} // namespace

Task<Html> SyncPreview::AppendHTML(PreviewMode mode) {
    const auto notice = [](const Html& text) { return Preview::Placeholder(u"Sync", {}, text); };
    const auto pageInfo = std::ranges::find(Pages, mode, &Page::mode);
    if (pageInfo == std::end(Pages))
        co_return notice({});
    Html page;
    try {
        // This is a copy, so the reset below changes only this page and not the stored time. A
        // portfolio import without results is then treated like one that never ran: the title has
        // no date, and the page tells what is missing.
        auto source = Dbs::Admin().Data().*pageInfo->source;
        if (mode == PreviewMode::SyncPortfolio && !HasPortfolioImportResults())
            source.reset();
        // The title is added before anything that can end the page early, so notices and failed
        // pages have it, too.
        page << Preview::Title(Html::Format("{} <small>{}</small>", pageInfo->title,
                                            source ? Preview::ConstructDateOnly(source) : QString()));
        const bool needsSyncPart = pageInfo->syncPart != Phrase::NoText;
        if (needsSyncPart && Dbs::Admin().DomainIsQUARRIN())
            co_return page << notice(Phrase::PageNotForQuarrin);
        if (!source)
            // If the user has to sign in first, the page gets a button for it. It needs no button that starts a sync,
            // because there is one beside the page.
            co_return page << BuildEmptyPage(u"Sync", pageInfo->syncPart,
                                             GetNextSetupStep() == SetupStep::SignIn ? GetNextSetupStep()
                                                                                     : std::nullopt);
        if (!needsSyncPart)
            page << BuildLastSyncTable();
        // Only the chosen function is called. The queue can read the time without a check, because
        // pages without one have already returned above.
        page << co_await (mode == PreviewMode::SyncReviewQueue ? ListAssetsAwaitingAgencyReview(*source)
                          : mode == PreviewMode::SyncReviews   ? BuildLatestReviews()
                          : mode == PreviewMode::SyncPortfolio
                              ? BuildPortfolioImportResults()
                              : BuildLatestCustomerViewsOrInteractions(mode == PreviewMode::SyncLatestViews));
    } catch (const std::exception&) {
        // The exception ends here. The page returned below keeps what was added before the
        // failure, such as the title and the table of sync times.
        VL::ReportAppEvent(AppEvent::SyncPreviewFailed, std::current_exception(),
                           QStringLiteral("Sync, mode %1").arg(int(mode)));
    }
    co_return page;
}

Html SyncPreview::BuildEmptyPage(QStringView icon, Phrase syncPart, std::optional<SetupStep> nextStep) {
    // A running sync takes priority over the other texts. The page then has no button, even if the
    // caller passes a next step.
    if (Macros::Sync().Running())
        return Preview::Placeholder(icon, {}, Env::rsc(Phrase::Syncing) + Literals::Ellipsis.toString());
    return Preview::Placeholder(icon, {},
                                syncPart == Phrase::NoText ? Env::rsc(Phrase::PageNeedsSync)
                                                           : Env::rsc(Phrase::PageNeedsDataFrom, Env::rsc(syncPart)),
                                nextStep);
}

Html SyncPreview::CardSection(const Html& heading, const Html& cards, size_t count, size_t limit) {
    Html content = Html::Format(R"(<div class="cards">{}</div>)", cards);
    // A caller may stop counting at the limit, as BuildLatestReviews does. Its count never exceeds
    // the limit, so a comparison with > would never show the note there.
    if (count >= limit)
        Preview::AppendOnlyFirstXShown(content, int(limit));
    return Preview::Section(heading, content);
}

} // namespace Velmora
