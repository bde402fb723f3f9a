#pragma once

#include "appkit/NSLabel.h"

#include <QProgressBar>

namespace Velmora {

/// A strip at the bottom of a window that shows the progress of an import or upload.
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
