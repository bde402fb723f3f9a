#include "operations/Macro_RecalcStatements.h"

#include "agency/Sales.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

namespace Velmora {

void Macro_RecalcStatements::RequestIfNeeded() {
    if (Dbs::Admin().Data().Flags.Is(AdminFlag::RecalcStatements))
        Forget(RequestAsync());
}

Task<> Macro_RecalcStatements::RequestAsync() {
    if (Running())
        co_return;
    const Run run(*this);
    std::exception_ptr failure;
    try {
        co_await Dbs::Sales().RecalcStatements();
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure)
        VL::ReportAppEvent(AppEvent::StatementTotalsFailed, failure);
    else
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::RecalcStatements, false); });
}

} // namespace Velmora
