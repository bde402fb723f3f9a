/*
 * Fills the maintenance part of the preferences and runs its commands. The commands that reset,
 * delete or import data count the click, ask the user to confirm, and then change the stored
 * settings or data. An import sets flags in the admin settings and starts a sync. The sync and the
 * deletion are coroutines that their callers don't wait for, so they have to cope with preferences
 * that were closed in the meantime.
 */
#include "viewmodels/MaintenanceVM.h"

#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "portal/KRTAuth.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_Sync.h"
#include "viewmodels/AccountSelectVM.h"

namespace Velmora {

namespace {

// Callers count the click before they ask, and this function counts the confirmation. A cancelled
// question therefore leaves just the first count.
bool UserConfirms(const QString& question, UIEvent confirmationEvent, Phrase button = Phrase::OK) {
    if (!Env::Platform().UserConfirmsDialog(question, button, Phrase::Cancel, Phrase::Attention))
        return false;
    Dbs::Admin().CountUse(confirmationEvent);
    return true;
}

// Callers hand this task to Forget and raise Done right afterwards. So it uses no view model, and
// it catches a failed sync itself to report it under the event of the command that started it.
Task<> SyncAndReport(AppEvent failureEvent) {
    try {
        co_await Macros::Sync().StartAsync();
    } catch (const std::exception&) {
        VL::ReportAppEvent(failureEvent, std::current_exception());
    }
}

} // namespace

// The handlers capture `this`, so their connections are kept in listeners_, which OnUnload clears.
// Texts that depend on the current data are set in ModelToView instead.
void MaintenanceVM::OnLoad() {
    ui_.dataFolder.SetText(Env::DataPath());
    ui_.openDataFolder.SetText(Env::rsc(Phrase::ShowFolder));
    ui_.clearPreferences.SetText(Env::rsc(Phrase::ResetPreferences) + Literals::Ellipsis.toString());
    ui_.clearLocalDbs.SetText(Env::rsc(Phrase::DeleteLocalData) + Literals::Ellipsis.toString());
    ui_.importPortfolio.SetText(Env::rsc(Phrase::ImportPortfolio));
    listeners_.emplace_back(ui_.openDataFolder.Clicked.connect([] {
        Dbs::Admin().CountUse(UIEvent::OpenDataFolder);
        Env::Platform().ShowInOS(Env::DataPath());
    }));
    listeners_.emplace_back(ui_.clearPreferences.Clicked.connect([this] { ClearPreferences_Clicked(); }));
    listeners_.emplace_back(ui_.clearLocalDbs.Clicked.connect([this] { ClearLocalDbs_Clicked(); }));
    listeners_.emplace_back(ui_.importPortfolio.Clicked.connect([this] { ImportPortfolio_Clicked(); }));
}

void MaintenanceVM::ModelToView() {
    const auto& environment = Env::Current();
    const QString ids = Env::rsc(Phrase::SystemDetails, GuidTools::ToBase64(Dbs::Options().Data().InstallID),
                                 GuidTools::ToBase64(Dbs::Admin().Data().AccountID));
    // This form of arg() replaces all four markers in one pass, so a percent sign in the system's
    // name can't be taken for another marker. qVersion() returns the version of Qt that is
    // running, not the one used for building.
    ui_.systemInfo.SetText(
        QStringLiteral("%1, %2, Qt %3\n%4").arg(environment.PlatformName, environment.OsVersion, qVersion(), ids));
    ui_.portfolioImported.SetText(Macro_GetPortfolio::ImportNeeded() ? Literals::MissingValue.toString()
                                                                     : Env::rsc(Phrase::OK));
}

void MaintenanceVM::ClearPreferences_Clicked() {
    Dbs::Admin().CountUse(UIEvent::ClearPreferences);
    if (!UserConfirms(Env::rsc(Phrase::AskResetPreferencesOfAccount, AccountSelectVM::GetOpenAccountName()),
                      UIEvent::ClearPreferencesConfirmed, Phrase::ResetPreferences))
        return;
    Dbs::Options().Reset();
    Dbs::Admin().Reset();
    // The reset has also deleted the portal's rules for fields, so the lists must check the assets for errors again.
    Dbs::Assets().NotifyReset(false);
    // WasReset comes before Done, so that its handlers run before the preferences are asked to
    // close.
    WasReset();
    Done();
}

void MaintenanceVM::ClearLocalDbs_Clicked() {
    Dbs::Admin().CountUse(UIEvent::ClearDatabases);
    if (!UserConfirms(Env::rsc(Phrase::AskDeleteDataOfAccount, AccountSelectVM::GetOpenAccountName()),
                      UIEvent::ClearDatabasesConfirmed, Phrase::Delete))
        return;
    // The deletion can go on after this method has returned. The disabled button keeps a second
    // click from starting another one.
    ui_.clearLocalDbs.SetEnabled(false);
    Forget(DeleteLocalData(lifetimeGuard_));
}

Task<> MaintenanceVM::DeleteLocalData(std::weak_ptr<void> preferencesLifetime) {
    const QString error = co_await Dbs::DeleteAll();
    // DeleteAll has deleted the sign-in, too. But while the operations were stopping, a request may have got a new
    // token for the portal. Forget this token.
    KRTAuth::InvalidateAuthToken();
    // An error doesn't end the method. After the alert, the preferences are still refreshed and
    // closed.
    if (!error.isEmpty())
        Env::Platform().ShowAlertDialog(error, AlertStyle::Warning);
    // The view model may have been destroyed during the co_await. The steps above need only static
    // functions and local values, but the events below are members.
    if (preferencesLifetime.expired())
        co_return;
    WasReset();
    Done();
}

// True tells the caller to stop. The user has then seen the alert, and Done has been raised.
bool MaintenanceVM::AlertIfSyncing() {
    if (!Macros::Sync().Running())
        return false;
    Env::Platform().ShowAlertDialog(Env::rsc(Phrase::SyncIsRunning), AlertStyle::Warning);
    Done();
    return true;
}

void MaintenanceVM::ImportPortfolio_Clicked() {
    Dbs::Admin().CountUse(UIEvent::ImportPortfolio);
    const QString question = Env::rsc(Phrase::AskSyncAndImport, Env::rsc(Phrase::PortfolioToImport));
    // The running sync is checked first, so that the user isn't asked to confirm an import that
    // won't be started.
    if (AlertIfSyncing() || !UserConfirms(question, UIEvent::ImportPortfolioConfirmed))
        return;
    // The flags must be stored before the sync starts, because they are the only way in which this
    // method tells it what to import.
    Dbs::Admin().Change([](AdminFields& f) {
        f.Flags.Set(AdminFlag::FullSyncRequested, true);
        f.Flags.Set(AdminFlag::ImportFullPortfolio, true);
    });
    Forget(SyncAndReport(AppEvent::ImportPortfolioFailed));
    Done();
}

void MaintenanceVM::DeleteV2Data_Clicked() {
    Dbs::Admin().CountUse(UIEvent::DeleteOldData);
    const bool imported = Dbs::Admin().Data().V2DataImportedOn.has_value();
    if (UserConfirms(Env::rsc(imported ? Phrase::AskDeleteImportedOlderData : Phrase::AskDeleteUnimportedOlderData),
                     UIEvent::DeleteOldDataConfirmed, Phrase::Delete))
        Forget(Dbs::DeleteAllV2());
}

void MaintenanceVM::ImportV2DataNow_Clicked() {
    Dbs::Admin().CountUse(UIEvent::ImportOldData);
    const QString question = Env::rsc(Phrase::AskSyncAndImport, Env::rsc(Phrase::OlderDataToImport));
    if (AlertIfSyncing() || !UserConfirms(question, UIEvent::ImportOldDataConfirmed))
        return;
    // Clearing the import date also affects DeleteV2Data_Clicked: until a new date is set, it asks
    // the question for data that wasn't imported.
    Dbs::Admin().Change([](AdminFields& f) {
        f.V2DataImportedOn.reset();
        f.Flags.Set(AdminFlag::AllowV2Import, true);
    });
    Forget(SyncAndReport(AppEvent::ImportOldDataFailed));
    Done();
}

} // namespace Velmora
