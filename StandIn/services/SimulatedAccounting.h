#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <array>
#include <map>

namespace Velmora {

class SimulatedAgency;

/// The agency's accounting service (TRU). It accepts visitors who are signed in at the portal's web site, or who enter
/// its own password.
class SimulatedAccounting : public SimulatedService {
public:
    static constexpr char Password[] = "ledger";

    /// Things that the real service does only sometimes.
    struct ServiceOptions {
        /// Writes contract IDs with six digits, such as 004711.
        bool padsContractIDs = false;
        /// Leaves the columns AssetType and Exclusive out of the royalty statements.
        bool omitsTypeColumns = false;
    } options;

    /// Returns the ID of the contract between this site's contributor and the agency.
    QString ContractID(AgencySite site) const {
        return (options.padsContractIDs ? "00" : QString()) + (site == AgencySite::Lumbre ? "4711" : "4712");
    }

    /// What the service stores about a contributor.
    struct ContributorData {
        /// The royalty statements, by the first day of their month.
        std::map<QDate, QByteArray> statements = {};
        /// This year's number of downloads and the royalty rates in percent. Both have a value for photos, one for
        /// illustrations and one for videos.
        std::array<int, 3> downloads = {}, royaltyRates = {25, 20, 30};
    };

    explicit SimulatedAccounting(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    ContributorData& GetContributorData(AgencySite site) { return contributorData_[size_t(site)]; }

private:
    AgencyAnswer SignIn(const AgencyRequest& request);
    AgencyAnswer MakeContributorProfilePage(AgencySite site);
    const QByteArray& GetStatement(AgencySite site, QDate day, const QString& contract);

    SimulatedAgency& server_;
    std::array<ContributorData, 2> contributorData_;
    /// The session cookie of all visitors who have entered the password.
    const QByteArray cookie_ = "accounting=" + QUuid::createUuid().toByteArray(QUuid::Id128);
};

} // namespace Velmora
