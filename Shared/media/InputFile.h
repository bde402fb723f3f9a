#pragma once

#include <QString>

namespace Velmora {

/// To be called before a file that the user gave is opened. Throws Exception, with a sentence for the user, for what is
/// no ordinary file (opening a pipe waits for ever) and for a name that cannot be spelled.
void CheckInputFile(const QString& path);

} // namespace Velmora
