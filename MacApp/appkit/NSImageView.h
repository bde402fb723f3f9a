#pragma once

#include <QIcon>
#include <QWidget>

namespace Velmora {

/// Shows an icon or a photo, scaled to the size of the widget.
class NSImageView : public QWidget {
public:
    explicit NSImageView(QWidget* parent = nullptr) : QWidget(parent) {}

    void SetImage(const QIcon& image) {
        image_ = image;
        update();
    }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QIcon image_;
};

} // namespace Velmora
