/*
 * Plays a small accounting web site: pages and JSON lists about a contributor, and monthly royalty
 * statements as text. Answer first settles which site the visitor belongs to, by the portal's
 * session or by this service's own cookie, and sends strangers to the sign-in page. It then checks
 * the method and goes through the paths. The contents come from the ContributorData of that site,
 * which has to be filled from outside, and GetStatement is the one way to a statement.
 */
#include "StandIn/services/SimulatedAccounting.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>

namespace Velmora {

using namespace ServiceProtocol::Accounting;

AgencyAnswer SimulatedAccounting::Answer(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    // This must precede the search for a session. Otherwise a visitor without one would be
    // redirected to this page again and again.
    if (path == SignInPath)
        return SignIn(request);
    if (path == ErrorPath)
        return MakePageAnswer("Accounting", "<p>Something went wrong.");
    auto site = server_.GetService<SimulatedPortal>()->FindSignedInSite(request);
    // All visitors who enter the password share one cookie, so it can't tell the site. The site of
    // the last sign-in at the relay stands in, or Lumbre if there was none.
    if (!site && request.headers.Get("Cookie").contains(cookie_))
        site = server_.GetService<SimulatedSignInRelay>()->GetLastSignedInSite().value_or(AgencySite::Lumbre);
    if (!site)
        return AgencyAnswer::Redirect(server_.Address("accounting/") + SignInPath);
    // The method is checked before the path, so a POST to an unknown address gets 405 and not 404.
    if (request.method != (path == ExportPath ? "POST" : "GET"))
        throw HttpError(405, "That is the wrong method.");

    if (path == EntryPath)
        return MakePageAnswer("Accounting", "<p>Welcome.");
    if (path == ProfilePath)
        return MakeContributorProfilePage(*site);
    if (path == PeriodsPath) {
        QJsonArray entries;
        for (const auto& [month, file] : GetContributorData(*site).statements)
            entries << QJsonObject{{"label", month.toString("MMMM yyyy")}, {"value", month.toString(Qt::ISODate)}};
        return MakeJsonAnswer(QJsonObject{{"Status", "OK"}, {"options", QJsonObject{{"entries", entries}}}});
    }
    if (path == ContractsPath) {
        // The date is checked but doesn't affect which contract is returned. A missing part
        // becomes 0 and makes the date invalid, as does February 30.
        const auto number = [&](const char* name) { return FormValue(request.rawQuery, QString(name)).toInt(); };
        if (!QDate::isValid(number("year"), number("month"), number("day")))
            throw HttpError(400, "That is no date.");
        const QJsonObject contract{{"id", ContractID(*site)},
                                   {"name", server_.GetService<SimulatedPortal>()->Account(*site).Name()},
                                   {"type", "royalties"}};
        return MakeJsonAnswer(QJsonObject{{"Status", "OK"}, {"contracts", QJsonArray{contract}}});
    }
    if (path == SummaryPath) {
        const QByteArray& file =
            GetStatement(*site, QDate::fromString(FormValue(request.rawQuery, u"date"), Qt::ISODate),
                         FormValue(request.rawQuery, u"contract"));
        // The first line is the heading: four line ends make 4 - 1 = 3 licences. This holds only
        // if the last line ends with a line break too.
        return MakePageAnswer("Summary", QStringLiteral("<p>Licences: %1").arg(file.count('\n') - 1));
    }
    if (path != ExportPath)
        throw HttpError(404, "There is no such address.");
    const auto form = [&](const char* name) { return FormValue(request.body, QString(name)); };
    if (form("summary") != "False" || form("report") != "royalties"
        || (form("format") != "txt" && form("format") != "pdf"))
        throw HttpError(400, "There is no such report.");
    // The lookup comes before the test for PDF, so the message tells an unknown month or contract
    // from a statement that exists only as text.
    const QByteArray& file = GetStatement(*site, {form("year").toInt(), form("month").toInt(), 1}, form("contract"));
    if (form("format") == "pdf")
        throw HttpError(404, "This statement was never printed.");
    return {200, file, {{"Content-Type", "text/plain; charset=utf-8"}}};
}

AgencyAnswer SimulatedAccounting::SignIn(const AgencyRequest& request) {
    if (request.method != "POST" || FormValue(request.body, QString(ServiceProtocol::Grant::Password)) != Password)
        return MakePageAnswer("Sign in", "<form method=post><input type=password name=password></form>");
    AgencyAnswer answer = AgencyAnswer::Redirect(server_.Address("accounting/") + EntryPath);
    // The path limits the cookie to this service, so the browser doesn't send it to others on the
    // same host.
    answer.headers.Add("Set-Cookie", cookie_ + "; Path=/accounting; HttpOnly");
    return answer;
}

AgencyAnswer SimulatedAccounting::MakeContributorProfilePage(AgencySite site) {
    const ContributorData& data = GetContributorData(site);
    const PortalAccount& account = server_.GetService<SimulatedPortal>()->Account(site);
    QString page;
    for (const auto& [name, value] :
         {std::pair("name", account.Name()), {"number", account.id}, {"since", "2016"}, {"payment", "Bank transfer"}})
        page += QStringLiteral("<p><span id=\"profile-%1\">%2</span>").arg(name, value.toHtmlEscaped());
    page += "<table>";
    // The index runs through both arrays in step: photos, illustrations, videos. The English
    // locale groups the digits, so 12345 downloads appear as "12,345".
    for (size_t kind = 0; kind < data.royaltyRates.size(); ++kind)
        page += "<tr><td class=\"ytd-downloads\">" + QLocale(QLocale::English).toString(data.downloads[kind])
                + "</td><td class=\"royalty-rate\">" + QString::number(data.royaltyRates[kind]) + "%</td>";
    return MakePageAnswer("Profile", page + "</table>");
}

const QByteArray& SimulatedAccounting::GetStatement(AgencySite site, QDate day, const QString& contract) {
    const auto& statements = GetContributorData(site).statements;
    // The day is moved to the first of its month, the key of the map: 2024-03-17 finds the
    // statement of 2024-03-01. The contract must be written as ContractID writes it now, so with
    // padsContractIDs "4711" no longer matches, but "004711" does.
    const auto found = statements.find({day.year(), day.month(), 1});
    if (found == statements.end() || contract != ContractID(site))
        throw HttpError(404, "There is no such statement.");
    return found->second;
}

} // namespace Velmora
