#include "base/HttpClient.h"

#include "StandIn/AgencyServer.h"
#include "base/Clock.h"
#include "base/GZip.h"
#include "support/WaitFor.h"

#include <QFile>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

namespace Velmora {

namespace {

/// A client of the agency's server. The client must not send secrets to the other server.
class HttpClientTest : public testing::Test {
protected:
    HttpClient::Settings Settings() const { return {.baseAddress = agency_.Address("portal/")}; }

    HttpResponse Send(HttpRequest request) { return Send(Settings(), std::move(request)); }

    HttpResponse Send(const HttpClient::Settings& settings, HttpRequest request) {
        return WaitFor(HttpClient(settings).Send(std::move(request)));
    }

    QString GetFailureMessage(const HttpClient::Settings& settings, HttpRequest request) {
        try {
            Send(settings, std::move(request));
        } catch (const HttpException& e) {
            EXPECT_FALSE(e.Status());
            return e.Message();
        }
        return {};
    }

    AgencyServer agency_;
    AgencyServer otherServer_;
};

} // namespace

TEST_F(HttpClientTest, ARequestArrivesWithItsHeadersAndBody) {
    agency_.SetAnswer("portal/", AgencyAnswer::Json(R"({"id":5})", 201));
    auto settings = Settings();
    settings.headers = {{"X-Api-Key", "k1"}, {"Accept", "application/json"}};
    const auto answer = Send(settings, {.method = "PUT",
                                        .address = "batches/7?page=2",
                                        .body = HttpBody::Json(R"({"name":"Käse"})"),
                                        .headers = {{"accept", "*/*"}, {"X-Bad", "a\r\nX-Smuggled: 1"}}});
    EXPECT_EQ(answer.status, 201);
    EXPECT_EQ(answer.body, R"({"id":5})");
    EXPECT_EQ(answer.headers.Get("content-type"), "application/json");

    const auto sent = agency_.Requests().front();
    EXPECT_EQ(sent.method, "PUT");
    EXPECT_EQ(sent.path, "portal/batches/7");
    EXPECT_EQ(sent.query.queryItemValue("page"), "2");
    EXPECT_EQ(sent.body, R"({"name":"Käse"})");
    EXPECT_EQ(sent.headers.Get("Content-Type"), "application/json; charset=utf-8");
    EXPECT_EQ(sent.headers.Get("Accept"), "*/*");
    EXPECT_EQ(sent.headers.Get("X-Api-Key"), "k1");
    EXPECT_TRUE(sent.headers.Get("X-Smuggled").isNull());

    Send({.method = "POST", .address = "sign-in", .body = HttpBody::Form({{"user", "a b&c"}, {"password", "ü+%"}})});
    EXPECT_EQ(agency_.Requests().back().body, "user=a+b%26c&password=%C3%BC%2B%25");
}

TEST_F(HttpClientTest, ASendOnceRequestIsNotRepeatedWhenTheServerClosesTheConnection) {
    // This server answers the first request of each connection. At the second one, it closes the connection.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    int requestCount = 0;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        auto* socket = server.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [&requestCount, socket, hasAnswered = false]() mutable {
            socket->readAll();
            ++requestCount;
            if (std::exchange(hasAnswered, true))
                socket->abort();
            else
                socket->write("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nOK");
        });
    });
    const HttpClient client({.baseAddress = QStringLiteral("http://127.0.0.1:%1").arg(server.serverPort())});

    struct Case {
        HttpRequest request;
        int expectedRequests;
    };

    const Case cases[] = {{.request = {.method = "PUT"}, .expectedRequests = 2},
                          {.request = {.method = "PUT", .sendOnce = true}, .expectedRequests = 1},
                          {.request = {.method = "POST"}, .expectedRequests = 1}};
    for (const auto& [request, expectedRequests] : cases) {
        EXPECT_EQ(WaitFor(client.Send({})).status, 200) << "There is no connection that could be reused";
        requestCount = 0;
        EXPECT_EQ(WaitFor(client.Send(request)).status, 200);
        EXPECT_EQ(requestCount, expectedRequests) << request.method.toStdString() << ", once: " << request.sendOnce;
    }
}

TEST_F(HttpClientTest, ARedirectToAnotherOriginDropsTheBodyAndAllSecrets) {
    auto settings = Settings();
    settings.headers = {{"X-Api-Key", "k1"}, {"User-Agent", "Velmora"}};
    settings.cookies = std::make_shared<CookieJar>();
    const HttpRequest post{.method = "POST",
                           .address = "start",
                           .body = HttpBody::Json("{}"),
                           .headers = {{"Authorization", "Bearer t1"}}};

    struct Case {
        int status;
        bool toOtherServer;
        /// What the target of the redirect gets.
        const char* method;
        const char* body;
        bool secrets;
    };

    for (const auto& [status, toOtherServer, method, body, secrets] :
         {Case{.status = 302, .toOtherServer = false, .method = "GET", .body = "", .secrets = true},
          Case{.status = 303, .toOtherServer = false, .method = "GET", .body = "", .secrets = true},
          Case{.status = 307, .toOtherServer = false, .method = "POST", .body = "{}", .secrets = true},
          Case{.status = 308, .toOtherServer = false, .method = "POST", .body = "{}", .secrets = true},
          Case{.status = 302, .toOtherServer = true, .method = "GET", .body = "", .secrets = false},
          Case{.status = 307, .toOtherServer = true, .method = "GET", .body = "", .secrets = false}}) {
        auto& target = toOtherServer ? otherServer_ : agency_;
        agency_.SetAnswer("portal/start",
                          AgencyAnswer::Redirect(toOtherServer ? otherServer_.Address("end") : "/end", status));
        const auto answer = Send(settings, post);
        EXPECT_EQ(answer.address.toString(), target.Address("end"));
        const auto sent = target.Requests("end").back();
        EXPECT_EQ(sent.method, method) << status;
        EXPECT_EQ(sent.body, body) << status;
        EXPECT_EQ(sent.headers.Get("Authorization"), secrets ? "Bearer t1" : "") << status;
        EXPECT_EQ(sent.headers.Get("X-Api-Key"), secrets ? "k1" : "") << status;
        EXPECT_EQ(sent.headers.Get("User-Agent"), "Velmora");
    }
}

TEST_F(HttpClientTest, ARedirectThatTurnsAWriteIntoAGetIsNotFollowed) {
    struct Case {
        const char* method;
        int status;
        bool toOtherServer;
        bool isFollowed;
    };

    for (const auto& [method, status, toOtherServer, isFollowed] :
         {Case{.method = "PUT", .status = 307, .toOtherServer = true, .isFollowed = false},
          Case{.method = "PUT", .status = 302, .toOtherServer = true, .isFollowed = false},
          Case{.method = "DELETE", .status = 302, .toOtherServer = true, .isFollowed = false},
          Case{.method = "POST", .status = 302, .toOtherServer = false, .isFollowed = false},
          Case{.method = "PUT", .status = 303, .toOtherServer = false, .isFollowed = false},
          Case{.method = "PUT", .status = 307, .toOtherServer = false, .isFollowed = true},
          Case{.method = "PUT", .status = 302, .toOtherServer = false, .isFollowed = true},
          Case{.method = "GET", .status = 302, .toOtherServer = true, .isFollowed = true}}) {
        agency_.SetAnswer("portal/start",
                          AgencyAnswer::Redirect(toOtherServer ? otherServer_.Address("end") : "/end", status));
        for (auto* server : {&agency_, &otherServer_})
            server->SetAnswer("end", AgencyAnswer::Html("Welcome"));
        EXPECT_EQ(Send({.method = method, .address = "start"}).status, isFollowed ? 200 : status)
            << method << ", status " << status << ", to the other server: " << toOtherServer;
    }
}

TEST_F(HttpClientTest, TheNumberOfRedirectsIsLimitedAndNoneLeadsToAFile) {
    agency_.SetAnswer("portal/", AgencyAnswer::Redirect("/portal/again"));
    auto settings = Settings();
    settings.maxRedirects = 3;
    EXPECT_EQ(Send(settings, {}).status, 302);
    EXPECT_EQ(agency_.CountRequests("portal/"), 1 + settings.maxRedirects);

    agency_.SetAnswer("portal/", AgencyAnswer::Redirect("file:///etc/passwd"));
    const auto answer = Send({});
    EXPECT_EQ(answer.status, 302);
    EXPECT_EQ(answer.body, "");
    EXPECT_EQ(GetFailureMessage(Settings(), {.address = "file:///etc/passwd"}),
              "Only web addresses can be asked, not \"file:\"");
}

TEST_F(HttpClientTest, AnErrorStatusIsReturnedAndALostConnectionThrows) {
    agency_.SetAnswer("portal/", AgencyAnswer::Unavailable());
    const auto answer = Send({});
    EXPECT_EQ(answer.status, 503);
    try {
        answer.RequireSuccess();
        ADD_FAILURE() << "Status 503 counts as success";
    } catch (const HttpException& e) {
        EXPECT_EQ(e.Status(), 503);
    }

    agency_.SetAnswer("portal/", AgencyAnswer::CutOff());
    EXPECT_NE(GetFailureMessage(Settings(), {}), "") << "Half an answer was accepted";
    auto withoutServer = Settings();
    withoutServer.baseAddress = "http://127.0.0.1:1/";
    EXPECT_NE(GetFailureMessage(withoutServer, {}), "") << "There is an answer although no server is running";
}

TEST_F(HttpClientTest, AnAnswerThatIsTooLongAfterUnpackingFails) {
    agency_.SetAnswer("portal/", {.body = GZip(QByteArray(300'000, 'a')), .headers = {{"Content-Encoding", "gzip"}}});
    EXPECT_EQ(GetFailureMessage(Settings(), {}), "The answer is longer than 256000 bytes");
    auto settings = Settings();
    settings.maxAnswerBytes = 300'000;
    EXPECT_EQ(Send(settings, {}).body, QByteArray(300'000, 'a'));
}

TEST_F(HttpClientTest, ARequestEndsAtItsTimeoutOrWhenItIsStopped) {
    agency_.SetAnswer("portal/", AgencyAnswer::Stall());
    {
        ManualClock clock;
        auto withoutAnswer = HttpClient(Settings()).Send({});
        ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("portal/") == 1; }));
        const qint64 timeout = *Settings().timeout;
        clock.Advance(timeout - 1);
        ProcessDueEvents();
        EXPECT_FALSE(withoutAnswer.isReady()) << "The request has ended too early";
        clock.Advance(1);
        EXPECT_THROW(WaitFor(std::move(withoutAnswer)), HttpTimeout);
    }
    std::stop_source stop;
    auto stopped = HttpClient(Settings()).Send({}, stop.get_token());
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("portal/") == 2; }));
    stop.request_stop();
    EXPECT_THROW(WaitFor(std::move(stopped)), TaskCancelled);
    EXPECT_THROW(WaitFor(HttpClient(Settings()).Send({}, stop.get_token())), TaskCancelled)
        << "A request was sent after the stop";
}

TEST_F(HttpClientTest, AnUploadFailsIfTheServerConfirmsNoData) {
    // This server accepts no connections, so the system soon stops accepting data for it.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    server.pauseAccepting();
    HttpClient::SetTransport({.tcpUserTimeoutMs = 300});
    const auto restore = qScopeGuard([] { HttpClient::SetTransport({}); });
    auto settings = Settings();
    settings.baseAddress = QStringLiteral("http://127.0.0.1:%1/").arg(server.serverPort());
    settings.timeout = std::nullopt;
    EXPECT_NE(GetFailureMessage(settings, {.method = "PUT", .body = HttpBody{QByteArray(30'000'000, 'x')}}), "")
        << "The upload counts as complete";
}

TEST_F(HttpClientTest, FiftyRequestsRunInParallel) {
    agency_.SetAnswer("portal/", AgencyAnswer::Stall());
    constexpr int RequestCount = 50;
    std::vector<Task<HttpResponse>> tasks;
    for (int i = 0; i < RequestCount; ++i)
        tasks.push_back(HttpClient(Settings()).Send({}));
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("portal/") == RequestCount; }));
    agency_.SendHeldAnswers();
    for (auto& task : tasks)
        EXPECT_EQ(WaitFor(std::move(task)).status, 200);
}

TEST_F(HttpClientTest, CookiesAreOnlySentToTheirHostAndPath) {
    agency_.SetAnswer("portal/sign-in", {.headers = {{"Set-Cookie", "session=s1; Path=/portal; HttpOnly"}}});
    auto settings = Settings();
    settings.cookies = std::make_shared<CookieJar>();
    const auto sendAndGetCookies = [&](const HttpClient::Settings& client, const QString& address) {
        Send(client, {.address = address});
        return agency_.Requests().back().headers.Get("Cookie");
    };
    EXPECT_EQ(sendAndGetCookies(settings, "sign-in"), "");
    EXPECT_EQ(sendAndGetCookies(settings, "batches"), "session=s1");
    EXPECT_EQ(sendAndGetCookies(settings, "/images/"), "") << "The cookie was sent outside its path";
    EXPECT_EQ(sendAndGetCookies(Settings(), "batches"), "") << "Another client has sent the cookie";

    settings.cookies->Add({"region", "eu", "127.0.0.1"});
    EXPECT_EQ(sendAndGetCookies(settings, "/images/"), "region=eu");
    settings.cookies->Add({"other", "o1", "elsewhere.example"});
    settings.cookies->Clear("127.0.0.1");
    EXPECT_EQ(sendAndGetCookies(settings, "batches"), "");
}

TEST_F(HttpClientTest, OnlyACompleteDownloadLeavesAFile) {
    const QTemporaryDir folder;
    const auto path = folder.filePath("tool.zip");
    const QByteArray body(1'000'000, 'z');
    agency_.SetAnswer("portal/", {.body = body});
    EXPECT_EQ(Send({.saveTo = path}).body, "") << "The download is in the file and in memory";
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), body);
    file.remove();

    agency_.SetAnswer("portal/", {.body = body, .delivery = AgencyAnswer::Delivery::CutOff});
    EXPECT_NE(GetFailureMessage(Settings(), {.saveTo = path}), "");
    EXPECT_FALSE(QFile::exists(path)) << "An incomplete file is left";
    agency_.SetAnswer("portal/", AgencyAnswer::Unavailable());
    EXPECT_EQ(Send({.saveTo = path}).body, "Try again later");
    EXPECT_FALSE(QFile::exists(path)) << "An error message was saved as the file";
    agency_.SetAnswer("portal/", {.body = body});
    EXPECT_NE(GetFailureMessage(Settings(), {.saveTo = folder.filePath("no/such/folder")}), "")
        << "The file couldn't be written, but the download counts as complete";
}

TEST_F(HttpClientTest, TheNumberOfSentBytesIsReportedDuringAnUpload) {
    constexpr qint64 Size = 5 * 1024 * 1024;
    std::vector<qint64> reported;
    agency_.SetAnswer(
        {}, [](const AgencyRequest& request) { return AgencyAnswer{.body = QByteArray::number(request.body.size())}; });
    const auto answer =
        Send({.method = "PUT", .body = HttpBody{QByteArray(Size, 'x')}, .onBytesSent = [&](qint64 sent) {
                  reported.push_back(sent);
              }});
    EXPECT_EQ(answer.body, QByteArray::number(Size));
    ASSERT_FALSE(reported.empty());
    EXPECT_TRUE(std::ranges::is_sorted(reported));
    EXPECT_EQ(reported.back(), Size);
}

} // namespace Velmora
