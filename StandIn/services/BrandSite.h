#pragma once

#include "StandIn/services/Library.h"

namespace Velmora {

/// The web site of one of the agency's brands: pages and thumbnails for everybody, and what its own scripts ask for.
class BrandSite : public AgencyService {
public:
    BrandSite(AgencyServer& server, AgencySite brand) : server_(server), brand_(brand) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    AgencyAnswer AnswerAsQuarrin(const AgencyRequest& request, const QString& path);
    AgencyAnswer AnswerAsLumbre(const AgencyRequest& request, const QString& path);
    QJsonObject MakeDetails(const PublishedWork& work);

    /// By its master ID or, on the second brand's site, by its number there. Throws a Refusal when there is none.
    PublishedWork GetWork(const QString& id);

    AgencyServer& server_;
    const AgencySite brand_;
};

} // namespace Velmora
