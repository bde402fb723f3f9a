/*
 * Answers the browser pages and JSON requests of a simulated portal. Answer strips the first two
 * parts from the address and picks a handler. The JSON requests need a session and a language
 * cookie, while the home page and the sign-in need neither. ShowSignInPage leaves a pair of random
 * values in hiddenFormValues_, SignIn takes it out again and adds an entry to sessions_, and
 * FindSignedInSite looks that up for later requests. Accounts and contributions come from portal_,
 * and server_ supplies full addresses and the last browser sign-in.
 */
#include "StandIn/portal/SimulatedPortalWebSite.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "portal/PortalProtocol.h"

namespace Velmora {

namespace {

namespace Site = PortalProtocol::Site;

constexpr QStringView SessionCookie = u"portal_session";

// Takes the members by value, so adding the status changes only this copy. Bare arrays, as
// ListContributionsWithRelease returns them, don't pass through here and carry no status.
AgencyAnswer SiteAnswer(QJsonObject members) {
    members["Status"] = "OK";
    return MakeJsonAnswer(members);
}

} // namespace

// The order of the checks matters. The sign-in page and its form come before the session check,
// because otherwise a visitor without a session would be redirected to the sign-in page forever.
AgencyAnswer SimulatedPortalWebSite::Answer(const AgencyRequest& request) {
    // “portal/ui/a/b” becomes “a/b”, and “portal/ui/” becomes an empty path, which is the home
    // page to which SignIn redirects.
    const QString path = request.path.section('/', 2);
    if (!request.path.startsWith("portal/ui/") || path.isEmpty())
        return ShowPage(path);
    if (path == Site::SignInPage)
        return ShowSignInPage();
    if (path == Site::SignInForm && request.method == "POST")
        return SignIn(request);
    const auto site = FindSignedInSite(request);
    if (!site)
        return RedirectToSignInPage();
    // From here on every request needs the language cookie, though only the keyword lookup uses
    // its value.
    const QString locale = GetCookie(request, Site::LocaleCookie);
    if (locale.isEmpty())
        throw HttpError(400, "The language is missing.");

    if (path == Site::AuthorizedUser) {
        const QJsonObject account = PortalJson::ToJson(portal_.Account(*site));
        return SiteAnswer({{"id", account["id"]}, {"username", account["username"]}, {"email", account["email"]}});
    }
    if (MatchPath(Site::RecentActivity, path))
        return SiteAnswer(GetRecentActivity(*site, request));
    if (const auto ids = MatchPath(Site::ReleaseAssociations, path))
        return ListContributionsWithRelease(*site, ids->first());
    // The field can occur several times, once for each keyword. Each value is decoded on its own,
    // after the query has been taken apart.
    if (MatchPath(Site::Keywords, path)) {
        QStringList texts;
        for (const QByteArray& text : RawFormValues(request.rawQuery, Site::KeywordField))
            texts << DecodeFormText(text);
        return SiteAnswer({{"keywords", Lexicon::LookUpAsJson(texts, locale)}});
    }
    throw HttpError(404, "There is no such page.");
}

// Returns no site for an unknown session, and so also for an old cookie after EndSessions.
std::optional<AgencySite> SimulatedPortalWebSite::FindSignedInSite(const AgencyRequest& request) const {
    const auto session = sessions_.constFind(GetCookie(request, SessionCookie));
    return session == sessions_.constEnd() ? std::nullopt : std::optional(*session);
}

AgencyAnswer SimulatedPortalWebSite::RedirectToSignInPage() const {
    return AgencyAnswer::Redirect(server_.Address("portal/ui/" + Site::SignInPage.toString()));
}

AgencyAnswer SimulatedPortalWebSite::ShowSignInPage() {
    const QString first = RandomText();
    // Remember the pair until the form comes back. SignIn looks up the second value by the first.
    const QString second = hiddenFormValues_[first] = RandomText();
    return MakePageAnswer("Sign in", QStringLiteral(R"(<form method="post" action="%1">)"
                                                    R"(<input type="hidden" name="%2" value="%3">)"
                                                    R"(<input type="hidden" name="%4" value="%5">)"
                                                    R"(<input type="hidden" name="%6" value="/">)"
                                                    R"(<input name="%7" placeholder="User name">)"
                                                    R"(<input name="%8" type="password" placeholder="Password">)"
                                                    R"(<button>Sign in</button></form>)")
                                         .arg(Site::SignInForm, Site::FirstHiddenField, first, Site::SecondHiddenField,
                                              second, Site::ReturnField, Site::UserField, Site::PasswordField));
}

AgencyAnswer SimulatedPortalWebSite::SignIn(const AgencyRequest& request) {
    const auto field = [&](QStringView name) { return FormValue(request.body, name); };
    // This also removes the pair, so each form works only once, even if the attempt then fails.
    // For an unknown first value the result is an empty string.
    const QString expected = hiddenFormValues_.take(field(Site::FirstHiddenField));
    // Without a user name, sign in the user who last signed in through the browser. Any password is accepted.
    auto site = field(Site::UserField).isEmpty() ? server_.GetService<SimulatedSignInRelay>()->GetLastSignedInSite()
                                                 : std::nullopt;
    // A typed name has to equal the user name of one of the accounts. Any other name leaves the
    // site unset.
    for (const AgencySite candidate : {AgencySite::Lumbre, AgencySite::Quarrin})
        if (field(Site::UserField) == portal_.Account(candidate).username)
            site = candidate;
    // The test for an empty value is needed: an unknown first value together with an empty second
    // one would otherwise compare equal.
    if (!site || expected.isEmpty() || field(Site::SecondHiddenField) != expected)
        return RedirectToSignInPage();
    const QString session = RandomText();
    // A new sign-in leaves earlier sessions valid, so several browsers can be signed in at once,
    // even for different sites.
    sessions_[session] = *site;
    auto answer = AgencyAnswer::Redirect(server_.Address("portal/ui/"));
    // Path=/ makes the browser send the cookie to the server's other addresses too, not just to
    // those below portal/ui/.
    answer.headers.Add("Set-Cookie", QStringLiteral("%1=%2; Path=/; HttpOnly").arg(SessionCookie, session).toLatin1());
    return answer;
}

// Goes through all published contributions of the site, even after the page is full, because the
// views, the interactions and the total cover all of them. Only the assets are limited to the
// requested page.
QJsonObject SimulatedPortalWebSite::GetRecentActivity(AgencySite site, const AgencyRequest& request) {
    // toInt gives 0 for text that is no number. So an empty offset means the first asset, but an
    // empty count is refused.
    const int first = FormValue(request.rawQuery, u"offset").toInt(),
              count = FormValue(request.rawQuery, u"count").toInt();
    if (first < 0 || count < 1)
        throw HttpError(400, "A page needs an offset and a count.");
    int total = 0, views = 0, interactions = 0;
    QJsonArray assets;
    portal_.ForEachPublished(site, [&](const PortalBatch& batch, const PortalContribution& contribution) {
        views += contribution.views;
        interactions += contribution.interactions;
        // With offset 2 and count 3, contributions 0 and 1 are skipped, 2, 3 and 4 are listed, and
        // the rest are only counted. The increment stands in the first condition, so it happens
        // for each contribution.
        if (total++ < first || assets.size() >= count)
            return;
        const BatchKind& kind = BatchKind::GetForType(batch.Type());
        // The kind's medium is the index, so this order has to match its numbering: 0 for photos,
        // 1 for videos, 2 for illustrations.
        constexpr QStringView Media[] = {Site::Photo, Site::Video, u"illustration"};
        assets << QJsonObject{{"master_id", contribution.masterID},
                              {"lumbre_id", contribution.lumbreID},
                              {"title", contribution.fields["headline"].toString()},
                              {"thumbnail_url", portal_.PictureAddress(contribution.id, 800)},
                              {"kind", (kind.isEditorial ? Site::Editorial : Site::Creative).toString()},
                              {"media", Media[kind.medium].toString()},
                              {"collection", PortalJson::GetStockCollectionName(contribution)},
                              {"views", contribution.views},
                              {"interactions", contribution.interactions},
                              {"uploaded_at", TimeAsJson(contribution.submittedAt)}};
    });
    return {{"assets", assets}, {"views", views}, {"interactions", interactions}, {"total", total}};
}

// Looks only through the batch to which the release belongs. If that batch is the other site's,
// the list is empty and there is no error.
AgencyAnswer SimulatedPortalWebSite::ListContributionsWithRelease(AgencySite site, const QString& releaseID) {
    const PortalBatch& batch = portal_.GetBatchOfContributionOrRelease(releaseID);
    QJsonArray associations;
    for (const PortalContribution& contribution : batch.contributions)
        if (batch.site == site && contribution.releaseIDs.contains(releaseID))
            associations << QJsonObject{{"release_id", releaseID}, {"contribution_id", contribution.id}};
    return MakeJsonAnswer(associations);
}

// Answers unknown addresses too, with a page that names the path. Only “batches/” with the ID of
// an existing batch shows contributions.
AgencyAnswer SimulatedPortalWebSite::ShowPage(const QString& path) {
    const auto ids = MatchPath(u"batches/%1", path);
    if (!ids || !portal_.Batches().contains(ids->first())) {
        // The repeated line has 13 characters, so a long page grows by 312,000.
        const QString news =
            portal_.options.sendsLongPages ? QStringLiteral("<p>News.</p>\n").repeated(24'000) : QString();
        return MakePageAnswer("Your work at the agency", QStringLiteral("<p>The agency shows its page “%1” here.</p>")
                                                                 .arg(path.isEmpty() ? "home" : path.toHtmlEscaped())
                                                             + news);
    }
    const PortalBatch& batch = portal_.Batch(ids->first());
    QString thumbnails;
    // One call of arg fills in all three values, so a “%3” in a headline stays as it is.
    for (const PortalContribution& contribution : batch.contributions)
        thumbnails += QStringLiteral("<div><img loading=lazy alt='' src='%1'>%2<small>%3</small></div>")
                          .arg(portal_.PictureAddress(contribution.id, 400),
                               contribution.fields["headline"].toString().toHtmlEscaped(),
                               PortalJson::GetStateName(contribution.state).replace('_', ' '));
    return MakePageAnswer(batch.fields["submission_name"].toString(),
                          QStringLiteral("<p>Batch %1 of %2</p><div class=sheet>%3</div>")
                              .arg(batch.id, portal_.Account(batch.site).Name(), thumbnails));
}

} // namespace Velmora
