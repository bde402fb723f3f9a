#include "portal/KRTUIAuth.h"

#include "backend/API.h"
#include "portal/KRTUI.h"
#include "portal/PortalProtocol.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "services/Addresses.h"
#include "settings/Options.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

namespace Site = PortalProtocol::Site;

struct FormSession {
    HttpClient client{{.baseAddress = Dbs::Options().GetServiceAddress(Service::KRTUIAUTH),
                       .headers = API::JsonAndHtmlHeaders(),
                       .cookies = KRTUI::GetPortalSiteCookies(),
                       .maxRedirects = 25,
                       // The page that follows the sign-in may be very long. Only its address is used, but a page above
                       // this limit would make the sign-in fail.
                       .maxAnswerBytes = 256'000'000,
                       .timeout = 30'000}};
    bool loggedIn = false;
};

FormSession& GetFormSession() {
    return Singleton<FormSession>::Instance();
}

/// Returns the text that the pattern's group matches, if the page contains the pattern exactly once.
std::optional<QString> FindOnlyMatch(const QString& page, const QString& pattern) {
    const QRegularExpression expression(pattern);
    auto matches = expression.globalMatch(page);
    if (!matches.hasNext())
        return {};
    const QString value = expression.captureCount() == 1 ? matches.peekNext().captured(1) : QString();
    matches.next();
    return matches.hasNext() ? std::nullopt : std::optional(value);
}

std::optional<QString> FindHiddenValue(const QString& page, QStringView name) {
    return FindOnlyMatch(page, QStringLiteral(R"re(name="%1" value="([^"]*)")re").arg(name));
}

} // namespace

bool KRTUIAuth::LoggedIn() {
    return GetFormSession().loggedIn;
}

bool KRTUIAuth::IsSignInUrl(const HttpResponse& answer) {
    return IsFromPage(answer, Service::KRTUIAUTH, Site::SignInPage);
}

bool KRTUIAuth::IsFromPage(const HttpResponse& answer, Service service, QStringView page) {
    const QUrl address = QUrl(Dbs::Options().GetServiceAddress(service)).resolved(QUrl(page.toString()));
    return answer.address.path().compare(address.path(), Qt::CaseInsensitive) == 0;
}

void KRTUIAuth::ClearCookies() {
    for (const Service service : {Service::KRTUI, Service::KRTUIAUTH})
        KRTUI::GetPortalSiteCookies()->Clear(QUrl(Dbs::Options().GetServiceAddress(service)).host());
    GetFormSession().loggedIn = false;
}

Task<QString> KRTUIAuth::GetLoginAsync(QString returnPath, std::optional<QString> userName,
                                       std::optional<QString> password, std::stop_token stop) {
    ClearCookies();
    if ((userName && userName->isEmpty()) || (password && password->isEmpty()))
        throw APIKRTEmptyAuthException();
    const HttpClient client = GetFormSession().client;
    const QString address =
        QStringLiteral("%1?%2=%3").arg(Site::SignInPage, Site::ReturnField, EncodeQueryValue(returnPath));
    const HttpResponse pageAnswer = co_await client.Send({.address = address}, stop);
    pageAnswer.RequireSuccess();

    const QString page = QString::fromUtf8(pageAnswer.body);
    auto second = FindHiddenValue(page, Site::SecondHiddenField);
    if (!second)
        second = FindOnlyMatch(page, Dbs::Options().GetServiceAddress(Service::KRTAUTHPTRN));
    const HttpBody form = HttpBody::Form({
        {Site::FirstHiddenField.toString(), FindHiddenValue(page, Site::FirstHiddenField).value_or(QString())},
        {Site::SecondHiddenField.toString(), second.value_or(QString())},
        {Site::ReturnField.toString(), returnPath},
        {Site::UserField.toString(), userName.value_or(QString())},
        {Site::PasswordField.toString(), password.value_or(QString())},
    });
    const HttpResponse answer =
        co_await client.Send({.method = "POST", .address = Site::SignInForm.toString(), .body = form}, stop);
    GetFormSession().loggedIn = !IsSignInUrl(answer);
    co_return answer.address.path();
}

Task<QString> KRTUIAuth::GetLoginWithRetriesAsync(QString returnPath, std::optional<QString> userName,
                                                  std::optional<QString> password, std::stop_token stop) {
    QString path = co_await GetLoginAsync(returnPath, userName, password, stop);
    for (const qint64 wait : {2000, 4000}) {
        if (LoggedIn())
            break;
        co_await Delay(wait, stop);
        path = co_await GetLoginAsync(returnPath, userName, password, stop);
    }
    co_return path;
}

} // namespace Velmora
