#pragma once

#include <QByteArray>
#include <QString>

namespace Velmora {

/// Whether this is the Ed25519 signature of the file by the owner of that key, both as raw bytes. Throws Exception when
/// the file can't be read. Any thread may call it.
bool IsSignedBy(const QString& path, const QByteArray& signature, const QByteArray& publicKey);

} // namespace Velmora
