#pragma once

#include "StandIn/services/Library.h"

namespace Velmora {

/// The file of a month's royalty statement, with sales of those works that were on sale by then. The same arguments
/// give the same file.
QByteArray MakeRoyalties(const PortalAccount& account, const std::vector<Published>& portfolio, QDate month);

} // namespace Velmora
