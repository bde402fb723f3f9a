#include "StandIn/SampleAccount.h"

#include "StandIn/services/SimulatedTokenService.h"
#include "runtime/Env.h"
#include "settings/Admin.h"

#include <QSaveFile>

namespace Velmora {

void MakeSampleAccount() {
    if (!Env::ListAccountDirNames().isEmpty())
        return;
    Env::CreateDataFoldersIfNotExists();
    Admin admin;
    QCoro::waitFor(admin.UnpersistFromFile());
    for (const auto site : {&AdminFields::LUMBRE, &AdminFields::QUARRIN})
        admin.SetCredentials(site, SimulatedTokenService::User, SimulatedTokenService::Password);
    admin.Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncBoards, true); });
    // The usual way of saving reports its errors to the desktop application, which isn't running here. So write the
    // file directly.
    QSaveFile file(admin.CurPath());
    if (!file.open(QIODevice::WriteOnly) || file.write(admin.BeginSave()()) < 0 || !file.commit())
        throw Exception(file.fileName() + ": " + file.errorString());
}

} // namespace Velmora
