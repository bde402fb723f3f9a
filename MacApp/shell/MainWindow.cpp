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
    // Before any widget in it: a text field would take the files' names as text.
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
        // A dialog comes first.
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
        // The program that the files come from waits for the end of this event, and the user may have to read first.
        PostToMainThread([paths] { HandleDroppedAssets(paths); });
        return true;
    }
    case QEvent::DragLeave:
    // Until the end of a drag the mouse belongs to the program that the files come from. If that has ended itself,
    // nobody tells.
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
