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
    auto* files = dialog.findChild<QTreeView*>(QStringLiteral("treeView"));
    auto* places = dialog.findChild<QWidget*>(QStringLiteral("sidebar"));
    if (!files || !places)
        return false;
    const QString name = dialog.property(AutosaveName).toString();
    QSettings frames(Env::DataPath() + "/Choosers.ini", QSettings::IniFormat);
    if (event->type() == QEvent::Hide) {
        if (!name.isEmpty())
            frames.setValue(name, dialog.saveGeometry());
        return false;
    }
    places->setMinimumWidth(150);
    files->header()->setStretchLastSection(false);
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    if (name.isEmpty() || !dialog.restoreGeometry(frames.value(name).toByteArray()))
        dialog.resize(QSize(860, 520).boundedTo(dialog.screen()->availableSize() * 0.9));
    return false;
}

} // namespace Velmora
