/*
 * Shows whether a newer version of the program exists, and launches its update. OnLoad only sets
 * the caption of the beta box and connects the handlers. ModelToView fills in the rest, so it has
 * to run once before the controls show anything useful, and it runs again on each
 * LatestSoftVersionChanged.
 */
#include "viewmodels/UpdateStatusVM.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

void UpdateStatusVM::OnLoad() {
    ui_.checkBeta.SetText(Env::rsc(Phrase::AlsoOfferBetaVersions));
    listeners_.emplace_back(ui_.checkBeta.Changed.connect([this] {
        // Store the option before the notification, so that listeners which read it get the new
        // value.
        Dbs::Options().Change([&](OptionsFields& f) { f.UpdateCheckBeta = ui_.checkBeta.Checked(); });
        VL::NotifyLatestSoftVersionChanged();
    }));
    listeners_.emplace_back(ui_.update.Clicked.connect([] {
        Dbs::Admin().CountUse(UIEvent::LaunchSoftUpdate);
        Env::LaunchSoftUpdateAndExit(false);
    }));
    listeners_.emplace_back(VL::LatestSoftVersionChanged.connect([this] { ModelToView(); }));
}

void UpdateStatusVM::ModelToView() {
    const VL_LatestVersions& latest = Env::Current().LatestVersions;
    // Both the number and the date must be known. With a number but no date, isNewer is false too,
    // so the status is CheckForUpdates and the button is disabled.
    const bool isKnown = !latest.ReleaseVersion.isNull() && latest.ReleaseDate;
    const bool isNewer = isKnown && !Env::SoftIsLatestVersion();
    QString details =
        Env::rsc(Phrase::InstalledVersion, Util::VersionAsVerboseString(Env::Current().SoftVersion)) + u'\n';
    if (isNewer)
        details += Env::rsc(Phrase::VersionReleasedOn, Env::SoftName(),
                            Util::VersionAsVerboseString(Env::LatestReleaseOrBetaVersion()),
                            Util::GetSmartDateString(Env::LatestReleaseOrBetaDate()));
    else if (isKnown)
        details += Env::rsc(Phrase::IsUpToDate, Env::SoftName()) + u' ' + Env::rsc(Phrase::UpdatesCheckedAtStart);
    else
        details += Env::rsc(Phrase::UpdatesCheckedAtStart);
    ui_.status.SetText(Env::rsc(isNewer   ? Phrase::NewVersionAvailable
                                : isKnown ? Phrase::YouHaveLatestVersion
                                          : Phrase::CheckForUpdates));
    ui_.details.SetText(details);

    // This affects only the caption. The click handler makes the same call in both cases.
    const bool canInstall = !Dbs::Options().Is(Switch::SkipManageSoftUpdates) && Env::SoftUpdateIsInstallable();
    ui_.update.SetText(Env::rsc(canInstall ? Phrase::InstallUpdateAndQuit : Phrase::OpenDownloadPageAndQuit));
    ui_.update.SetEnabled(isNewer);
    // Set the box silently, because its Changed handler would store the option and notify again.
    ui_.checkBeta.SetSilentCheckedState(Dbs::Options().Data().UpdateCheckBeta);
}

} // namespace Velmora
