/*
 * Shows pictures in centred rows that keep their aspect ratios, and lets the user pick, drag and
 * delete them. Changes to the items, the grid or the size all lead to ArrangePictures, which sets
 * the frames, updates the scroll bar and starts reading the files again at the new sizes. Frames
 * are in content coordinates, and GetScrollOffset converts them for painting and for finding the
 * item under the mouse. pickedIndex_ is a position in items_, so code that reorders or removes
 * items must update it as well.
 */
#include "editing/ThumbWall.h"

#include "appkit/ControlText.h"
#include "appkit/Theme.h"
#include "appkit/ThemePainting.h"
#include "base/Task.h"
#include "catalogue/Asset.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"

#include <QHelpEvent>
#include <QImageReader>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include <numeric>

namespace Velmora {

namespace {

constexpr int Gap = Theme::GridUnit;

// Only scales down. If the size can't be read, the reader reports a width of -1, so no scaling is
// set, and a failed read gives a null image.
QImage ReadScaledImage(const QString& path, QSize size) {
    QImageReader reader(path);
    if (size.width() < reader.size().width())
        reader.setScaledSize(size);
    return reader.read();
}

} // namespace

ThumbWall::ThumbWall(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    const auto updateName = [this] { setAccessibleName(Env::rsc(Phrase::AssetsSection)); };
    updateName();
    onLanguage_ = Phrases::Current().LanguageChanged.connect(updateName);
}

// Resets the picked index, which would point into the old list. The size comes from QImageReader
// without decoding the picture. Files without a usable size are skipped, which also rules out a
// division by zero, so positions in items_ may differ from those in assets.
void ThumbWall::SetItems(const std::vector<std::shared_ptr<Asset>>& assets) {
    items_.clear();
    pickedIndex_.reset();
    for (const auto& asset : assets) {
        const QString path = asset->LargeThumbFilePath();
        if (const QSize size = QImageReader(path).size(); !size.isEmpty())
            items_.push_back({path, asset->TitleOrFileName(), double(size.width()) / size.height()});
    }
    verticalScrollBar()->setValue(0);
    ArrangePictures();
}

// Both numbers must be positive, because the layout divides by them.
void ThumbWall::SetGrid(int rows, int columns) {
    rows_ = rows;
    columns_ = columns;
    ArrangePictures();
}

double ThumbWall::SumAspectRatios(std::span<const Item> items) {
    return std::accumulate(items.begin(), items.end(), 0.,
                           [](double sum, const Item& item) { return sum + item.aspectRatio; });
}

void ThumbWall::ArrangePictures() {
    // Distribute the pictures so that the rows would be about equally wide if all pictures had the same height.
    const int rowCount = (int(items_.size()) + columns_ - 1) / columns_;
    // The row count is rounded up: 7 pictures in 3 columns need 3 rows. Without pictures it is 0,
    // and the loop that divides by it doesn't run.
    const double totalRatio = SumAspectRatios(items_);
    // Decide by the number of rows whether the wall needs a scroll bar. The height of the rows isn't known yet, because
    // it depends on the width that the scroll bar leaves.
    setVerticalScrollBarPolicy(rowCount > rows_ ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    contentHeight_ = 0;
    double ratioBefore = 0;
    size_t first = 0;
    for (int row = 1; row <= rowCount; ++row) {
        size_t end = first;
        // A picture belongs to the row in whose share its middle lies. With ratios 1.5, 1.5, 1 and
        // 1 in two rows, the first share ends at 2.5. The middles are at 0.75, 2.25, 3.5 and 4.5,
        // so each row gets two. With 10, 1 and 1 in three rows, the first share ends at 4 and the
        // first middle is at 5, so the first row stays empty.
        while (end < items_.size() && ratioBefore + items_[end].aspectRatio / 2 <= totalRatio * row / rowCount)
            ratioBefore += items_[end++].aspectRatio;
        contentHeight_ += ArrangeRow(std::span(items_).subspan(first, end - first), contentHeight_);
        first = end;
    }
    auto& scroll = *verticalScrollBar();
    scroll.setPageStep(viewport()->height());
    scroll.setSingleStep(viewport()->height() / rows_ / 4);
    scroll.setRange(0, std::max(0, contentHeight_ - viewport()->height()));
    viewport()->update();
    // The frames have changed, so the earlier reading would deliver outdated sizes. A stopped
    // source can't be used again, hence the new one.
    readingStop_.request_stop();
    readingStop_ = std::stop_source();
    Forget(ReadPicturesAsync(readingStop_.get_token()));
}

// Returns the height that the row takes up, including one Gap, half of it above and half below. An
// empty row takes no space, and returning early avoids dividing by a ratio of 0.
int ThumbWall::ArrangeRow(std::span<Item> row, int top) const {
    if (row.empty())
        return 0;
    const double ratio = SumAspectRatios(row);
    const double totalGap = Gap * double(row.size());
    const double maxHeight = double(viewport()->height()) / rows_ - Gap;
    // Fills the width unless the row would get too high. With a Gap of 8, a viewport of 516 by
    // 400, two rows and ratios 1.5 and 1, the width allows 200 but maxHeight is 192. The row is
    // then 488 wide and starts at 14.
    const int height = std::max(1, int(std::min((viewport()->width() - totalGap) / ratio, maxHeight)));
    double left = (viewport()->width() - ratio * height - totalGap + Gap) / 2;
    for (Item& item : row) {
        // Rounds each frame from the exact position, so rounding errors don't add up along the
        // row.
        item.frame = QRectF(left, top + Gap / 2., item.aspectRatio * height, height).toRect();
        left += item.aspectRatio * height + Gap;
    }
    return height + Gap;
}

Task<> ThumbWall::ReadPicturesAsync(std::stop_token stop) {
    for (size_t i = 0; i < items_.size(); ++i) {
        const QSize size = items_[i].frame.size() * devicePixelRatioF();
        // The lambda gets copies of the path and the size, because items_ may change while the
        // pool reads the file.
        const QImage image = co_await OnPool([path = items_[i].path, size] { return ReadScaledImage(path, size); });
        // Must come before items_ is used again: the list may have become shorter during the wait,
        // and then i would be out of range.
        if (stop.stop_requested())
            co_return;
        items_[i].picture = QPixmap::fromImage(image);
        viewport()->update();
    }
}

// Centres content that is lower than the viewport, and otherwise scrolls it. A content height of
// 400 in a viewport of 600 is moved down by 100.
QPoint ThumbWall::GetScrollOffset() const {
    return {0, std::max(0, (viewport()->height() - contentHeight_) / 2) - verticalScrollBar()->value()};
}

// Stretches each picture to its frame, so after a new layout the old pixmaps serve until the newly
// read ones arrive. Items whose picture isn't read yet draw nothing.
void ThumbWall::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (const Item& item : items_)
        painter.drawPixmap(item.frame.translated(GetScrollOffset()), item.picture, item.picture.rect());
    if (!pickedIndex_) {
        // If no picture is picked, a frame around the whole wall shows the keyboard focus.
        if (Painting::HasKeyboardFocus(*this))
            Painting::DrawBox(&painter, viewport()->rect(), {}, Theme::Current().AccentText, 0);
        return;
    }
    const Item& picked = items_[*pickedIndex_];
    // While the user drags a picture, the focus ring shows where it would be inserted.
    const size_t ringIndex =
        dragOffset_.isNull() ? *pickedIndex_ : ItemAt(dragStart_ + dragOffset_).value_or(*pickedIndex_);
    if (hasFocus())
        Painting::DrawFocusRing(&painter, items_[ringIndex].frame.translated(GetScrollOffset()), 0);
    // Comes last, so that the dragged copy lies on top and the opacity affects nothing else.
    if (!dragOffset_.isNull()) {
        painter.setOpacity(0.75);
        painter.drawPixmap(picked.frame.translated(GetScrollOffset() + dragOffset_), picked.picture,
                           picked.picture.rect());
    }
}

void ThumbWall::resizeEvent(QResizeEvent*) {
    Resized();
    ArrangePictures();
}

// Tooltips are handled here because they depend on the picture under the mouse. Passing the frame
// lets Qt hide the tooltip when the mouse leaves the picture.
bool ThumbWall::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto* helpEvent = static_cast<QHelpEvent*>(event);
    if (const auto index = ItemAt(helpEvent->pos()))
        QToolTip::showText(helpEvent->globalPos(), EscapeToolTip(items_[*index].title), viewport(),
                           items_[*index].frame.translated(GetScrollOffset()));
    return true;
}

std::optional<size_t> ThumbWall::ItemAt(const QPoint& point) const {
    for (size_t index = 0; index < items_.size(); ++index)
        if (items_[index].frame.contains(point - GetScrollOffset()))
            return index;
    return {};
}

// A press beside the pictures or with another button clears the pick.
void ThumbWall::mousePressEvent(QMouseEvent* event) {
    pickedIndex_ = event->button() == Qt::LeftButton ? ItemAt(event->pos()) : std::nullopt;
    dragStart_ = event->pos();
    viewport()->update();
}

void ThumbWall::mouseMoveEvent(QMouseEvent* event) {
    if (pickedIndex_ && event->buttons() == Qt::LeftButton) {
        dragOffset_ = event->pos() - dragStart_;
        viewport()->update();
    }
}

// Ends the drag before the move, so that the new layout is painted without the floating copy. A
// release on the picked picture itself is a plain click and moves nothing.
void ThumbWall::mouseReleaseEvent(QMouseEvent* event) {
    dragOffset_ = {};
    viewport()->update();
    if (const auto target = ItemAt(event->pos()); target && pickedIndex_ && target != pickedIndex_)
        MoveItem(*pickedIndex_, *target);
}

// The item ends up at index to in both directions, because the insertion happens after the
// removal. Moving A from 0 to 2 in A, B, C, D gives B, C, A, D, and moving D from 3 to 1 gives A,
// D, B, C.
void ThumbWall::MoveItem(size_t from, size_t to) {
    Item item = std::move(items_[from]);
    items_.erase(items_.begin() + qsizetype(from));
    items_.insert(items_.begin() + qsizetype(to), std::move(item));
    pickedIndex_ = to;
    ArrangePictures();
}

void ThumbWall::keyPressEvent(QKeyEvent* event) {
    if (!pickedIndex_ || (event->key() != Qt::Key_Delete && event->key() != Qt::Key_Backspace))
        return QAbstractScrollArea::keyPressEvent(event);
    // Clears the pick while reading it, so that no index to a removed item remains. This removes
    // the item from the wall and leaves the file alone.
    items_.erase(items_.begin() + qsizetype(*std::exchange(pickedIndex_, {})));
    ArrangePictures();
}

} // namespace Velmora
