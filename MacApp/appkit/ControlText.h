#pragma once

#include <QRegularExpression>
#include <QString>
#include <QTextDocument>

namespace Velmora {

/// A text for a button, menu, tab or box, where Qt would take a single `&` for a key.
inline QString EscapeAmpersands(QString text) {
    return text.replace('&', QStringLiteral("&&"));
}

/// A text for a tooltip, where Qt would otherwise take some for markup.
inline QString EscapeToolTip(const QString& text) {
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

/// The text of a field of one line. Qt shows a line break that was pasted there as a blank, and keeps it.
inline QString ToSingleLine(QString text) {
    static const QRegularExpression lineBreak(QStringLiteral("\\R"));
    return text.replace(lineBreak, QStringLiteral(" "));
}

} // namespace Velmora
