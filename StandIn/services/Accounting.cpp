/*
 * Serves an accounting web site with a profile, statement periods, contracts, summaries and an
 * export. Apart from the sign-in and error pages, Answer first finds out which contributor is
 * asking, either from a portal session or from the service's own cookie, which SignIn hands out
 * for the password. Then it checks the method and chooses by path. The periods it lists are dates
 * that the summary accepts, and both the summary and the export get their file through Statement.
 */
#include "StandIn/services/Accounting.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/Portal.h"
#include "services/ServiceWire.h"

#include <QJsonArray>

namespace Velmora {

using namespace ServiceWire::Accounting;

AgencyAnswer Accounting::Answer(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    if (path == SignInPath)
        return SignIn(request);
    if (path == ErrorPath)
        return AgencyPage("Accounting", "<p>Something went wrong.");
    auto site = server_.The<Portal>()->Visitor(request);
    // The cookie is the same for everybody who knows the password, so it doesn't tell who is
    // asking. Take the contributor of the latest sign-in, or Lumbre if there is none.
    if (!site && request.headers.Get("Cookie").contains(cookie_))
        site = server_.The<SignInRelay>()->Latest().value_or(AgencySite::Lumbre);
    if (!site)
        return AgencyAnswer::Redirect(server_.Address("accounting/") + SignInPath);
    // Of the remaining paths, only the export is posted to. This check comes before the paths are
    // compared, so a POST to an unknown address gets 405 and not 404.
    if (request.method != (path == ExportPath ? "POST" : "GET"))
        throw Refusal(405, "That is the wrong method.");

    if (path == EntryPath)
        return AgencyPage("Accounting", "<p>Welcome.");
    if (path == ProfilePath)
        return Profile(*site);
    if (path == PeriodsPath) {
        QJsonArray entries;
        for (const auto& [month, file] : BooksOf(*site).statements)
            entries << QJsonObject{{"label", month.toString("MMMM yyyy")}, {"value", month.toString(Qt::ISODate)}};
        return JsonAnswer(QJsonObject{{"Status", "OK"}, {"options", QJsonObject{{"entries", entries}}}});
    }
    if (path == ContractsPath) {
        // The date only has to exist. It has no influence on which contract is returned.
        const auto number = [&](const char* name) { return FormValue(request.rawQuery, QString(name)).toInt(); };
        if (!QDate::isValid(number("year"), number("month"), number("day")))
            throw Refusal(400, "That is no date.");
        const QJsonObject contract{
            {"id", ContractID(*site)}, {"name", server_.The<Portal>()->Account(*site).Name()}, {"type", "royalties"}};
        return JsonAnswer(QJsonObject{{"Status", "OK"}, {"contracts", QJsonArray{contract}}});
    }
    if (path == SummaryPath) {
        const QByteArray& file = Statement(*site, QDate::fromString(FormValue(request.rawQuery, u"date"), Qt::ISODate),
                                           FormValue(request.rawQuery, u"contract"));
        // One line isn't counted as a licence: four line ends mean three licences.
        return AgencyPage("Summary", QStringLiteral("<p>Licences: %1").arg(file.count('\n') - 1));
    }
    if (path != ExportPath)
        throw Refusal(404, "There is no such address.");
    const auto form = [&](const char* name) { return FormValue(request.body, QString(name)); };
    if (form("summary") != "False" || form("report") != "royalties"
        || (form("format") != "txt" && form("format") != "pdf"))
        throw Refusal(400, "There is no such report.");
    // Look up the statement before refusing a PDF, so that a wrong month or contract gets its own
    // message.
    const QByteArray& file = Statement(*site, {form("year").toInt(), form("month").toInt(), 1}, form("contract"));
    if (form("format") == "pdf")
        throw Refusal(404, "This statement was never printed.");
    return {200, file, {{"Content-Type", "text/plain; charset=utf-8"}}};
}

// Anything but a POST with the right password shows the form again. The form names no action, so
// the browser posts it to the same address.
AgencyAnswer Accounting::SignIn(const AgencyRequest& request) {
    if (request.method != "POST" || FormValue(request.body, QString(ServiceWire::Grant::Password)) != Password)
        return AgencyPage("Sign in", "<form method=post><input type=password name=password></form>");
    AgencyAnswer answer = AgencyAnswer::Redirect(server_.Address("accounting/") + EntryPath);
    answer.headers.Add("Set-Cookie", cookie_ + "; Path=/accounting; HttpOnly");
    return answer;
}

AgencyAnswer Accounting::Profile(AgencySite site) {
    const Books& books = BooksOf(site);
    const PortalAccount& account = server_.The<Portal>()->Account(site);
    QString page;
    for (const auto& [name, value] :
         {std::pair("name", account.Name()), {"number", account.id}, {"since", "2016"}, {"payment", "Bank transfer"}})
        page += QStringLiteral("<p><span id=\"profile-%1\">%2</span>").arg(name, value.toHtmlEscaped());
    page += "<table>";
    // Downloads and rates belong together by their index. The English locale writes 12345 as
    // 12,345, whatever the computer's settings are.
    for (size_t kind = 0; kind < books.rates.size(); ++kind)
        page += "<tr><td class=\"ytd-downloads\">" + QLocale(QLocale::English).toString(books.downloads[kind])
                + "</td><td class=\"royalty-rate\">" + QString::number(books.rates[kind]) + "%</td>";
    return AgencyPage("Profile", page + "</table>");
}

// Takes any day of the month: 17 March finds the entry of 1 March. An invalid date is refused like
// an unknown month. Contracts are compared as text, so leading zeros count. The result refers to
// the stored file, so the entry has to stay in the map while it is used.
const QByteArray& Accounting::Statement(AgencySite site, QDate day, const QString& contract) {
    const auto& statements = BooksOf(site).statements;
    const auto found = statements.find({day.year(), day.month(), 1});
    if (found == statements.end() || contract != ContractID(site))
        throw Refusal(404, "There is no such statement.");
    return found->second;
}

} // namespace Velmora
