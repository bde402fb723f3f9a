#pragma once

#include <QHash>
#include <QSet>
#include <QString>

namespace Velmora {

/// The releases that this run of the upload has linked to each contribution (the portal's record of an asset). Maps the
/// contribution's ID to the keys of its releases (see ReleaseUpload::GetKeysToFindReleasesOnPortal). The portal's API
/// doesn't return these links, so the program has to remember them.
///
/// They become outdated when somebody removes a release from the contribution on the portal's web site. The program
/// doesn't notice this. So it forgets all links when a run starts, and those of one contribution before it submits this
/// contribution again. It then links all releases anew. Edits in this program don't make links outdated: a release that
/// the user has corrected has another key, so it counts as not linked.
using ReleaseLinks = QHash<QString, QSet<QString>>;

} // namespace Velmora
