#include "support/TestWorld.h"

#include "base/FailureHandler.h"
#include "base/ThreadPool.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/IPlatform.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"

#include <QUrl>

namespace Velmora {

namespace {

/// Changes all addresses to port 0, where no server can listen. At their usual ports, the program might reach a
/// stand-in that a developer has started with `./run`.
struct AddressDisabler {
    AddressDisabler& operator()(const char*, QString& address) {
        if (QUrl url(address); url.port() > 0) {
            url.setPort(0);
            address = url.toString();
        }
        return *this;
    }
};

} // namespace

void TestPlatform::InvokeOnMainThread(std::function<void()> action) {
    if (IsMainThread())
        action();
    else
        PostToMainThread(std::move(action));
}

void TestPlatform::ShowAlertDialog(const QString& message, AlertStyle style, const QString& button) {
    Q_UNUSED(style);
    Q_UNUSED(button);
    alerts << message;
}

bool TestPlatform::UserConfirmsDialog(const QString& message, Phrase confirm, Phrase cancel, Phrase heading) {
    Q_UNUSED(confirm);
    Q_UNUSED(cancel);
    Q_UNUSED(heading);
    questions << message;
    if (answers.empty())
        return false;
    const bool answer = answers.front();
    answers.pop_front();
    return answer;
}

void TestPlatform::ShowConfigFormIfNeeded() {
    if (Dbs::Admin().MemberConfigNeeded())
        DoPreferences({});
}

TestWorld::TestWorld()
    : onReported_(VL::Reported.connect([this](AppEvent event, auto&&...) { events_.push_back(event); })) {
    SetFailureHandler(VL::ReportFailureToBackend);
    auto& environment = Env::Current();
    environment = {};
    environment.RootPath = folder_.path();
    environment.ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    environment.PlatformName = "Linux";
    environment.OsVersion = "Test 1.0";
    environment.SoftVersion = QVersionNumber{1, 0, 0, 0};
    environment.Platform = platform_;
    // Make all services unreachable. Tests that need them start a stand-in of their own.
    Deployment::SetCurrent(std::nullopt);
    auto deployment = Deployment::Current();
    AddressDisabler disabler;
    deployment.addresses.Fields(disabler);
    deployment.addresses.Backend.clear();
    Deployment::SetCurrent(deployment);
    Dbs::Close();
}

void TestWorld::WaitForPoolWork() {
    // When work on the pool has finished, its caller continues on the main thread and may start more work. So wait
    // several times.
    for (int round = 0; round < 8; ++round) {
        ThreadPool::WaitForDone();
        ProcessDueEvents();
    }
    // The last round may have started work, too. It must not run on while the process exits and destroys its objects.
    ThreadPool::WaitForDone();
}

TestWorld::~TestWorld() {
    WaitForPoolWork();
    Singletons::DestroyAll();
    Deployment::SetCurrent(std::nullopt);
    Dbs::Close();
    Env::Current() = {};
}

} // namespace Velmora
