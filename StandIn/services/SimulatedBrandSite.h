#pragma once

#include "StandIn/services/SimulatedLibrary.h"

namespace Velmora {

/// The web site of Quarrin or Lumbre. It has pages and thumbnails for everybody, and an API for its own scripts.
class SimulatedBrandSite : public SimulatedService {
public:
    SimulatedBrandSite(SimulatedAgency& server, AgencySite brand) : server_(server), brand_(brand) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    AgencyAnswer AnswerAsQuarrin(const AgencyRequest& request, const QString& path);
    AgencyAnswer AnswerAsLumbre(const AgencyRequest& request, const QString& path);
    QJsonObject MakeDetails(const PublishedWork& work);

    /// Finds a work by its master ID or, on Lumbre's site, also by its Lumbre ID. Throws HttpError if this site doesn't
    /// sell it.
    PublishedWork GetWork(const QString& id);

    SimulatedAgency& server_;
    const AgencySite brand_;
};

} // namespace Velmora
