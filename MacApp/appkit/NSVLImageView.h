#pragma once

#include "appkit/NSImageView.h"
#include "base/Event.h"

namespace Velmora {

/// An icon that can be clicked.
class NSVLImageView : public NSImageView {
public:
    explicit NSVLImageView(QWidget* parent = nullptr) : NSImageView(parent) {}

    Event<> Clicked;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
};

} // namespace Velmora
