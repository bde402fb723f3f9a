#include "services/CONTCmd.h"

#include "agency/Rewards.h"
#include "portal/KRTUI.h"
#include "portal/KRTUIAuth.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "services/ServiceWire.h"
#include "services/WebSession.h"
#include "settings/Options.h"
#include "store/RootFiles.h"

namespace Velmora {

using namespace ServiceWire::Contributor;

namespace {

struct CONT_MemberData {
    std::optional<CONT_Member> member;

    template <class V>
    void Fields(V& v) {
        v("member", member);
    }
};

HttpClient::Settings Settings() {
    return WebSession::SettingsFor(Service::CONT, 32'000'000);
}

/// It leaves the first redirect to FollowRedirect.
ServiceClient Client() {
    auto settings = Settings();
    settings.redirects = 0;
    return {settings, WebSession::RulesFor(AppEvent::ContributorCallFailed, {0, 0})};
}

/// The service wants the same request at the new address, where HttpClient would make a GET of it.
Task<HttpResponse> FollowRedirect(HttpRequest request, std::stop_token stop, HttpResponse answer) {
    const QByteArray location = answer.headers.Get("Location");
    if (answer.status / 100 != 3 || location.isEmpty())
        co_return answer;
    const auto settings = Settings();
    const QUrl base(settings.baseAddress);
    const QUrl target = base.resolved(QUrl::fromEncoded(location));
    // Pages of other services, such as that of the sign-in, get neither method nor body.
    if (answer.status == 303 || !base.isParentOf(target))
        request = {};
    request.address = target.toString(QUrl::FullyEncoded);
    co_return co_await HttpClient(settings).Send(request, stop);
}

Task<> SignInIf(bool needed, std::stop_token stop) {
    if (needed)
        co_await KRTUIAuth::GetLoginWithRetriesAsync(PortalWire::Site::ReturnPath.toString(), {}, {}, stop);
}

Task<HttpResponse> Answered(HttpRequest request, std::stop_token stop, HttpResponse answer) {
    answer = co_await FollowRedirect(request, stop, answer);
    // For the next call.
    co_await SignInIf(KRTUIAuth::IsSignInUrl(answer), stop);
    co_return answer;
}

ServiceCall CallOf(const HttpRequest& request, const std::stop_token& stop) {
    return {.request = request,
            .stop = stop,
            .signIn = [stop] { return SignInIf(!KRTUIAuth::LoggedIn(), stop); },
            .answered = std::bind_front(Answered, request, stop),
            .check = WebSession::RefuseSignInPage};
}

template <typename T>
Task<T> Post(AppEvent failed, const char* path, const JsonValue& body, const std::stop_token& stop) {
    HttpRequest request{.method = "POST", .address = path};
    if (!body.is_null())
        request.body = HttpBody::Json(API::Serialize(body));
    return ReportingAs(failed, Client().ReadAsync<T>(CallOf(KRTUI::WithLocale(request, true), stop)));
}

/// The failure is reported already.
template <typename T>
Task<std::optional<T>> OrNone(Task<T> answer) {
    try {
        co_return co_await std::move(answer);
    } catch (const std::exception&) {
        co_return std::nullopt;
    }
}

Task<> RequireEntry(Task<HttpResponse> entry) {
    const HttpResponse answer = co_await std::move(entry);
    answer.RequireSuccess();
    WebSession::RefuseSignInPage(answer);
}

} // namespace

void ReadFromKRT(RewardFields& reward, const CONT_Member& member) {
    reward.RewardLevel = member.reward_level;
    reward.FutureLevel = member.future_reward_level;
    reward.CreativeBriefPoints = member.creative_brief_points;
    reward.CustomBriefPoints = member.custom_brief_points;
    reward.ExtraPoints = member.extra_points;
}

Task<> CONTCmd::Init(std::stop_token stop) {
    const QByteArray locale =
        PortalWire::Site::LocaleCookie.toLatin1() + '=' + Dbs::Options().Data().UILanguage.toLatin1();
    const HttpRequest request{.address = StartPath, .headers = {{"Cookie", locale}}};
    return ReportingAs(AppEvent::ContributorSessionFailed, RequireEntry(Client().SendAsync(CallOf(request, stop))));
}

Task<CONT_Briefs> CONTCmd::GetBriefs(BriefType type, std::stop_token stop) {
    const char* kind = type == BriefType::Custom ? ServiceWire::Feed::CustomType : ServiceWire::Feed::CreativeType;
    return Post<CONT_Briefs>(AppEvent::GetContributorBriefsFailed, BriefsPath, {{"type", kind}}, stop);
}

Task<CONT_Briefs2> CONTCmd::GetBriefsByTagId(const QString& tagID, std::stop_token stop) {
    return Post<CONT_Briefs2>(AppEvent::GetBriefsByTagFailed, BriefsByTagPath, {{"tag_id", tagID.toStdString()}}, stop);
}

Task<CONT_Brief2> CONTCmd::GetBrief(qint32 briefID, std::stop_token stop) {
    return Post<CONT_Brief2>(AppEvent::GetBriefFailed, BriefPath, {{"brief_id", briefID}}, stop);
}

Task<std::optional<CONT_LastRewardsUpdate>> CONTCmd::GetLastRewardsUpdate(std::stop_token stop) {
    return OrNone(
        Post<CONT_LastRewardsUpdate>(AppEvent::GetLastRewardsUpdateFailed, LastRewardsUpdatePath, nullptr, stop));
}

Task<std::optional<CONT_Member>> CONTCmd::GetMember(std::stop_token stop) {
    const auto data = co_await OrNone(Post<CONT_MemberData>(AppEvent::GetMemberFailed, MemberPath, nullptr, stop));
    co_return data ? data->member : std::nullopt;
}

QStringList CONTCmd::GetAllNeedCategories() {
    return {"Business", "Celebrations", "Education", "Family", "Food",       "Health",
            "Industry", "Lifestyle",    "Nature",    "Sport",  "Technology", "Travel"};
}

Task<> CONTCmd::DownloadFile(QString address, QString path) {
    const HttpResponse answer = co_await HttpClient(Settings()).Send({.address = address});
    answer.RequireSuccess();
    WebSession::RefuseSignInPage(answer);
    co_await OnPool([path, bytes = answer.body] { WriteFileWhole(path, bytes); });
}

} // namespace Velmora
