#include "backend/VL.h"

#include "base/Task.h"

namespace Velmora {

Event<AppEvent, std::exception_ptr, QString> VL::Reported;

void VL::ReportAppEvent(AppEvent type, std::exception_ptr failure, QString content) {
    if (!IsMainThread()) {
        PostToMainThread([=] { ReportAppEvent(type, failure, content); });
        return;
    }
    Reported(type, failure, content);
}

} // namespace Velmora
