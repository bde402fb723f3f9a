#pragma once

#include <QHash>
#include <QMap>
#include <QString>

namespace Velmora {

/// The releases that were linked to contributions since the program started: by the contribution's ID, their portal
/// IDs by their names. The portal's API doesn't tell what is linked.
using ReleaseLinks = QHash<QString, QMap<QString, QString>>;

} // namespace Velmora
