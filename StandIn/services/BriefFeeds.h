#pragma once

#include "StandIn/AgencyMessages.h"

#include <QDateTime>
#include <QJsonObject>

namespace Velmora {

/// What the agency asks its contributors for.
struct FeedBrief {
    /// BriefFeeds::Add gives these where they are empty.
    QString id = {}, meID = {};
    QString title = {}, summary = {};
    QStringList needs = {}, regions = {}, keywords = {};
    /// In the feeds' own words.
    QStringList contentTypes = {"stills"}, tags = {"desktop"};
    QString type = "creative", models = "none";
    int points = 0;
    /// One without an end is always needed.
    QDateTime start = {}, end = {};
    /// Master IDs of the Library. The first one stands for the brief.
    QStringList examples = {};
};

class AgencyServer;

/// Both feeds of creative briefs. The portal and the contributors' app list the same ones.
class BriefFeeds : public AgencyService {
public:
    struct ServiceOptions {
        /// In the list by ID each brief is named only by its key.
        bool omitsIDs = false;
    } options;

    std::vector<FeedBrief> briefs;

    explicit BriefFeeds(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    FeedBrief& Add(FeedBrief brief);

    /// The answer of the second feed and of the portal.
    QJsonObject MakeListByID() const;

private:
    QJsonObject ToJson(const FeedBrief& brief) const;

    AgencyServer& server_;
    int lastNumber_ = 0;
};

} // namespace Velmora
