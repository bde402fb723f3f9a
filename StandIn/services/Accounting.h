#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <array>
#include <map>

namespace Velmora {

class AgencyServer;

/// The agency's accounting service. It lets in who has a session of the portal's web site, or knows its password.
class Accounting : public AgencyService {
public:
    static constexpr char Password[] = "ledger";

    /// How it writes its statements.
    struct ServiceOptions {
        /// Contract IDs have six digits: 004711.
        bool padsContractIDs = false;
        /// The columns of the assets' types and of exclusivity are missing.
        bool omitsTypeColumns = false;
    } options;

    /// Each contributor has one.
    QString ContractID(AgencySite site) const {
        return (options.padsContractIDs ? "00" : QString()) + (site == AgencySite::Lumbre ? "4711" : "4712");
    }

    /// What it knows of a contributor.
    struct ContributorData {
        /// The files of the royalty statements, by the first day of their month.
        std::map<QDate, QByteArray> statements = {};
        /// This year's downloads and the rates in percent: of photos, illustrations and videos.
        std::array<int, 3> downloads = {}, royaltyRates = {25, 20, 30};
    };

    explicit Accounting(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    ContributorData& GetContributorData(AgencySite site) { return contributorData_[size_t(site)]; }

private:
    AgencyAnswer SignIn(const AgencyRequest& request);
    AgencyAnswer MakeProfilePage(AgencySite site);
    const QByteArray& GetStatement(AgencySite site, QDate day, const QString& contract);

    AgencyServer& server_;
    std::array<ContributorData, 2> contributorData_;
    /// The session of whoever came with the password.
    const QByteArray cookie_ = "accounting=" + QUuid::createUuid().toByteArray(QUuid::Id128);
};

} // namespace Velmora
