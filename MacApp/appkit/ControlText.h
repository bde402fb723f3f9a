#pragma once

#include <QRegularExpression>
#include <QString>
#include <QTextDocument>

namespace Velmora {

/// Prepares a text for a button, menu, tab or group box. There, Qt doesn't show a single `&`, but makes the next letter
/// a shortcut.
inline QString EscapeAmpersands(QString text) {
    return text.replace('&', QStringLiteral("&&"));
}

/// Prepares a plain text for a tooltip. Qt would interpret some plain texts as HTML.
inline QString EscapeToolTip(const QString& text) {
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

/// Replaces line breaks by spaces. If the user pastes a line break into a field with one line, Qt shows it as a space,
/// but keeps it in the text.
inline QString ToSingleLine(QString text) {
    static const QRegularExpression lineBreak(QStringLiteral("\\R"));
    return text.replace(lineBreak, QStringLiteral(" "));
}

} // namespace Velmora
