#pragma once

#include "appkit/NSButton.h"

namespace Velmora {

/// A button that shows only its icon, without a frame or background.
class NSVLImageView : public NSButton {
    Q_OBJECT

public:
    explicit NSVLImageView(QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};

} // namespace Velmora
