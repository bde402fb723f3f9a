#pragma once

#include "base/Exception.h"

#include <QStringList>
#include <QUrl>

namespace Velmora {

/// Encodes a text as a value in the query of a web address.
inline QString EncodeQueryValue(const QString& value) {
    return QString::fromLatin1(QUrl::toPercentEncoding(value, " !*()", "~").replace(' ', '+'));
}

/// Encodes several texts as one value in the query of a web address. Commas separate them.
inline QString EncodeQueryList(QStringList values) {
    for (QString& value : values)
        value = EncodeQueryValue(value);
    return values.join(',');
}

/// Encodes a text as one segment of a path. Throws Exception for `.` and `..`, which a server would interpret as
/// folders even if they were encoded.
inline QString EncodePathSegment(const QString& value) {
    if (value == u"." || value == u"..")
        throw Exception(QStringLiteral("\"%1\" is no ID").arg(value));
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

/// Inserts values into a pattern such as `batches/%1`. Encodes the values first, so that they can't change the rest of
/// the address. Throws Exception if a value is `.` or `..`.
QString BuildAddress(QStringView pattern, const auto&... values) {
    return pattern.arg(EncodePathSegment(values)...);
}

} // namespace Velmora
