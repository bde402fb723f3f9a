#pragma once

#include "controls/ControlAdapter.h"

#include <QPlainTextEdit>

namespace Velmora {

/// A field for a longer text. It stays visible whatever happens: its pane decides that.
class TextViewVM final : public ControlAdapter<QPlainTextEdit>, public ITextBoxVM, public ILabelVM {
public:
    explicit TextViewVM(QPlainTextEdit& view);

    QString Text() const override { return Control().toPlainText(); }

    void SetText(const QString& text) override;

    void SetSilentText(const QString& text) override { SetText(text); }

    void SetEnabled(bool enabled) override { Control().setReadOnly(!enabled); }

    void SetVisible(bool) override {}

    void SetPlaceholder(const QString&) override {}

    void SetBackgroundColor(const QString& color) override { ground_.Set(color); }

private:
    FieldGround ground_;
};

} // namespace Velmora
