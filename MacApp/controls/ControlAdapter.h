#pragma once

#include "appkit/Theme.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <QAbstractButton>
#include <QWidget>

namespace Velmora {

/// Returns the theme's colour for a name from ColorName. Returns nothing for an empty name and for ColorName::Plain,
/// which stand for the control's usual colour.
std::optional<QColor> FindNamedColor(const QString& name);

/// Makes screen readers read the tooltip of a button if the button has only an icon.
void UseToolTipAsAccessibleName(QAbstractButton& button);

/// Sets the background colour of a field, and updates it when the theme changes.
class FieldBackground {
public:
    explicit FieldBackground(QWidget& field);

    void SetColor(const QString& name);

    /// Makes the field look disabled. It isn't really disabled, so that the user can still scroll and select its text.
    void SetLocked(bool locked);

private:
    void UpdatePalette();

    QWidget& field_;
    QString colorName_;
    bool isLocked_ = false;
    Connection onTheme_;
};

/// The base class of most adapters. An adapter connects one widget with a view-model, which doesn't know Qt's widgets.
/// Most adapters keep no copy of the widget's value, and raise events only for changes that the user makes.
template <typename Widget>
class ControlAdapter : public VM, public virtual IControlVM {
public:
    explicit ControlAdapter(Widget& control) : control_(control) {}

    void SetEnabled(bool enabled) override { control_.setEnabled(enabled); }

    void SetVisible(bool visible) override { control_.setVisible(visible); }

protected:
    Widget& Control() const { return control_; }

private:
    Widget& control_;
};

} // namespace Velmora
