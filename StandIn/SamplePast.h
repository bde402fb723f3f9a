#pragma once

#include <QString>

namespace Velmora {

class AgencyServer;

/// Gives the contributors of both sites a working life to come back to: a portfolio of real photos, batches with
/// their reviews, boards, briefs, and three years of royalty statements. The server must have a folder. What the portal
/// keeps there is made only once; the statements are written to `statementsFolder` for the user to drop on the window.
void AddSamplePortfolio(AgencyServer& server, const QString& statementsFolder);

} // namespace Velmora
