#pragma once

#include "appkit/AccessibleParts.h"
#include "base/Event.h"
#include "viewmodels/ControlInterfaces.h"

#include <QAbstractScrollArea>
#include <QPixmap>

#include <span>
#include <stop_token>

namespace Velmora {

class Asset;

/// The pictures of some assets side by side, none of them cut. Each row fills the width, so that little room is left.
/// The user can drag one to another place, or take it off with Delete, to compare the others. No asset changes by that.
class ThumbWall final : public QAbstractScrollArea, public IListVM<Asset>, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    explicit ThumbWall(QWidget* parent = nullptr);

    ~ThumbWall() override { readingStop_.request_stop(); }

    /// Leaves out those that have no picture.
    void SetItems(const std::vector<std::shared_ptr<Asset>>& assets) override;

    /// So many rows fill the room, of about so many pictures each. The others are scrolled to.
    void SetGrid(int rows, int columns);

    Event<> Resized;

    // To a screen reader, each picture is a part.
    int PartCount() override { return int(items_.size()); }

    AccessiblePart PartAt(int number) override { return {.role = QAccessible::Graphic, .name = items_[number].title}; }

    QRect FrameOfPart(int number) override { return items_[number].frame.translated(GetScrollOffset()); }

    int FocusedPart() override { return pickedIndex_ ? int(*pickedIndex_) : -1; }

    void PressPart(int) override {}

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Item {
        QString path;
        QString title;
        double aspectRatio;
        /// Its place in the whole wall, scrolled or not.
        QRect frame = {};
        QPixmap picture = {};
    };

    /// The ratio of these pictures together, side by side at the same height.
    static double SumAspectRatios(std::span<const Item> items);

    void ArrangePictures();
    /// Returns the height.
    int ArrangeRow(std::span<Item> row, int top) const;
    Task<> ReadPicturesAsync(std::stop_token stop);
    /// From the wall to what is seen of it.
    QPoint GetScrollOffset() const;
    std::optional<size_t> ItemAt(const QPoint& point) const;
    void MoveItem(size_t from, size_t to);

    std::vector<Item> items_;
    std::optional<size_t> pickedIndex_;
    /// Where the picked one was taken, and how far it has been dragged since.
    QPoint dragStart_, dragOffset_;
    int rows_ = 1;
    int columns_ = 1;
    int contentHeight_ = 0;
    std::stop_source readingStop_;
    Connection onLanguage_;
};

} // namespace Velmora
