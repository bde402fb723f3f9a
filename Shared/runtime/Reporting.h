#pragma once

#include "runtime/VL.h"

namespace Velmora {

enum class AppEvent;

/// Runs an action, and reports its failure under this event.
template <typename Action>
void Reporting(AppEvent failed, Action action) {
    try {
        action();
    } catch (...) {
        VL::ReportAppEvent(failed, std::current_exception());
    }
}

} // namespace Velmora
