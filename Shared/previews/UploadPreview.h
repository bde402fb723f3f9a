#pragma once

#include "base/Task.h"
#include "previews/Html.h"

namespace Velmora {

class DateTime;

/// The page that sums up the catalogue: uploads by month, and assets by status, collection, artist and country.
class UploadPreview {
public:
    /// `size` is where the slider stands.
    static Task<Html> AppendHTML(int size);

    /// Tells when the figures of a page came, and from which step of the sync.
    static Html DataSourceLine(const std::optional<DateTime>& date, Phrase source);

    /// A part of a whole in percent, as a cell.
    static Html PercentCell(qint64 part, qint64 total);
};

} // namespace Velmora
