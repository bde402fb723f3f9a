#pragma once

#include <QByteArray>

namespace Velmora {

/// Compresses the bytes and returns the content of a .gz file.
QByteArray GZip(const QByteArray& bytes);

} // namespace Velmora
