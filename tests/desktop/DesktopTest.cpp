/*
 * Loads the saved state in a fixed order. The options come first, because Env::Init needs the
 * account folder's name from them.
 */
#include "desktop/DesktopTest.h"

#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/CommonFieldRules.h"

namespace Velmora {

void OpenAccount() {
    WaitFor(Dbs::Options().UnpersistFromFile());
    Env::Init(Dbs::Options().SafeActiveAccountDirName());
    WaitFor(Dbs::Admin().UnpersistFromFile());
    WaitFor(Dbs::UnpersistFromFileAsync());
    AllowCommonFields();
}

} // namespace Velmora
