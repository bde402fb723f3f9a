#pragma once

#include <QString>

namespace Velmora {

/// Unpacks a ZIP archive into a folder, which it makes if need be. Programs stay programs. Any thread may call it.
///
/// Throws Exception for a damaged archive, and for one with a link or a file that would land outside the folder. What
/// was unpacked until then stays.
void Unzip(const QString& archive, const QString& folder);

} // namespace Velmora
