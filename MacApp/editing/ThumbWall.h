#pragma once

#include "base/Event.h"
#include "viewmodels/ControlInterfaces.h"

#include <QAbstractScrollArea>
#include <QPixmap>

#include <stop_token>

namespace Velmora {

class Asset;

/// The pictures of some assets side by side, as large as there is room for them.
class ThumbWall final : public QAbstractScrollArea, public IListVM<Asset> {
public:
    explicit ThumbWall(QWidget* parent = nullptr);

    ~ThumbWall() override { reading_.request_stop(); }

    /// Leaves out those that have no picture.
    void SetItems(const std::vector<std::shared_ptr<Asset>>& assets) override;

    /// So many fill the room. The others are scrolled to.
    void SetGrid(int rows, int columns);

    Event<> Resized;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    struct Item {
        QString path;
        QString title;
        QPixmap picture = {};
    };

    void Arrange();
    Task<> ReadPictures(std::stop_token stop);
    QSizeF CellSize() const;
    QRectF CellAt(int item) const;

    std::vector<Item> items_;
    int rows_ = 1;
    int columns_ = 1;
    std::stop_source reading_;
};

} // namespace Velmora
