#pragma once

#include "StandIn/services/Library.h"

namespace Velmora {

class Accounting;

/// The file of a month's royalty statement as the accounting writes it, with sales of those works that were on sale by
/// then. The same arguments give the same file.
QByteArray MakeRoyaltyStatement(const Accounting& accounting, const PortalAccount& account,
                                const std::vector<PublishedWork>& portfolio, QDate month);

} // namespace Velmora
