#pragma once

#include "base/Event.h"

#include <QFrame>
#include <QToolButton>

namespace Velmora {

/// A toolbar button with an icon. If there is enough space, its label appears beside the icon.
class NSToolbarItem : public QToolButton {
    Q_OBJECT

public:
    explicit NSToolbarItem(QWidget* parent = nullptr);

    Event<> Activated;

    /// Sets the label and the tooltip.
    void SetLabel(const QString& label);

    /// Sets the icon with this name (see NSImage).
    void SetImage(const QString& name);

    void SetLabelVisible(bool visible);

    /// Returns how wide the button is with its label, even if the label is hidden now.
    int GetWidthWithLabel() const;

protected:
    void keyPressEvent(QKeyEvent* event) override;
};

/// The toolbar at the top of a window. If the window is too narrow, some items hide their labels. Items with the same
/// dynamic property `group` always do this together. Otherwise an icon without a label could appear among related items
/// that have one.
class NSToolbar : public QFrame {
public:
    explicit NSToolbar(QWidget* parent = nullptr);

    /// Hides as many labels as necessary, so that all items fit. The toolbar calls this function itself if its size or
    /// its items change.
    void FitItems();

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    QSize minimumSizeHint() const override;
};

} // namespace Velmora
