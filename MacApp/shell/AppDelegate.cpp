#include "shell/AppDelegate.h"

#include "appkit/Theme.h"
#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Options.h"
#include "shell/MacPlatform.h"
#include "shell/MainWindowController.h"

#include <QApplication>
#include <QDir>
#include <QStandardPaths>

namespace Velmora {

namespace {

AppDelegate* instance = nullptr;

} // namespace

AppDelegate::AppDelegate() {
    instance = this;
    auto& here = Env::Current();
    here.PlatformName = QStringLiteral("Linux");
    here.OsVersion = QSysInfo::prettyProductName();
    here.SoftVersion = QVersionNumber::fromString(QStringLiteral(VELMORA_VERSION));
    here.ResourcePath = QDir::cleanPath(QApplication::applicationDirPath() + "/../share/velmora");
    here.RootPath = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    here.Platform = std::make_shared<MacPlatform>();
}

AppDelegate::~AppDelegate() {
    window_.reset();
    instance = nullptr;
}

bool AppDelegate::WillFinishLaunching() {
    QDir().mkpath(Env::DataPath());
    lock_.emplace(Env::DataPath() + "/velmora.lock");
    // However long it runs, it holds the lock until it ends.
    lock_->setStaleLockTime(0);
    if (lock_->tryLock() || lock_->error() != QLockFile::LockFailedError)
        return true;
    Env::Platform().ShowAlertDialog(Env::SoftName() + " is already running.", AlertStyle::Critical);
    return false;
}

void AppDelegate::DidFinishLaunching() {
    QObject::connect(qApp, &QApplication::lastWindowClosed, &Terminate);
    Forget(DidFinishLaunchingAsync());
}

Task<> AppDelegate::DidFinishLaunchingAsync() {
    co_await Dbs::Options().UnpersistFromFile();
    Refs::Phrases().Load(Dbs::Options().Data().UILanguage);
    window_ = std::make_unique<MainWindowController>();
    window_->Window().show();
    window_->Activate();
}

void AppDelegate::Terminate() {
    Forget(instance->WillTerminate());
}

Task<> AppDelegate::WillTerminate() {
    if (std::exchange(terminating_, true))
        co_return;
    co_await Dbs::Options().PersistToFile();
    QApplication::quit();
}

} // namespace Velmora
