#pragma once

#include <QHash>
#include <QSet>
#include <QString>

namespace Velmora {

/// The releases that this run of the upload has linked to each contribution (the portal's record of an asset). Maps the
/// contribution's ID to the keys of its releases (see ReleaseUpload::GetKeysToFindReleasesOnPortal). The portal's API
/// doesn't return these links, so the program has to remember them.
using ReleaseLinks = QHash<QString, QSet<QString>>;

} // namespace Velmora
