/*
 * Connects the sync page to the rest of the app: SyncPreview builds its HTML, changes of the
 * thumbnail download or of the credentials update it, and clicks on its links arrive as text
 * commands.
 */
#include "previews/SyncPreviewVM.h"

#include "grids/AssetGrid.h"
#include "operations/Macros.h"
#include "previews/SyncPreview.h"
#include "runtime/AppEvent.h"
#include "settings/Admin.h"
#include "settings/ViewSections.h"
#include "sync/Macro_DownloadAssetThumbs.h"

namespace Velmora {

SyncPreviewVM::SyncPreviewVM(const Controls& controls) : PreviewPaneVM(ViewSectionID::SyncHistory, controls) {}

void SyncPreviewVM::ConnectToChanges() {
    UpdateOn(Macros::DownloadAssetThumbs().ActionChanged);
    // CredentialsChanged is also raised when the user deletes the local data. The page must then no longer show this
    // data.
    UpdateOn(Dbs::Admin().CredentialsChanged);
}

Task<Html> SyncPreviewVM::CreateHTML() {
    return SyncPreview::AppendHTML(Mode());
}

// The argument matters only for GoToBatch, which hands it to the grid's command. A text that
// matches neither command does nothing.
void SyncPreviewVM::ExecAction(const QString& action, const QString& argument) {
    if (action == Enum<AssetGridCommand>::GetName(AssetGridCommand::GoToBatch)) {
        AssetGrid::CommandExec(AssetGridCommand::GoToBatch, {}, argument);
    } else if (action == StatisticsAction) {
        Dbs::Admin().CountUse(UIEvent::SyncPreviewAction);
        Env::Platform().GoToUISection(UISection::Stats);
    }
}

AppEvent SyncPreviewVM::GetPageFailureEvent() const {
    return AppEvent::SyncPreviewFailed;
}

} // namespace Velmora
