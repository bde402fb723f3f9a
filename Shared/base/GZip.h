#pragma once

#include <QByteArray>

namespace Velmora {

/// The contents of a .gz file that holds these bytes.
QByteArray GZip(const QByteArray& bytes);

} // namespace Velmora
