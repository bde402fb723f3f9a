#pragma once

#include <QStringList>
#include <QWidget>

#include <functional>

namespace Velmora {

/// Opens the context menu at this position of a widget, as a right click does.
void RightClick(QWidget& widget, QPoint position);

/// Sends both clicks of a double click.
void DoubleClick(QWidget& widget, QPoint position);

/// Calls `open`, which must open a menu, and then clicks these entries one after the other, for example `{"Row Height",
/// "Small"}`. Throws an exception if an entry doesn't exist or is disabled.
void ChooseFromMenu(const std::function<void()>& open, const QStringList& path);

} // namespace Velmora
