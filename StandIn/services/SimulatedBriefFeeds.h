#pragma once

#include "StandIn/AgencyMessages.h"

#include <QDateTime>
#include <QJsonObject>

namespace Velmora {

/// A brief, in which the agency requests certain pictures or videos from its contributors.
struct FeedBrief {
    /// If these IDs are empty, SimulatedBriefFeeds::Add assigns them.
    QString id = {}, meID = {};
    QString title = {}, summary = {};
    QStringList needs = {}, regions = {}, keywords = {};
    /// The possible values of `contentTypes`, `tags`, `type` and `models` are in ServiceProtocol::Feed.
    QStringList contentTypes = {"stills"}, tags = {"desktop"};
    QString type = "creative", models = "none";
    int points = 0;
    /// A brief without an end stays open for ever.
    QDateTime start = {}, end = {};
    /// The master IDs of works in the SimulatedLibrary. The first one becomes the picture of the brief.
    QStringList examples = {};
};

class SimulatedAgency;

/// Two services of the agency, called FIR and DO, that send all briefs as JSON. SimulatedPortal and
/// SimulatedContributorApp get their briefs from this class, too.
class SimulatedBriefFeeds : public SimulatedService {
public:
    struct ServiceOptions {
        /// MakeBriefsJsonKeyedByID leaves out the member "id" of each brief. The ID is then only the key of the brief.
        bool omitsIDs = false;
    } options;

    std::vector<FeedBrief> briefs;

    explicit SimulatedBriefFeeds(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    FeedBrief& Add(FeedBrief brief);

    /// Returns all briefs by their IDs: {"briefsById": {"9101": {…}}}. The portal and the service DO send them in this
    /// format.
    QJsonObject MakeBriefsJsonKeyedByID() const;

private:
    QJsonObject ToJson(const FeedBrief& brief) const;

    SimulatedAgency& server_;
    int lastNumber_ = 0;
};

} // namespace Velmora
