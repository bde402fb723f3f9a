/*
 * Answers the contributors' app with JSON about the member and the agency's briefs. Every request
 * needs a visitor whom the portal recognises, and others are redirected to its sign-in page. The
 * requests for briefs differ mainly in the condition that Answer hands to Briefs, which filters
 * the list of BriefFeeds and turns the matches into JSON. TagsOf supplies the tags for both
 * filtering and output.
 */
#include "StandIn/services/ContributorApp.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/Library.h"
#include "portal/PortalWire.h"
#include "services/ServiceWire.h"

#include <QJsonArray>

namespace Velmora {

using namespace ServiceWire::Contributor;

namespace {

/// A brief's tags are the keywords of its first example.
std::vector<Published::Keyword> TagsOf(Library& library, const FeedBrief& brief) {
    // If the library doesn't find the example, the brief has no tags.
    return library.Find(AgencySite::Quarrin, brief.examples.value(0)).value_or(Published()).keywords;
}

} // namespace

AgencyAnswer ContributorApp::Answer(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    if (!server_.The<Portal>()->Visitor(request))
        return AgencyAnswer::Redirect(server_.Address("portal/ui/") + PortalWire::Site::SignInPage.toString());
    if (path == StartPath)
        return AgencyPage("Contributors", "<p>Welcome.");
    // Only the start page above can be fetched with GET.
    if (request.method != "POST")
        throw Refusal(405, "This is only to be posted to.");
    if (path == MemberPath)
        return JsonAnswer(QJsonObject{{"member", member}});
    // By the agency's clock, the last update was always yesterday.
    if (path == LastRewardsUpdatePath)
        return JsonAnswer(QJsonObject{{"date", AgencyNow().addDays(-1).date().toString(Qt::ISODate)}});

    // If the type or the tag is missing or no string, the request matches none of the conditions
    // below and ends in the 404.
    const QJsonObject body = BodyOf(request);
    if (path == BriefsPath && body["type"].isString())
        return JsonAnswer(
            QJsonObject{{"briefs", Briefs([&](const FeedBrief& b) { return b.type == body["type"].toString(); })}});
    if (path == BriefsByTagPath && body["tag_id"].isString()) {
        // The count is converted to bool, so one matching keyword is enough.
        const QJsonArray found = Briefs([&](const FeedBrief& brief) {
            return std::ranges::count(TagsOf(server_.The<Library>().service, brief), body["tag_id"].toString(),
                                      &Published::Keyword::id);
        });
        return JsonAnswer(QJsonObject{{"results", QJsonObject{{"briefs", found}}}});
    }
    // The ID has to be a JSON number, because toInt gives 0 for a string such as "12".
    if (path == BriefPath)
        if (const auto found = Briefs([&](const FeedBrief& b) { return b.id.toInt() == body["brief_id"].toInt(); });
            !found.empty())
            return JsonAnswer(QJsonObject{{"brief", found.first()}});
    throw Refusal(404, "There is nothing of the kind.");
}

// Keeps the order of BriefFeeds. The result is empty if no brief is wanted, which only the request
// for a single brief treats as an error.
QJsonArray ContributorApp::Briefs(const std::function<bool(const FeedBrief&)>& isWanted) {
    const auto library = server_.The<Library>();
    QJsonArray found;
    for (const FeedBrief& brief : server_.The<BriefFeeds>()->briefs) {
        if (!isWanted(brief))
            continue;
        QJsonArray images, tags;
        // Every example becomes an image, but only the first one supplies tags.
        for (const QString& id : brief.examples)
            images << QJsonObject{{"id", id}, {"url", library->PictureAddress(id, 507, false)}};
        for (const auto& tag : TagsOf(library.service, brief))
            tags << QJsonObject{{"term_id", tag.id}, {"text", tag.text}};
        // The app gets the ID as a number and dates with the month first: 2 March 2030 is
        // 03/02/2030. A brief without a valid end gets AlwaysNeeded in place of a date.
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
