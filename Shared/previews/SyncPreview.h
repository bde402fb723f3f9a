#pragma once

#include "base/Task.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

class DateTime;
enum class SetupStep;

/// Builds the pages of the sync section, which show what the last sync has fetched. Main thread only.
class SyncPreview {
public:
    /// Returns the body of the page. If a part fails, the backend gets a report, and the page ends before that part.
    static Task<Html> AppendHTML(PreviewMode mode);

    /// Returns a page that tells the user why it has no data yet. `syncPart` is the name of the part of the sync that
    /// fetches this data, or NoText if every sync fetches it. `nextStep` is what the user has to do first, such as
    /// signing in. The page gets a button for it.
    static Html BuildEmptyPage(QStringView icon, Phrase syncPart, std::optional<SetupStep> nextStep);

    static QString TimeInQueue(const DateTime& lastSync, const std::optional<DateTime>& uploaded);

private:
    static Task<Html> ListAssetsAwaitingAgencyReview(DateTime lastSync);
    static Task<Html> BuildLatestReviews();
    static Task<Html> BuildLatestCustomerViewsOrInteractions(bool views);
    static bool HasPortfolioImportResults();
    static Task<Html> BuildPortfolioImportResults();

    /// Returns a section with cards. If `count` has reached `limit`, a note says that only the first ones are shown.
    static Html CardSection(const Html& heading, const Html& cards, size_t count, size_t limit);
};

} // namespace Velmora
