#pragma once

#include <QString>
#include <QTextDocument>

namespace Velmora {

/// A text for a button, menu, tab or box, where Qt would take a single `&` for a key.
inline QString ControlText(QString text) {
    return text.replace('&', QStringLiteral("&&"));
}

/// A text for a tooltip, where Qt would otherwise take some for markup.
inline QString ToolTipText(const QString& text) {
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

} // namespace Velmora
