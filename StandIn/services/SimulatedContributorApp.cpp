/*
 * Answers the app's requests with the member's data, the date of the last rewards update, or
 * briefs chosen by type, tag or ID. Each request must first pass the check for a sign-in on the
 * portal, and all but the start page must be posted. The three searches for briefs hand a
 * condition to FindBriefs, which reads the list of SimulatedBriefFeeds and puts the matches into
 * this app's own format. Tags aren't stored with a brief for this purpose but come from its first
 * example in the SimulatedLibrary.
 */
#include "StandIn/services/SimulatedContributorApp.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "portal/PortalProtocol.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>

namespace Velmora {

using namespace ServiceProtocol::Contributor;

namespace {

/// Returns the tags of a brief. These are the keywords of its first example.
std::vector<PublishedWork::Keyword> GetTags(SimulatedLibrary& library, const FeedBrief& brief) {
    // If there is no such work on Quarrin's site, an empty one takes its place, and the brief has
    // no tags. value(0) lets this work for a brief without examples, too.
    return library.Find(AgencySite::Quarrin, brief.examples.value(0)).value_or(PublishedWork()).keywords;
}

} // namespace

AgencyAnswer SimulatedContributorApp::Answer(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    if (!server_.GetService<SimulatedPortal>()->FindSignedInSite(request))
        return AgencyAnswer::Redirect(server_.Address("portal/ui/") + PortalProtocol::Site::SignInPage.toString());
    if (path == StartPath)
        return MakePageAnswer("Contributors", "<p>Welcome.");
    if (request.method != "POST")
        throw HttpError(405, "This is only to be posted to.");
    if (path == MemberPath)
        return MakeJsonAnswer(QJsonObject{{"member", member}});
    if (path == LastRewardsUpdatePath)
        return MakeJsonAnswer(QJsonObject{{"date", GetCurrentUtcTime().addDays(-1).date().toString(Qt::ISODate)}});

    // The answers above don't use the body, so it is parsed only from here on.
    const QJsonObject body = ParseJsonBody(request);
    if (path == BriefsPath && body["type"].isString())
        return MakeJsonAnswer(
            QJsonObject{{"briefs", FindBriefs([&](const FeedBrief& b) { return b.type == body["type"].toString(); })}});
    // A request whose "tag_id" is missing or no string goes on to the 404 below. The count of
    // matching keywords serves as the condition: zero means that the brief isn't wanted.
    if (path == BriefsByTagPath && body["tag_id"].isString()) {
        const QJsonArray found = FindBriefs([&](const FeedBrief& brief) {
            return std::ranges::count(GetTags(server_.GetService<SimulatedLibrary>().service, brief),
                                      body["tag_id"].toString(), &PublishedWork::Keyword::id);
        });
        return MakeJsonAnswer(QJsonObject{{"results", QJsonObject{{"briefs", found}}}});
    }
    // The ID is a string in FeedBrief but a number in this protocol, such as "9101" and 9101. If
    // no brief matches, control reaches the 404 below.
    if (path == BriefPath)
        if (const auto found = FindBriefs([&](const FeedBrief& b) { return b.id.toInt() == body["brief_id"].toInt(); });
            !found.empty())
            return MakeJsonAnswer(QJsonObject{{"brief", found.first()}});
    throw HttpError(404, "There is nothing of the kind.");
}

// Keeps the order of the list in SimulatedBriefFeeds. Unlike the feeds, it lists the pictures of
// all examples without looking them up.
QJsonArray SimulatedContributorApp::FindBriefs(const std::function<bool(const FeedBrief&)>& isWanted) {
    const auto library = server_.GetService<SimulatedLibrary>();
    QJsonArray found;
    for (const FeedBrief& brief : server_.GetService<SimulatedBriefFeeds>()->briefs) {
        if (!isWanted(brief))
            continue;
        QJsonArray images, tags;
        for (const QString& id : brief.examples)
            images << QJsonObject{{"id", id}, {"url", library->PictureAddress(id, 507, false)}};
        for (const auto& tag : GetTags(library.service, brief))
            tags << QJsonObject{{"term_id", tag.id}, {"text", tag.text}};
        // Dates are sent with the month first and without a time. A brief without an end gets the
        // text AlwaysNeeded as its expiry.
        found << QJsonObject{{"brief_id", brief.id.toInt()},
                             {"title", brief.title.toHtmlEscaped()},
                             {"description", brief.summary.toHtmlEscaped()},
                             {"meid", brief.meID},
                             {"start", brief.start.toString("MM/dd/yyyy")},
                             {"expiry", brief.end.isValid() ? brief.end.toString("MM/dd/yyyy") : AlwaysNeeded},
                             {"images", images},
                             {"tags", tags}};
    }
    return found;
}

} // namespace Velmora
