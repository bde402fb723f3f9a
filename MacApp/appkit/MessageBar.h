#pragma once

#include <QFrame>

namespace Velmora {

class NSLabel;

/// A strip across a window that shows a problem until it is solved. While its text is empty, the strip is hidden.
class MessageBar : public QFrame {
public:
    explicit MessageBar(QWidget* parent = nullptr);

    void SetText(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    NSLabel* text_;
};

} // namespace Velmora
