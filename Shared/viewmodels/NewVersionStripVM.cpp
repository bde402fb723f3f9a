/*
 * Shows or hides an update button as the latest known version changes, and starts the update when
 * the user clicks it.
 */
#include "viewmodels/NewVersionStripVM.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

namespace Velmora {

void NewVersionStripVM::OnLoad() {
    const auto show = [this] { button_.SetVisible(!Env::SoftIsLatestVersion()); };
    listeners_.emplace_back(button_.Clicked.connect([] {
        Dbs::Admin().CountUse(UIEvent::NewVersion);
        Env::LaunchSoftUpdateAndExit(true);
    }));
    listeners_.emplace_back(VL::LatestSoftVersionChanged.connect(show));
    // The signal reports only later changes, so set the initial visibility here.
    show();
}

void NewVersionStripVM::Localize() {
    button_.SetText(Env::rsc(Phrase::NewVersionAvailable));
}

} // namespace Velmora
