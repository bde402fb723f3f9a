#include "services/CONTCmd.h"

#include "agency/Rewards.h"
#include "portal/KRTUI.h"
#include "portal/KRTUIAuth.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "services/ServiceProtocol.h"
#include "services/WebSession.h"
#include "settings/Options.h"
#include "store/RootFiles.h"

namespace Velmora {

using namespace ServiceProtocol::Contributor;

namespace {

struct CONT_MemberData {
    std::optional<CONT_Member> member;

    template <class V>
    void Fields(V& v) {
        v("member", member);
    }
};

HttpClient::Settings MakeHttpSettings() {
    return WebSession::MakeHttpSettings(Service::CONT, 32'000'000);
}

/// Creates a client that doesn't follow redirects itself, because the function FollowRedirect does that.
ServiceClient MakeClient() {
    auto settings = MakeHttpSettings();
    settings.maxRedirects = 0;
    return {settings, WebSession::MakeFailureAndRetryRules(AppEvent::ContributorCallFailed, {0, 0})};
}

/// If the answer is a redirect, sends the same request to the new address. HttpClient would change a POST into a GET.
Task<HttpResponse> FollowRedirect(HttpRequest request, std::stop_token stop, HttpResponse answer) {
    const QByteArray location = answer.headers.Get("Location");
    if (answer.status / 100 != 3 || location.isEmpty())
        co_return answer;
    const auto settings = MakeHttpSettings();
    const QUrl base(settings.baseAddress);
    const QUrl target = base.resolved(QUrl::fromEncoded(location));
    // After status 303, and for pages outside this server such as the sign-in page, send a GET without a body.
    if (answer.status == 303 || !base.isParentOf(target))
        request = {};
    request.address = target.toString(QUrl::FullyEncoded);
    co_return co_await HttpClient(settings).Send(request, stop);
}

Task<> SignInIfNeeded(bool needed, std::stop_token stop) {
    if (needed)
        co_await KRTUIAuth::GetLoginWithRetriesAsync(PortalProtocol::Site::ReturnPath.toString(), {}, {}, stop);
}

Task<HttpResponse> FollowRedirectAndSignIn(HttpRequest request, std::stop_token stop, HttpResponse answer) {
    answer = co_await FollowRedirect(request, stop, answer);
    // If the session has expired, the server has answered with its sign-in page, so the current request fails. Sign in
    // now, so that the next request succeeds.
    co_await SignInIfNeeded(KRTUIAuth::IsSignInUrl(answer), stop);
    co_return answer;
}

ServiceCall MakeCall(const HttpRequest& request, const std::stop_token& stop) {
    return {.request = request,
            .stop = stop,
            .signIn = [stop] { return SignInIfNeeded(!KRTUIAuth::LoggedIn(), stop); },
            .onAnswer = std::bind_front(FollowRedirectAndSignIn, request, stop),
            .checkAnswer = WebSession::ThrowIfSignInPage};
}

template <typename T>
Task<T> Post(AppEvent failureEvent, const char* path, const JsonValue& body, const std::stop_token& stop) {
    HttpRequest request{.method = "POST", .address = path};
    if (!body.is_null())
        request.body = HttpBody::Json(API::Serialize(body));
    return ReportFailureAs(failureEvent,
                           MakeClient().SendAndParseAsync<T>(MakeCall(KRTUI::AddLocaleCookie(request, true), stop)));
}

/// Waits for a task and returns its result, or none if the task throws. The task has already reported its failure.
template <typename T>
Task<std::optional<T>> TryGet(Task<T> task) {
    try {
        co_return co_await std::move(task);
    } catch (const std::exception&) {
        co_return std::nullopt;
    }
}

Task<> RequireAccess(Task<HttpResponse> answerTask) {
    const HttpResponse answer = co_await std::move(answerTask);
    answer.RequireSuccess();
    WebSession::ThrowIfSignInPage(answer);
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
        PortalProtocol::Site::LocaleCookie.toLatin1() + '=' + Dbs::Options().Data().UILanguage.toLatin1();
    const HttpRequest request{.address = StartPath, .headers = {{"Cookie", locale}}};
    return ReportFailureAs(AppEvent::ContributorSessionFailed,
                           RequireAccess(MakeClient().SendAsync(MakeCall(request, stop))));
}

Task<CONT_Briefs> CONTCmd::GetBriefs(BriefType type, std::stop_token stop) {
    const char* typeName =
        type == BriefType::Custom ? ServiceProtocol::Feed::CustomType : ServiceProtocol::Feed::CreativeType;
    return Post<CONT_Briefs>(AppEvent::GetContributorBriefsFailed, BriefsPath, {{"type", typeName}}, stop);
}

Task<CONT_Briefs2> CONTCmd::GetBriefsByTagId(const QString& tagID, std::stop_token stop) {
    return Post<CONT_Briefs2>(AppEvent::GetBriefsByTagFailed, BriefsByTagPath, {{"tag_id", tagID.toStdString()}}, stop);
}

Task<CONT_Brief2> CONTCmd::GetBrief(qint32 briefID, std::stop_token stop) {
    return Post<CONT_Brief2>(AppEvent::GetBriefFailed, BriefPath, {{"brief_id", briefID}}, stop);
}

Task<std::optional<CONT_LastRewardsUpdate>> CONTCmd::GetLastRewardsUpdate(std::stop_token stop) {
    return TryGet(
        Post<CONT_LastRewardsUpdate>(AppEvent::GetLastRewardsUpdateFailed, LastRewardsUpdatePath, nullptr, stop));
}

Task<std::optional<CONT_Member>> CONTCmd::GetMember(std::stop_token stop) {
    const auto data = co_await TryGet(Post<CONT_MemberData>(AppEvent::GetMemberFailed, MemberPath, nullptr, stop));
    co_return data ? data->member : std::nullopt;
}

QStringList CONTCmd::GetAllNeedCategories() {
    return {"Business", "Celebrations", "Education", "Family", "Food",       "Health",
            "Industry", "Lifestyle",    "Nature",    "Sport",  "Technology", "Travel"};
}

Task<> CONTCmd::DownloadFile(QString address, QString path) {
    const HttpResponse answer = co_await HttpClient(MakeHttpSettings()).Send({.address = address});
    answer.RequireSuccess();
    WebSession::ThrowIfSignInPage(answer);
    co_await OnPool([path, bytes = answer.body] { WriteFileAtomically(path, bytes); });
}

} // namespace Velmora
