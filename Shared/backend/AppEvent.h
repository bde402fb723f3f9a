#pragma once

namespace Velmora {

/// The numbered events that the program reports to its maker: from 1000 failures of an operation, from 2000 failures
/// of the program itself, from 4000 information. The numbers are the backend's; keep them in order.
enum class AppEvent {
    SaveFailed = 1016,
    RecordDamaged = 1100,
    UnknownUIEvent = 1175,
    RecordsRefused = 1197,
};

} // namespace Velmora
