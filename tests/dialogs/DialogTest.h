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

/// The segments of the field "type", which chooses the type of a batch. The last one depends on the account's site.
namespace TypeSegment {
inline constexpr int Photo = 0, EditorialPhoto = 1, Video = 2;
inline constexpr int LumbreIllustration = 3, QuarrinEditorialVideo = 3;
} // namespace TypeSegment

/// Tests one dialog at a time. Its functions find widgets by the names that these have in the Qt Designer form.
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

    /// Returns how often the user has used this function of the program.
    static quint32 GetUseCount(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }

    std::unique_ptr<DialogController> dialog_;
};

} // namespace Velmora
