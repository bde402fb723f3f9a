#pragma once

#include "base/Task.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

class DateTime;
enum class SetupStep;

/// The pages beside the sync, which tell what it brought. Main thread; the catalogue is searched on the pool.
class SyncPreview {
public:
    /// The body of the page. A failure is reported, and the page ends there.
    static Task<Html> AppendHTML(PreviewMode mode);

    /// Tells why a page has nothing to show yet, and offers what the user does next. `step` is that of the sync which
    /// brings its data, unless every sync does.
    static Html BuildEmptyPage(QStringView icon, Phrase step, std::optional<SetupStep> next);

    static QString TimeInQueue(const DateTime& lastSync, const std::optional<DateTime>& uploaded);

private:
    static Task<Html> AppendWaitingForReview(DateTime lastSync);
    static Task<Html> AppendReviews();
    static Task<Html> AppendLatestViewsOrInteractions(bool views);
    static bool HasPortfolioData();
    static Task<Html> AppendPortfolioData();

    /// Cards under their heading, with a note when they are as many as the limit.
    static Html CardSection(const Html& heading, const Html& cards, size_t count, size_t limit);
};

} // namespace Velmora
