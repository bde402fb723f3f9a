#include "shell/MainWindow.h"

#include "base/Task.h"
#include "operations/DroppedAssets.h"
#include "shell/FileDropController.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QWindow>

namespace Velmora {

namespace {

QStringList GetLocalFiles(const QMimeData& dragged) {
    QStringList paths;
    for (const QUrl& url : dragged.urls())
        if (url.isLocalFile())
            paths << url.toLocalFile();
    return paths;
}

} // namespace

MainWindow::MainWindow() {
    setAcceptDrops(true);
}

MainWindow::~MainWindow() = default;

void MainWindow::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    // Filter the events of the QWindow, which gets them before any widget does. A text field would insert the names of
    // dropped files as text.
    windowHandle()->installEventFilter(this);
}

void MainWindow::resizeEvent(QResizeEvent* event) {
    QMainWindow::resizeEvent(event);
    if (dropZone_)
        dropZone_->View()->resize(centralWidget()->size());
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop: {
        auto& drag = static_cast<QDropEvent&>(*event);
        const QStringList paths = GetLocalFiles(*drag.mimeData());
        if (paths.isEmpty())
            break;
        // Refuse files while a dialog is open.
        if (QApplication::activeModalWidget()) {
            drag.ignore();
            return true;
        }
        drag.setDropAction(Qt::CopyAction);
        drag.accept();
        if (event->type() != QEvent::Drop) {
            ShowDropZone(paths);
            return true;
        }
        HideDropZone();
        // Import the files only after this event. Until the event ends, the program from which the files were dragged
        // is blocked, but the import may show an alert and wait for the user.
        PostToMainThread([paths] { HandleDroppedAssets(paths); });
        return true;
    }
    case QEvent::DragLeave:
    // During a drag, the window gets no mouse events. So if one arrives, the drag is over. There was no DragLeave
    // event, for example because the program from which the files were dragged has crashed.
    case QEvent::Enter:
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
        HideDropZone();
        break;
    default:
        break;
    }
    return QMainWindow::eventFilter(watched, event);
}

void MainWindow::ShowDropZone(const QStringList& paths) {
    if (dropZone_)
        return;
    dropZone_ = std::make_unique<FileDropController>(paths);
    QWidget* zone = dropZone_->View();
    zone->setParent(centralWidget());
    zone->resize(centralWidget()->size());
    dropZone_->Load();
    zone->raise();
    zone->show();
}

void MainWindow::HideDropZone() {
    if (dropZone_)
        dropZone_->Unload();
    dropZone_.reset();
}

} // namespace Velmora
