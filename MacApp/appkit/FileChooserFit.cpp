/*
 * Widens the sidebar, the columns and the window of a file dialog each time the program shows it,
 * and saves nothing.
 */
#include "appkit/FileChooserFit.h"

#include <QEvent>
#include <QHeaderView>
#include <QScreen>
#include <QTreeView>

namespace Velmora {

bool FileChooserFit::eventFilter(QObject* watched, QEvent* event) {
    // Spontaneous events come from the window system, for example when a minimized window returns.
    // The user's size must survive those.
    if (event->type() != QEvent::Show || event->spontaneous())
        return false;
    auto& dialog = static_cast<QWidget&>(*watched);
    auto* files = dialog.findChild<QTreeView*>(QStringLiteral("treeView"));
    auto* places = dialog.findChild<QWidget*>(QStringLiteral("sidebar"));
    if (!files || !places)
        return false;
    places->setMinimumWidth(150);
    files->header()->setStretchLastSection(false);
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    // If 800 x 600 pixels are available, the limit is 720 x 540, so the dialog gets 720 x 520.
    dialog.resize(QSize(860, 520).boundedTo(dialog.screen()->availableSize() * 0.9));
    return false;
}

} // namespace Velmora
