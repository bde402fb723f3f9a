#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

namespace Velmora {

class SimulatedAgency;
class SimulatedPortal;

/// The portal's web site. The program reads some data there with a session cookie, and opens some pages in the user's
/// browser.
class SimulatedPortalWebSite {
public:
    SimulatedPortalWebSite(SimulatedAgency& server, SimulatedPortal& portal) : server_(server), portal_(portal) {}

    AgencyAnswer Answer(const AgencyRequest& request);

    std::optional<AgencySite> FindSignedInSite(const AgencyRequest& request) const;

    void EndSessions() { sessions_.clear(); }

private:
    AgencyAnswer ShowSignInPage();
    AgencyAnswer SignIn(const AgencyRequest& request);
    AgencyAnswer RedirectToSignInPage() const;
    QJsonObject GetRecentActivity(AgencySite site, const AgencyRequest& request);
    AgencyAnswer ListContributionsWithRelease(AgencySite site, const QString& releaseID);
    AgencyAnswer ShowPage(const QString& path);

    SimulatedAgency& server_;
    SimulatedPortal& portal_;
    /// Each sign-in form contains two random hidden values, and the client must send both back. This maps the first to
    /// the second.
    QHash<QString, QString> hiddenFormValues_;
    QHash<QString, AgencySite> sessions_;
};

} // namespace Velmora
