#pragma once

#include <QString>
#include <QUuid>

namespace Velmora {

/// Converts a Guid to a short text for file names and web addresses, and back.
class GuidTools {
public:
    /// Returns a text of 22 characters.
    static QString ToBase64(const QUuid& id);

    /// Returns the null Guid if the text isn't a result of ToBase64.
    static QUuid GuidFromBase64(const QString& text);
};

} // namespace Velmora
