#include "editing/ThumbWall.h"

#include "appkit/ThemePainting.h"
#include "base/Task.h"
#include "catalogue/Asset.h"

#include <QFile>
#include <QHelpEvent>
#include <QImageReader>
#include <QScrollBar>
#include <QToolTip>

namespace Velmora {

namespace {

constexpr int Gap = Theme::Grid;

QImage Read(const QString& path, QSize room) {
    QImageReader reader(path);
    const QSize size = reader.size();
    if (size.width() > room.width() || size.height() > room.height())
        reader.setScaledSize(size.scaled(room, Qt::KeepAspectRatio));
    return reader.read();
}

} // namespace

ThumbWall::ThumbWall(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
}

void ThumbWall::SetItems(const std::vector<std::shared_ptr<Asset>>& assets) {
    items_.clear();
    for (const auto& asset : assets)
        if (const QString path = asset->LargeThumbFilePath(); QFile::exists(path))
            items_.push_back({path, asset->Title()});
    verticalScrollBar()->setValue(0);
    Arrange();
}

void ThumbWall::SetGrid(int rows, int columns) {
    rows_ = rows;
    columns_ = columns;
    Arrange();
}

void ThumbWall::Arrange() {
    const int lines = (int(items_.size()) + columns_ - 1) / columns_;
    const double line = CellSize().height();
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(int(line / 4));
    verticalScrollBar()->setRange(0, std::max(0, int(std::ceil((lines - rows_) * line))));
    viewport()->update();
    reading_.request_stop();
    reading_ = std::stop_source();
    Forget(ReadPictures(reading_.get_token()));
}

Task<> ThumbWall::ReadPictures(std::stop_token stop) {
    const double density = devicePixelRatioF();
    const QSize room = (CellSize() * density).toSize();
    for (size_t i = 0; i < items_.size(); ++i) {
        const QImage image = co_await OnPool([path = items_[i].path, room] { return Read(path, room); });
        if (stop.stop_requested())
            co_return;
        items_[i].picture = QPixmap::fromImage(image);
        viewport()->update();
    }
}

QSizeF ThumbWall::CellSize() const {
    return {double(viewport()->width()) / columns_, double(viewport()->height()) / rows_};
}

QRectF ThumbWall::CellAt(int item) const {
    const QSizeF cell = CellSize();
    return {QPointF(item % columns_ * cell.width(), item / columns_ * cell.height() - verticalScrollBar()->value()),
            cell};
}

void ThumbWall::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (int i = 0; i < int(items_.size()); ++i) {
        const QPixmap& picture = items_[i].picture;
        const QRectF cell = CellAt(i).adjusted(Gap / 2., Gap / 2., -Gap / 2., -Gap / 2.);
        const QSizeF size = QSizeF(picture.size()).scaled(cell.size(), Qt::KeepAspectRatio);
        const QPointF corner = cell.center() - QPointF(size.width() / 2, size.height() / 2);
        if (!picture.isNull())
            painter.drawPixmap(QRectF(corner, size), picture, picture.rect());
    }
}

void ThumbWall::resizeEvent(QResizeEvent*) {
    Resized();
    Arrange();
}

bool ThumbWall::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    for (int i = 0; i < int(items_.size()); ++i)
        if (const QRectF cell = CellAt(i); cell.contains(help->pos()))
            QToolTip::showText(help->globalPos(), items_[i].title.toHtmlEscaped(), viewport(), cell.toRect());
    return true;
}

} // namespace Velmora
