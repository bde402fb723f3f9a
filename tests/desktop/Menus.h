#pragma once

#include <QStringList>
#include <QWidget>

#include <functional>

namespace Velmora {

/// Asks for the context menu at a place of a widget, as a right click does.
void RightClick(QWidget& widget, QPoint position);

/// Both clicks, as the mouse sends them.
void DoubleClick(QWidget& widget, QPoint position);

/// Opens a menu and clicks through it: `{"Row Height", "Small"}`. Throws when there is no such entry, or when it
/// is disabled.
void ChooseFromMenu(const std::function<void()>& open, const QStringList& path);

} // namespace Velmora
