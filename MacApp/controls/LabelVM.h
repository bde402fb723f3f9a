#pragma once

#include "appkit/NSLabel.h"
#include "controls/ControlAdapter.h"

#include <QComboBox>
#include <QLineEdit>

namespace Velmora {

/// A text that the user only reads.
class LabelVM final : public ControlAdapter<NSLabel>, public ILabelVM, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetText(const QString& text) override {
        Control().setText(text);
        // To a screen reader, the text field in a drop-down has no label of its own.
        if (const auto* field = qobject_cast<QComboBox*>(Control().buddy()); field && field->isEditable())
            field->lineEdit()->setAccessibleName(text);
    }

    void SetColor(const QString& color) override {
        Control().SetTextColor([color] { return FindNamedColor(color); });
    }
};

} // namespace Velmora
