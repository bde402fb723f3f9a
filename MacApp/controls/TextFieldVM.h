/*
 * Lets view-models use a QLineEdit both as a text box and as a label, and leaves its background to
 * a FieldBackground.
 */
#pragma once

#include "appkit/ControlText.h"
#include "controls/ControlAdapter.h"

#include <QLineEdit>

namespace Velmora {

class TextFieldVM final : public ControlAdapter<QLineEdit>, public ITextBoxVM, public ILabelVM, public IViewVM {
public:
    explicit TextFieldVM(QLineEdit& field);

    // Callers get the text after ToSingleLine(), whereas SetText() compares a new text with the
    // field's own, unconverted one.
    QString Text() const override { return ToSingleLine(Control().text()); }

    void SetText(const QString& text) override;

    void SetSilentText(const QString& text) override {
        DoSilent([&] { SetText(text); });
    }

    void SetPlaceholder(const QString& text) override { Control().setPlaceholderText(text); }

    void SetBackgroundColor(const QString& color) override { background_.SetColor(color); }

    void SetColor(const QString& color) override;

private:
    FieldBackground background_;
};

} // namespace Velmora
