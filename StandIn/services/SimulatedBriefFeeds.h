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
    /// These lists, `type` and `models` contain values from ServiceProtocol::Feed.
    QStringList contentTypes = {"stills"}, tags = {"desktop"};
    QString type = "creative", models = "none";
    int points = 0;
    /// A brief without an end stays open for ever.
    QDateTime start = {}, end = {};
    /// The master IDs of works in the SimulatedLibrary. The first one becomes the picture of the brief.
    QStringList examples = {};
};

class SimulatedAgency;

/// The agency's two lists of briefs for other programs (FIR and DO). The simulated portal and the server of the app for
/// contributors send the same briefs.
class SimulatedBriefFeeds : public SimulatedService {
public:
    struct ServiceOptions {
        /// Leaves the ID out of each brief in MakeBriefsJsonKeyedByID. It is then only the brief's key in the list.
        bool omitsIDs = false;
    } options;

    std::vector<FeedBrief> briefs;

    explicit SimulatedBriefFeeds(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    FeedBrief& Add(FeedBrief brief);

    /// Returns all briefs as a JSON object whose keys are their IDs. The second feed (DO) and the portal send this
    /// answer.
    QJsonObject MakeBriefsJsonKeyedByID() const;

private:
    QJsonObject ToJson(const FeedBrief& brief) const;

    SimulatedAgency& server_;
    int lastNumber_ = 0;
};

} // namespace Velmora
