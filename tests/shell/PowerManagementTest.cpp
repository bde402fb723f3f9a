#include "shell/PowerManagement.h"

#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QProcess>
#include <gmock/gmock.h>

#include <poll.h>
#include <unistd.h>

namespace Velmora {
namespace {

using testing::ElementsAre;

/// Simulates the system's login manager. Its locks are pipes, so it notices when the program closes one.
class LoginManager : public QDBusVirtualObject {
public:
    ~LoginManager() override {
        for (const int lock : locks)
            close(lock);
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override {
        calls << call.interface() + '.' + call.member() + '(' + call.signature() + ')';
        if (refuses)
            return bus.send(call.createErrorReply(QDBusError::AccessDenied, "No"));
        if (call.member() != "Inhibit")
            return bus.send(call.createReply());
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        locks.push_back(ends[0]);
        const QDBusUnixFileDescriptor lock(ends[1]);
        close(ends[1]);
        return bus.send(call.createReply(QVariant::fromValue(lock)));
    }

    int CountHeldLocks() const {
        return int(std::ranges::count_if(locks, [](int lock) {
            pollfd end{.fd = lock, .events = POLLIN, .revents = 0};
            return poll(&end, 1, 0) == 0;
        }));
    }

    QStringList calls;
    std::vector<int> locks;
    bool refuses = false;
};

/// Starts a D-Bus daemon for the test, with a simulated login manager.
class PowerManagementTest : public TestWorld {
protected:
    void SetUp() override {
        daemon_.start("dbus-daemon",
                      {"--session", "--nofork", "--print-address", "--address=unix:dir=" + GetTempPath()});
        ASSERT_TRUE(RunUntil([&] { return daemon_.canReadLine(); }));
        address_ = QString::fromUtf8(daemon_.readLine()).trimmed();
        auto bus = QDBusConnection::connectToBus(address_, "manager");
        ASSERT_TRUE(bus.registerVirtualObject("/org/freedesktop/login1", &manager_));
        ASSERT_TRUE(bus.registerService("org.freedesktop.login1"));
    }

    ~PowerManagementTest() override {
        QDBusConnection::disconnectFromBus("manager");
        QDBusConnection::disconnectFromBus("program");
        daemon_.kill();
        daemon_.waitForFinished();
    }

    /// Waits until all earlier calls have been answered. Answers arrive in the order of the calls, so it makes another
    /// call and waits for that one.
    void WaitForAnswers() {
        const auto alerts = Platform().alerts.size();
        const auto calls = manager_.calls.size();
        manager_.refuses = true;
        power_.ShutDownComputer();
        ASSERT_TRUE(RunUntil([&] { return Platform().alerts.size() > alerts; }));
        manager_.refuses = false;
        manager_.calls.resize(calls);
    }

    QProcess daemon_;
    QString address_;
    LoginManager manager_;
    PowerManagement power_{[this] { return QDBusConnection::connectToBus(address_, "program"); }};
};

TEST_F(PowerManagementTest, TheComputerStaysAwakeUntilEveryOperationHasAllowedSleep) {
    // The program holds one lock of the system's login manager as long as any operation needs it.
    power_.PreventSleep("Upload");
    power_.PreventSleep("Sync");
    ASSERT_TRUE(RunUntil([&] { return !manager_.locks.empty(); }));
    power_.AllowSleep();
    WaitForAnswers();
    EXPECT_EQ(manager_.CountHeldLocks(), 1);
    power_.AllowSleep();
    EXPECT_TRUE(RunUntil([&] { return manager_.CountHeldLocks() == 0; }));
    EXPECT_THAT(manager_.calls, ElementsAre("org.freedesktop.login1.Manager.Inhibit(ssss)"))
        << "the program has requested more than one lock";
}

TEST_F(PowerManagementTest, AllowingSleepWithoutHavingPreventedItDoesNotCount) {
    power_.AllowSleep();
    power_.PreventSleep("Upload");
    ASSERT_TRUE(RunUntil([&] { return !manager_.locks.empty(); }));
    WaitForAnswers();
    EXPECT_EQ(manager_.CountHeldLocks(), 1);
}

TEST_F(PowerManagementTest, ASleepLockThatArrivesAfterTheOperationIsReleasedAtOnce) {
    // Both calls return before the login manager has answered the first one.
    power_.PreventSleep("Upload");
    power_.AllowSleep();
    EXPECT_TRUE(RunUntil([&] { return !manager_.locks.empty() && manager_.CountHeldLocks() == 0; }));
}

TEST_F(PowerManagementTest, ABusThatDoesNotRespondDoesNotBlockTheCaller) {
    // Connecting to the bus takes until the test sets this value. If a call waited for the connection, this test would
    // never end.
    std::promise<void> connected;
    PowerManagement power([waiting = connected.get_future().share()] {
        waiting.wait();
        return QDBusConnection("none");
    });
    power.PreventSleep("Upload");
    power.AllowSleep();
    connected.set_value();
    EXPECT_TRUE(RunUntil([&] { return CountEvents(AppEvent::SleepNotPrevented) == 1; }));
}

TEST_F(PowerManagementTest, ShutdownCallsTheLoginManager) {
    power_.ShutDownComputer();
    ASSERT_TRUE(RunUntil([&] { return !manager_.calls.isEmpty(); }));
    EXPECT_THAT(manager_.calls, ElementsAre("org.freedesktop.login1.Manager.PowerOff(b)"));
}

TEST_F(PowerManagementTest, AnAlertSaysThatTheComputerCannotBeShutDownButNotThatItMayFallAsleep) {
    // The login manager refuses both requests.
    manager_.refuses = true;
    power_.PreventSleep("Upload");
    power_.ShutDownComputer();
    ASSERT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); }));
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(CountEvents(AppEvent::SleepNotPrevented), 1) << "the first refusal wasn't reported to the backend";
}

} // namespace
} // namespace Velmora
