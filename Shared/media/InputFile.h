#pragma once

#include <QString>

namespace Velmora {

/// Checks a file that the user has chosen. Call this before you open the file. Throws Exception, with a message for the
/// user, if the path leads to something else than an ordinary file. For example, opening a pipe would wait forever.
/// Also throws Exception if the name of the file isn't valid Unicode.
void ThrowIfSpecialFileOrInvalidName(const QString& path);

} // namespace Velmora
