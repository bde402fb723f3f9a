#include "operations/Macro_UpdateRuntime.h"

#include "backend/RuntimeItems.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

constexpr qint64 RetryMs = 600'000;

} // namespace

void Macro_UpdateRuntime::Request() {
    requested_ = true;
    if (!Running())
        Forget(RequestAsync());
}

Task<bool> Macro_UpdateRuntime::HasToolAsync(RuntimeExe tool, std::stop_token stop) {
    const auto& items = Singleton<RuntimeItems>::Instance();
    if (!items.GetExeItem(tool).IsActive())
        Request();
    return items.TestIfValidAsync(tool, stop);
}

Task<bool> Macro_UpdateRuntime::HasVideoToolsAsync(std::stop_token stop) {
    co_return co_await HasToolAsync(RuntimeExe::FFMpeg, stop) && co_await HasToolAsync(RuntimeExe::FFProbe, stop);
}

Task<> Macro_UpdateRuntime::RequestAsync() {
    const Run run(*this);
    try {
        while (std::exchange(requested_, false)) {
            auto& items = Singleton<RuntimeItems>::Instance();
            co_await items.DownloadMissingItemsAsync(run.Token());
            if (run.Token().stop_requested())
                co_return;
            if (!items.HasStoreIndex())
                retryTimer_.Start(RetryMs);
            co_await Macros::LoadTermData().LoadAsync();
        }
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::RuntimeUpdateFailed, std::current_exception());
    }
}

} // namespace Velmora
