#include "desktop/FileDrag.h"

#include "base/Exception.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QImage>
#include <QUrl>
#include <QWindow>

#include <exiv2/exiv2.hpp>

namespace Velmora {

FileDrag::FileDrag(QWidget& window, const QStringList& paths) : window_(window) {
    QList<QUrl> urls;
    for (const QString& path : paths)
        urls << QUrl::fromLocalFile(path);
    files_.setUrls(urls);
    // File managers also add the paths as text, which text fields would accept.
    files_.setText(paths.join('\n'));
}

bool FileDrag::Enter(QPoint position) {
    QDragEnterEvent event(position, Qt::CopyAction | Qt::MoveAction, &files_, Qt::LeftButton, {});
    event.ignore();
    QCoreApplication::sendEvent(window_.windowHandle(), &event);
    return event.isAccepted();
}

void FileDrag::Leave() {
    QDragLeaveEvent event;
    QCoreApplication::sendEvent(window_.windowHandle(), &event);
}

bool FileDrag::Drop(QPoint position) {
    QDropEvent event(position, Qt::CopyAction | Qt::MoveAction, &files_, Qt::LeftButton, {});
    event.ignore();
    QCoreApplication::sendEvent(window_.windowHandle(), &event);
    // The window must accept the files as a copy. After a move, the file manager would delete them.
    return event.isAccepted() && event.dropAction() == Qt::CopyAction;
}

QString PaintPhoto(const QString& path, QSize size, const QString& title) {
    QImage photo(size, QImage::Format_RGB32);
    photo.fill(QColor("steelblue"));
    if (!photo.save(path, "JPG", 40))
        throw Exception("Not written: " + path);
    const auto file = Exiv2::ImageFactory::open(path.toStdString());
    file->iptcData()["Iptc.Application2.ObjectName"] = title.toStdString();
    file->writeMetadata();
    return path;
}

} // namespace Velmora
