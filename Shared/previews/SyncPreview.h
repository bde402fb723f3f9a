#pragma once

#include "base/Task.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

class DateTime;
enum class SetupStep;

/// Builds the pages beside the sync, which show what it has fetched. Main thread only. The search through the catalogue
/// runs on the pool.
class SyncPreview {
public:
    /// Returns the body of the page. If a part fails, the failure is reported and the page ends before that part.
    static Task<Html> AppendHTML(PreviewMode mode);

    /// Returns a page that explains why there is no data yet, with a button for the step `next`. `step` is the part of
    /// the sync that fetches the data, or NoText if every sync does.
    static Html BuildEmptyPage(QStringView icon, Phrase step, std::optional<SetupStep> next);

    static QString TimeInQueue(const DateTime& lastSync, const std::optional<DateTime>& uploaded);

private:
    static Task<Html> AppendWaitingForReview(DateTime lastSync);
    static Task<Html> AppendReviews();
    static Task<Html> AppendLatestViewsOrInteractions(bool views);
    static bool HasPortfolioData();
    static Task<Html> AppendPortfolioData();

    /// Returns a section with cards. If `count` has reached `limit`, a note says that only the first ones are shown.
    static Html CardSection(const Html& heading, const Html& cards, size_t count, size_t limit);
};

} // namespace Velmora
