#pragma once

#include "appkit/NSLabel.h"

#include <QProgressBar>

namespace Velmora {

/// A strip along the lower edge of a window that shows how far some work has come.
class StatusStrip : public QFrame {
public:
    explicit StatusStrip(QWidget* parent = nullptr);

    NSLabel& ActionLabel() { return *action_; }

    QProgressBar& ProgressBar() { return *progress_; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    NSLabel* action_;
    QProgressBar* progress_;
};

} // namespace Velmora
