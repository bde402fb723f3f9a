#pragma once

#include "base/Task.h"
#include "previews/Html.h"

namespace Velmora {

class DateTime;

/// Builds the page that summarizes the catalogue: uploads by month, and assets by status, collection, artist and
/// country.
class UploadPreview {
public:
    /// Returns the body of the page. `size` is the position of the pane's size slider, from 0 to 100. It sets the
    /// height of the chart.
    static Task<Html> AppendHTML(int size);

    /// Returns a line that tells when the data of a page were fetched, and by which part of the sync.
    static Html DataSourceLine(const std::optional<DateTime>& date, Phrase source);

    /// Returns a table cell that shows how many percent of the total this part is.
    static Html PercentCell(qint64 part, qint64 total);
};

} // namespace Velmora
