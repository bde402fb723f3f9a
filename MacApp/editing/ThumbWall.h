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

/// Shows the pictures of several assets in rows, without cropping them.
///
/// To compare pictures, the user can drag them to other positions and remove pictures with Delete. This changes only
/// the wall, not the assets.
class ThumbWall final : public QAbstractScrollArea, public IListVM<Asset>, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    explicit ThumbWall(QWidget* parent = nullptr);

    ~ThumbWall() override { readingStop_.request_stop(); }

    /// Shows the pictures of these assets. Assets without a picture are left out.
    void SetItems(const std::vector<std::shared_ptr<Asset>>& assets) override;

    /// Sets how many rows are visible at a time, and about how many pictures a row has. The user can scroll to further
    /// rows.
    void SetGrid(int rows, int columns);

    Event<> Resized;

    // Screen readers read the pictures one by one.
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
        /// The position on the wall. Scrolling doesn't change it.
        QRect frame = {};
        QPixmap picture = {};
    };

    /// Returns the aspect ratio of these pictures together, if they are side by side and have the same height.
    static double SumAspectRatios(std::span<const Item> items);

    void ArrangePictures();
    /// Sets the positions of the pictures in one row. Returns the height of the row.
    int ArrangeRow(std::span<Item> row, int top) const;
    Task<> ReadPicturesAsync(std::stop_token stop);
    /// Returns the offset that converts a position on the wall to one in the viewport.
    QPoint GetScrollOffset() const;
    std::optional<size_t> ItemAt(const QPoint& point) const;
    void MoveItem(size_t from, size_t to);

    std::vector<Item> items_;
    std::optional<size_t> pickedIndex_;
    /// Where the user has pressed the mouse button, and how far the picked picture has been dragged since.
    QPoint dragStart_, dragOffset_;
    int rows_ = 1;
    int columns_ = 1;
    int contentHeight_ = 0;
    std::stop_source readingStop_;
    Connection onLanguage_;
};

} // namespace Velmora
