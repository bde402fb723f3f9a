#include "operations/Macro_UpdateRuntime.h"

#include "backend/RuntimeItems.h"
#include "runtime/Singleton.h"

namespace Velmora {

void Macro_UpdateRuntime::Request() {
    if (!Running())
        Forget(RequestAsync());
}

Task<> Macro_UpdateRuntime::RequestAsync() {
    const Run run(*this);
    co_await Singleton<RuntimeItems>::Instance().DownloadMissingItemsAsync(run.Token());
}

} // namespace Velmora
