/*
 * Chooses the page of statistics for the mode and first checks whether it has data to show. The
 * checks run from the general to the specific, and each one ends the function with its own text.
 * Only pages with data get the style sheet for charts.
 */
#include "previews/StatsPreview.h"

#include "agency/Activities.h"
#include "previews/ActivityPreview.h"
#include "previews/Preview.h"
#include "previews/SetupStep.h"
#include "previews/SyncPreview.h"
#include "previews/UploadPreview.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

Task<Html> StatsPreview::AppendHTML(PreviewMode mode) {
    const auto notice = [](const Html& text) { return Preview::Placeholder(u"Statistics", {}, text); };
    const auto lastSync = Dbs::Admin().Data().LastSyncOn;
    const int size = Dbs::Options().View(ViewSectionID::Stats).GetPreviewSize(PreviewSizeID::InfoSingle);
    Html page = Html::Format(R"(<link rel="stylesheet" href="/charts/chart.css">)");
    // This comes before the check for Quarrin, so those accounts can use the page of uploads, too.
    if (mode == PreviewMode::StatsUploads)
        co_return lastSync ? page << co_await UploadPreview::AppendHTML(size)
                           : SyncPreview::BuildEmptyPage(u"Statistics", Phrase::NoText, GetNextSetupStep());
    if (mode != PreviewMode::StatsActivity)
        co_return notice({});
    if (Dbs::Admin().DomainIsQUARRIN())
        co_return notice(Phrase::PageNotForQuarrin);
    // After a sync without any activities, GetNextSetupStep returns nothing for a signed-in user,
    // so the page has a text but no button.
    if (!lastSync || Dbs::Activities().Count() == 0)
        co_return SyncPreview::BuildEmptyPage(u"Statistics", Phrase::SalesAndActivity, GetNextSetupStep());
    co_return page << co_await ActivityPreview::AppendHTML(size, *lastSync);
}

} // namespace Velmora
