/*
 * Gives a file dialog wider columns and a better size when it is shown, and saves its geometry
 * under its name when it is hidden. Dialogs without the two expected child widgets stay as they
 * are. The filter never consumes an event, so the dialog still handles each one itself.
 */
#include "appkit/FileChooserAdjuster.h"

#include "runtime/Env.h"

#include <QEvent>
#include <QHeaderView>
#include <QScreen>
#include <QSettings>
#include <QTreeView>

namespace Velmora {

bool FileChooserAdjuster::eventFilter(QObject* watched, QEvent* event) {
    if ((event->type() != QEvent::Show && event->type() != QEvent::Hide) || event->spontaneous())
        return false;
    auto& dialog = static_cast<QWidget&>(*watched);
    auto* fileList = dialog.findChild<QTreeView*>(QStringLiteral("treeView"));
    auto* sidebar = dialog.findChild<QWidget*>(QStringLiteral("sidebar"));
    if (!fileList || !sidebar)
        return false;
    const QString name = dialog.property(AutosaveName).toString();
    QSettings settings(Env::DataPath() + "/Choosers.ini", QSettings::IniFormat);
    if (event->type() == QEvent::Hide) {
        if (!name.isEmpty())
            settings.setValue(name, dialog.saveGeometry());
        return false;
    }
    sidebar->setMinimumWidth(150);
    fileList->header()->setStretchLastSection(false);
    fileList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // This must follow the call for all columns, which would otherwise override it. The first
    // column then takes the spare width.
    fileList->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    // Without a saved geometry, the byte array is empty and restoreGeometry() fails, so the
    // default size applies.
    if (name.isEmpty() || !dialog.restoreGeometry(settings.value(name).toByteArray()))
        dialog.resize(QSize(860, 520).boundedTo(dialog.screen()->availableSize() * 0.9));
    return false;
}

} // namespace Velmora
