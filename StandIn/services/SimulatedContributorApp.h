#pragma once

#include "StandIn/AgencyMessages.h"

#include <QJsonObject>

namespace Velmora {

class SimulatedAgency;
struct FeedBrief;

/// The server of the agency's app for contributors (CONT). It returns the contributor's rewards, and the briefs.
/// Clients must be signed in on the portal's web site. Otherwise, the server redirects them to the page for the
/// sign-in.
class SimulatedContributorApp : public SimulatedService {
public:
    /// The contributor's reward points and levels, in the format of the server's answer. Tests can change them.
    QJsonObject member = {{"creative_brief_points", 120},
                          {"custom_brief_points", 40},
                          {"reward_level", 2},
                          {"future_reward_level", 3},
                          {"extra_points", 15}};

    explicit SimulatedContributorApp(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    QJsonArray FindBriefs(const std::function<bool(const FeedBrief&)>& isWanted);

    SimulatedAgency& server_;
};

} // namespace Velmora
