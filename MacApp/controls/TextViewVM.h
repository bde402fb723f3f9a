/*
 * Lets view-models use a QPlainTextEdit as a text box and as a label, and leaves its background
 * and unfinished input-method text to two helper objects.
 */
#pragma once

#include "appkit/InputMethodComposition.h"
#include "controls/ControlAdapter.h"

#include <QPlainTextEdit>

namespace Velmora {

class TextViewVM final : public ControlAdapter<QPlainTextEdit>, public ITextBoxVM, public ILabelVM {
public:
    explicit TextViewVM(QPlainTextEdit& view, bool checksSpelling = true);

    QString Text() const override { return Control().toPlainText(); }

    void SetText(const QString& text) override;

    // SetText() already runs inside DoSilent, so nothing more is needed here.
    void SetSilentText(const QString& text) override { SetText(text); }

    void SetEnabled(bool enabled) override {
        // This call must come first, because it also sets the interaction flags. If it came last,
        // selection by keyboard would be lost again. When the text is unlocked, it restores the
        // flags for editing.
        Control().setReadOnly(!enabled);
        // By default, Qt shows no cursor in a read-only text. Screen readers need one, because they read the line with
        // the cursor.
        if (!enabled)
            Control().setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        background_.SetLocked(!enabled);
    }

    void SetPlaceholder(const QString& text) override { Control().setPlaceholderText(text); }

    void SetBackgroundColor(const QString& color) override { background_.SetColor(color); }

    bool IsComposing() const override { return composition_.IsActive(); }

    void InsertInputMethodText() override { composition_.EndAndInsertText(); }

private:
    FieldBackground background_;
    InputMethodComposition composition_;
};

} // namespace Velmora
