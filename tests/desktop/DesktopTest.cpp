#include "desktop/DesktopTest.h"

#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/PlainRules.h"

namespace Velmora {

void OpenNewAccount() {
    Await(Dbs::Options().UnpersistFromFile());
    Env::Init(Dbs::Options().SafeActiveAccountDirName());
    Await(Dbs::Admin().UnpersistFromFile());
    Await(Dbs::UnpersistFromFileAsync());
    AllowPlainFields();
}

} // namespace Velmora
