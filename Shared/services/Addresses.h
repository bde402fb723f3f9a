#pragma once

#include "base/Exception.h"

#include <QStringList>
#include <QUrl>

namespace Velmora {

/// A value as it stands in the query of an address.
inline QString EncodeQueryValue(const QString& value) {
    return QString::fromLatin1(QUrl::toPercentEncoding(value, " !*()", "~").replace(' ', '+'));
}

/// Several as one, with plain commas between them.
inline QString EncodeQueryList(QStringList values) {
    for (QString& value : values)
        value = EncodeQueryValue(value);
    return values.join(',');
}

/// Throws Exception for the two values that a path takes for folders, however they are written.
inline QString EncodePathSegment(const QString& value) {
    if (value == u"." || value == u"..")
        throw Exception(QStringLiteral("\"%1\" is no ID").arg(value));
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

/// An address with places %1, %2 … for values, none of which can change where the request goes. Throws Exception for
/// one that would.
QString BuildAddress(QStringView pattern, const auto&... values) {
    return pattern.arg(EncodePathSegment(values)...);
}

} // namespace Velmora
