#pragma once

#include "appkit/Theme.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <QAbstractButton>
#include <QWidget>

namespace Velmora {

/// The colour behind one of the names that view-models use (see ColorName), or none for a control's usual one.
std::optional<QColor> FindNamedColor(const QString& name);

/// Lets screen readers call a button by its tooltip while it has only an icon.
void UseToolTipAsAccessibleName(QAbstractButton& button);

/// Gives a field a ground by the colour's name, and keeps it right when the theme changes.
class FieldBackground {
public:
    explicit FieldBackground(QWidget& field);

    void SetColor(const QString& name);

    /// Makes a field look disabled that still lets its text be read to the end.
    void SetLocked(bool locked);

private:
    void UpdatePalette();

    QWidget& field_;
    QString colorName_;
    bool isLocked_ = false;
    Connection onTheme_;
};

/// What all adapters share: a control of the screen as the core's view-models drive it. An adapter keeps no copy of
/// what its control shows, and raises events for what the user does alone.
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
