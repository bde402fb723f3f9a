#pragma once

#include <QString>
#include <QUuid>

namespace Velmora {

/// A Guid as a short text that can stand in file names and addresses.
class GuidTools {
public:
    /// 22 characters.
    static QString ToBase64(const QUuid& id);

    /// The null Guid for what is no such text.
    static QUuid GuidFromBase64(const QString& text);
};

} // namespace Velmora
