#pragma once

#include <QRegularExpression>
#include <QValidator>

namespace Velmora {

/// For a field of one line: a line break that comes in with other text is a blank there.
class OneLine final : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString& text, int& cursor) const override {
        static const QRegularExpression lineBreak(QStringLiteral("\\R"));
        QString after = text.mid(cursor);
        text.truncate(cursor);
        cursor = int(text.replace(lineBreak, QStringLiteral(" ")).size());
        text += after.replace(lineBreak, QStringLiteral(" "));
        return Acceptable;
    }
};

} // namespace Velmora
