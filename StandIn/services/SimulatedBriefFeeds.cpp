/*
 * Holds a list of briefs and serves it as JSON at two addresses, once as an object keyed by ID and
 * once as a plain array. Add completes a brief before it enters the list. Both answers build each
 * brief with ToJson, so they differ only in their wrapping and in the option that drops the ID.
 * The example works are looked up in the SimulatedLibrary at each request, so a change in the
 * library shows in the next answer.
 */
#include "StandIn/services/SimulatedBriefFeeds.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "runtime/Deployment.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>

namespace Velmora {

namespace {

QJsonObject MakeBulletedList(const char* name, const QStringList& entries) {
    QJsonArray bullets;
    for (const QString& entry : entries)
        bullets << QJsonObject{{"bulletType", "text"}, {"bodyText", entry}};
    return {{"propertyName", name}, {"bullets", bullets}};
}

} // namespace

AgencyAnswer SimulatedBriefFeeds::Answer(const AgencyRequest& request) {
    if (request.method == "GET" && request.path == QString("more-briefs/") + ServiceProtocol::Feed::ListPath)
        return MakeJsonAnswer(MakeBriefsJsonKeyedByID());
    if (request.method != "GET" || request.path != "briefs/" + Deployment::Current().addresses.MapFIRBRIEF)
        throw HttpError(404, "There is no such address.");
    QJsonArray list;
    for (const FeedBrief& brief : briefs)
        list << ToJson(brief);
    return MakeJsonAnswer(list);
}

// The counter also advances when the caller supplies IDs. The first brief without IDs in a new
// list gets "9101" and "775204038", a second one "9102" and "775204076". The returned reference
// points into the vector `briefs`, so a later call can invalidate it.
FeedBrief& SimulatedBriefFeeds::Add(FeedBrief brief) {
    ++lastNumber_;
    if (brief.id.isEmpty())
        brief.id = QString::number(9'100 + lastNumber_);
    if (brief.meID.isEmpty())
        brief.meID = QString::number(775'204'000 + 38 * lastNumber_);
    if (!brief.start.isValid())
        brief.start = GetCurrentUtcTime().addDays(-1);
    return briefs.emplace_back(std::move(brief));
}

QJsonObject SimulatedBriefFeeds::MakeBriefsJsonKeyedByID() const {
    QJsonObject all;
    for (const FeedBrief& brief : briefs) {
        QJsonObject json = ToJson(brief);
        if (options.omitsIDs)
            json.remove("id");
        // If two briefs share an ID, the later one replaces the earlier one here, while the array
        // in Answer contains both.
        all[brief.id] = json;
    }
    return {{"briefsById", all}};
}

QJsonObject SimulatedBriefFeeds::ToJson(const FeedBrief& brief) const {
    const auto library = server_.GetService<SimulatedLibrary>();
    QJsonObject tags;
    // Tags are sent as members with the value true, not as a list, so a repeated tag appears once.
    for (const QString& tag : brief.tags)
        tags[tag] = true;
    QJsonArray examples;
    // An example that Quarrin's site doesn't sell is left out.
    for (const QString& id : brief.examples)
        if (const auto work = library->Find(AgencySite::Quarrin, id))
            examples << QJsonObject{{"url", library->PictureAddress(id, 507, false)},
                                    {"artist", library->GetArtistName(*work, AgencySite::Quarrin)},
                                    {"assetId", id}};
    // The needs and regions are sent only in this part, while the title and summary also stand at
    // the top level.
    const QJsonObject english{
        {"title", brief.title},
        {"summary", brief.summary},
        {"bulletedLists", QJsonArray{MakeBulletedList("whatWeNeed", brief.needs),
                                     MakeBulletedList(ServiceProtocol::Feed::RegionsList, brief.regions)}},
    };
    QJsonObject json{{"id", brief.id},
                     {"meId", brief.meID},
                     {"startDate", TimeAsJson(brief.start)},
                     {"rewardValue", brief.points},
                     {"tags", tags},
                     {"title", brief.title},
                     {"description", brief.summary},
                     {"briefType", brief.type},
                     {"contentTypes", QJsonArray::fromStringList(brief.contentTypes)},
                     {"modelRequirements", brief.models},
                     {"freewords", QJsonArray::fromStringList(brief.keywords)},
                     {"exampleImages", examples},
                     {"en", english}};
    // A brief without an end has no member "endDate" at all, rather than a null.
    if (brief.end.isValid())
        json["endDate"] = TimeAsJson(brief.end);
    if (!brief.examples.isEmpty())
        json["backgroundImageUrl"] = library->PictureAddress(brief.examples[0], 1024, false);
    return json;
}

} // namespace Velmora
