#pragma once

#include <QFrame>

namespace Velmora {

class NSLabel;

/// A strip across a window that tells what is wrong for as long as it is. Without a text it isn't there.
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
