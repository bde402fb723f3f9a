#pragma once

#include <QHash>
#include <QSet>
#include <QString>

namespace Velmora {

/// Remembers which releases this run of the upload has linked to which contribution. Has the keys of the releases (see
/// ReleaseUpload::GetReleaseKeys) by the ID of the contribution. The program has to remember this, because the portal's
/// API doesn't return the links.
using ReleaseLinks = QHash<QString, QSet<QString>>;

} // namespace Velmora
