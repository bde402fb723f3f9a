#pragma once

#include "StandIn/services/SimulatedLibrary.h"

namespace Velmora {

class SimulatedAccounting;

/// Returns the royalty statement of a month, as the agency's accounting writes it. It contains sales of the works that
/// were on sale before this month. The sales are random, but the same arguments always lead to the same file.
QByteArray MakeRoyaltyStatement(const SimulatedAccounting& accounting, const PortalAccount& account,
                                const std::vector<PublishedWork>& portfolio, QDate month);

} // namespace Velmora
