#pragma once

#include "appkit/Clicks.h"

#include <QApplication>

namespace Velmora {

/// The application object. Whatever is thrown while an event is handled ends here (see OnGuardedFailure).
class NSApplication final : public QApplication {
public:
    NSApplication(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;

private:
    Clicks clicks_;
};

} // namespace Velmora
