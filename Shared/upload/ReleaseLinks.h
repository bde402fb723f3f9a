#pragma once

#include <QHash>
#include <QSet>
#include <QString>

namespace Velmora {

/// By the contribution's ID, the releases that it is known to be linked to since the upload started, as ReleaseUpload
/// calls them. The portal's API doesn't tell what is linked.
using ReleaseLinks = QHash<QString, QSet<QString>>;

} // namespace Velmora
