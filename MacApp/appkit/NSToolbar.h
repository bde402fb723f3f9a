#pragma once

#include "base/Event.h"

#include <QFrame>
#include <QToolButton>

namespace Velmora {

/// A command of a toolbar: an icon and, where there is room, its name.
class NSToolbarItem : public QToolButton {
    Q_OBJECT

public:
    explicit NSToolbarItem(QWidget* parent = nullptr);

    Event<> Activated;

    /// Sets its name and tooltip.
    void SetLabel(const QString& label);

    /// The icon by its name (see NSImage).
    void SetImage(const QString& name);

    void SetLabelVisible(bool visible);

    /// The width it takes with its name shown.
    int GetWidthWithLabel() const;

protected:
    void keyPressEvent(QKeyEvent* event) override;
};

/// The bar of commands at the top of a window. When it gets narrow, its items leave out their names. Those with the
/// same dynamic property `group` do so together, or a lone icon would stand among names.
class NSToolbar : public QFrame {
public:
    explicit NSToolbar(QWidget* parent = nullptr);

    /// Happens by itself whenever the bar or its items change.
    void FitItems();

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    QSize minimumSizeHint() const override;
};

} // namespace Velmora
