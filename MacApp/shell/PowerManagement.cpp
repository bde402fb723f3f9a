/*
 * Asks logind over D-Bus for a sleep lock or a shutdown. Both requests pass through
 * CallLoginManager to the coroutine SendAsync, which connects, sends the call and hands the
 * answer, or an error message, to the caller's handler. The lock may arrive after its need has
 * passed, so the handler checks the count of PreventSleep calls before keeping it.
 */
#include "shell/PowerManagement.h"

#include "appkit/Guard.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"

#include <QDBusPendingCallWatcher>
#include <QPointer>

#include <unistd.h>

namespace Velmora {

void PowerManagement::PreventSleep(const QString& reason) {
    if (++preventSleepCount_ > 1)
        return;
    // Block "sleep" as well as "idle". Most desktops detect themselves that the computer is idle, and respect only a
    // lock of "sleep".
    CallLoginManager("Inhibit", {"idle:sleep", "Velmora", reason, "block"}, [this](const QDBusMessage& answer) {
        if (answer.type() == QDBusMessage::ErrorMessage)
            return VL::ReportAppEvent(AppEvent::SleepNotPrevented, nullptr, answer.errorName());
        const auto lock = answer.arguments().value(0).value<QDBusUnixFileDescriptor>();
        // If AllowSleep has already brought the count back to 0, the descriptor isn't stored. It
        // closes with its last copy, so the computer may sleep.
        if (!lock.isValid())
            VL::ReportAppEvent(AppEvent::PreventSleepFailed,
                               std::make_exception_ptr(Exception("No lock in the answer")));
        else if (preventSleepCount_ > 0)
            sleepLock_ = lock;
    });
}

void PowerManagement::AllowSleep() {
    // Lower the count even if no lock has arrived, because the handler in PreventSleep relies on
    // it. With two users, the first call goes from 2 to 1 and returns, and the second reaches 0
    // and closes the lock.
    if (preventSleepCount_ == 0 || --preventSleepCount_ > 0 || !sleepLock_.isValid())
        return;
    if (::close(std::exchange(sleepLock_, {}).takeFileDescriptor()) != 0)
        VL::ReportAppEvent(AppEvent::AllowSleepFailed, std::make_exception_ptr(Exception(qt_error_string())));
}

void PowerManagement::ShutDownComputer() {
    constexpr bool mayAskForPassword = true;
    CallLoginManager("PowerOff", {mayAskForPassword}, [](const QDBusMessage& answer) {
        if (answer.type() != QDBusMessage::ErrorMessage)
            return;
        Env::Platform().Log("Not shut down: " + answer.errorMessage());
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::ShutdownRefused), AlertStyle::Warning);
    });
}

void PowerManagement::CallLoginManager(const QString& method, const QVariantList& arguments, AnswerHandler onAnswer) {
    auto call = QDBusMessage::createMethodCall("org.freedesktop.login1", "/org/freedesktop/login1",
                                               "org.freedesktop.login1.Manager", method);
    call.setArguments(arguments);
    Forget(SendAsync(call, std::move(onAnswer)));
}

Task<> PowerManagement::SendAsync(QDBusMessage call, AnswerHandler onAnswer) {
    // This object may be destroyed while the coroutine is suspended. The local copies outlive it,
    // so check `alive` after each `co_await` before using a member.
    const QPointer<QObject> alive = &callOwner_;
    const auto mutex = connectionMutex_;
    const auto lock = co_await mutex->LockAsync();
    if (!alive)
        co_return;
    const auto bus = co_await OnPool(connectToBus_);
    if (!alive)
        co_return;
    if (!bus.isConnected())
        co_return onAnswer(QDBusMessage::createError(QDBusError::Disconnected, "There is no system bus"));
    // The mutex is held until the call is sent, not until its answer arrives.
    auto* watcher = new QDBusPendingCallWatcher(bus.asyncCall(call), &callOwner_);
    ConnectCatchingExceptions(watcher, &QDBusPendingCallWatcher::finished, watcher,
                              [watcher, onAnswer = std::move(onAnswer)] {
                                  watcher->deleteLater();
                                  onAnswer(watcher->reply());
                              });
}

} // namespace Velmora
