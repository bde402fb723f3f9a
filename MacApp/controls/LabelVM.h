#pragma once

#include "appkit/NSLabel.h"
#include "controls/ControlAdapter.h"

#include <QComboBox>
#include <QLineEdit>

namespace Velmora {

class LabelVM final : public ControlAdapter<NSLabel>, public ILabelVM, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetText(const QString& text) override {
        Control().setText(text);
        // Screen readers don't know that this label belongs to the text field inside a drop-down list. So give that
        // field the same name.
        if (const auto* field = qobject_cast<QComboBox*>(Control().buddy()); field && field->isEditable())
            field->lineEdit()->setAccessibleName(text);
    }

    void SetColor(const QString& color) override {
        Control().SetTextColor([color] { return FindNamedColor(color); });
    }
};

} // namespace Velmora
