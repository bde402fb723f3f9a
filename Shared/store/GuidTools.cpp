/*
 * Turns a Guid into URL-safe Base64 and back, using the byte layout of BinaryWriter and
 * BinaryReader in both directions.
 */
#include "store/GuidTools.h"

#include "store/Records.h"

namespace Velmora {

QString GuidTools::ToBase64(const QUuid& id) {
    BinaryWriter to;
    to.WriteGuid(id);
    // 16 bytes encode to 24 characters, of which the last two are padding.
    return QString::fromLatin1(to.Bytes().toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals));
}

QUuid GuidTools::GuidFromBase64(const QString& text) {
    // Without the abort flag, Qt would skip invalid characters instead of failing.
    const auto read = QByteArray::fromBase64Encoding(text.toUtf8(), QByteArray::Base64UrlEncoding
                                                                        | QByteArray::AbortOnBase64DecodingErrors);
    if (!read || read.decoded.size() != 16)
        return {};
    return BinaryReader(read.decoded, {}).ReadGuid();
}

} // namespace Velmora
