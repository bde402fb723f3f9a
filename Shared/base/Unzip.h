#pragma once

#include <QString>

namespace Velmora {

/// Unpacks a ZIP archive into a folder, which is created if necessary. Executable files stay executable. Any thread may
/// call this.
///
/// Throws Exception if the archive is damaged, contains any link, or has a file whose path leads out of the folder.
/// Files that were unpacked before the exception stay in the folder.
void Unzip(const QString& archive, const QString& folder);

} // namespace Velmora
