#pragma once

#include "appkit/NSLabel.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "dialogs/DialogController.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"

#include <QAbstractButton>

namespace Velmora {

/// A test of one dialog at a time, whose controls go by their names.
class DialogTest : public DesktopTest {
protected:
    template <typename Controller, typename... Args>
    void Open(const Args&... args) {
        dialog_.reset();
        dialog_ = std::make_unique<Controller>(args...);
        Window().show();
        ProcessDueEvents();
    }

    QDialog& Window() { return dialog_->Window(); }

    QAbstractButton& Button(const char* name) { return Find<QAbstractButton>(Window(), name); }

    QString Text(const char* name) { return Find<NSLabel>(Window(), name).text(); }

    void Click(std::initializer_list<const char*> names) {
        for (const char* name : names)
            QTest::keyClick(&Button(name), Qt::Key_Space);
    }

    /// Presses Return, and waits until the dialog has done its work.
    bool Confirm() {
        QTest::keyClick(&Window(), Qt::Key_Return);
        return RunUntil([this] { return !Window().isVisible(); });
    }

    static quint32 GetUseCount(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }

    std::unique_ptr<DialogController> dialog_;
};

} // namespace Velmora
