#include "base/HttpClient.h"

#include "StandIn/SimulatedAgency.h"
#include "base/Clock.h"
#include "base/GZip.h"
#include "support/WaitFor.h"

#include <QFile>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

namespace Velmora {

namespace {

/// A client that sends its requests to `server_`. It must not send secrets to `otherServer_`.
class HttpClientTest : public testing::Test {
protected:
    HttpClient::Settings Settings() const { return {.baseAddress = server_.Address(Folder)}; }

    /// Browsers follow some redirects that other programs don't follow. A client with cookies does the same.
    HttpClient::Settings SettingsWithCookies() const {
        auto settings = Settings();
        settings.cookies = std::make_shared<CookieJar>();
        return settings;
    }

    /// Sets the answer to all requests for the client's base address and for addresses below it.
    void SetAnswer(AgencyAnswer answer) { server_.SetAnswer(Folder, std::move(answer)); }

    /// Answers all these requests with success and an empty body.
    void AcceptAllRequests() { SetAnswer(AgencyAnswer()); }

    /// The client's base address redirects to the address "end" of this server.
    void RedirectTo(const SimulatedAgency& target, int status) {
        SetAnswer(AgencyAnswer::Redirect(&target == &server_ ? "/end" : target.Address("end"), status));
    }

    HttpResponse Send(HttpRequest request) { return Send(Settings(), std::move(request)); }

    HttpResponse Send(const HttpClient::Settings& settings, HttpRequest request) {
        return WaitFor(HttpClient(settings).Send(std::move(request)));
    }

    /// Starts a request, and waits until the server has received it.
    Task<HttpResponse> StartRequest(std::stop_token stop = {}) {
        auto request = HttpClient(Settings()).Send({}, std::move(stop));
        EXPECT_TRUE(RunUntil([&] { return CountRequests() == 1; }));
        return request;
    }

    int CountRequests() const { return server_.CountRequests(Folder); }

    /// Sends a request that gets no complete answer. Returns the message of the exception, or an empty text if there is
    /// an answer after all.
    QString SendAndGetError(const HttpClient::Settings& settings, HttpRequest request) {
        try {
            Send(settings, std::move(request));
        } catch (const HttpException& e) {
            EXPECT_FALSE(e.Status()) << "there is an answer, but with an error status";
            return e.Message();
        }
        return {};
    }

    SimulatedAgency server_;
    SimulatedAgency otherServer_;

private:
    static constexpr auto Folder = "portal/";
};

} // namespace

TEST_F(HttpClientTest, TheServerGetsTheMethodAddressAndBodyOfARequest) {
    AcceptAllRequests();
    Send({.method = "PUT", .address = "batches/7?page=2", .body = HttpBody::Json(R"({"name":"Käse"})")});
    const auto received = server_.Requests().front();
    EXPECT_EQ(received.method, "PUT");
    EXPECT_EQ(received.path, "portal/batches/7") << "the base address ends with \"portal/\"";
    EXPECT_EQ(received.query.queryItemValue("page"), "2");
    EXPECT_EQ(received.body, R"({"name":"Käse"})");
    EXPECT_EQ(received.headers.Get("Content-Type"), "application/json; charset=utf-8");
}

TEST_F(HttpClientTest, TheClientGetsTheStatusHeadersAndBodyOfAnAnswer) {
    SetAnswer(AgencyAnswer::Json(R"({"id":5})", 201));
    const auto answer = Send({});
    EXPECT_EQ(answer.status, 201);
    EXPECT_EQ(answer.headers.Get("content-type"), "application/json") << "case doesn't matter in names of headers";
    EXPECT_EQ(answer.body, R"({"id":5})");
}

TEST_F(HttpClientTest, AHeaderOfARequestReplacesTheClientsHeaderWithTheSameName) {
    AcceptAllRequests();
    auto settings = Settings();
    settings.headers = {{"X-Api-Key", "k1"}, {"Accept", "application/json"}};
    Send(settings, {.headers = {{"accept", "*/*"}}});
    const auto received = server_.Requests().front().headers;
    EXPECT_EQ(received.Get("Accept"), "*/*");
    EXPECT_EQ(received.Get("X-Api-Key"), "k1");
}

TEST_F(HttpClientTest, ALineBreakInAHeaderCannotAddAnotherHeader) {
    AcceptAllRequests();
    Send({.headers = {{"X-Bad", "a\r\nX-Smuggled: 1"}}});
    EXPECT_TRUE(server_.Requests().front().headers.Get("X-Smuggled").isNull());
}

TEST_F(HttpClientTest, SpecialCharactersInAFormAreEscaped) {
    AcceptAllRequests();
    Send({.method = "POST", .body = HttpBody::Form({{"user", "a b&c"}, {"password", "ü+%"}})});
    EXPECT_EQ(server_.Requests().front().body, "user=a+b%26c&password=%C3%BC%2B%25");
}

TEST_F(HttpClientTest, ARequestThatMustArriveOnlyOnceDoesNotReuseAConnection) {
    // A server may close a connection just when the client reuses it for another request. Nobody knows then whether
    // this request has arrived. The client sends it again, on a new connection. So a request that must not arrive twice
    // gets a new connection from the beginning.
    //
    // This server always closes a connection when it gets the second request on it.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    int receivedRequests = 0;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        auto* socket = server.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [&receivedRequests, socket, hasAnswered = false]() mutable {
            socket->readAll();
            ++receivedRequests;
            if (std::exchange(hasAnswered, true))
                socket->abort();
            else
                socket->write("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nOK");
        });
    });
    const HttpClient client({.baseAddress = QStringLiteral("http://127.0.0.1:%1").arg(server.serverPort())});

    const struct {
        const char* description;
        HttpRequest request;
        int expectedRequests;
    } cases[] = {
        {.description = "a PUT may reuse the connection, and is then sent twice",
         .request = {.method = "PUT"},
         .expectedRequests = 2},
        {.description = "a PUT that must arrive only once",
         .request = {.method = "PUT", .sendOnce = true},
         .expectedRequests = 1},
        {.description = "a POST must always arrive only once", .request = {.method = "POST"}, .expectedRequests = 1},
    };

    for (const auto& [description, request, expectedRequests] : cases) {
        // This request opens a connection that the next one could reuse.
        EXPECT_EQ(WaitFor(client.Send({})).status, 200);
        receivedRequests = 0;
        EXPECT_EQ(WaitFor(client.Send(request)).status, 200) << description;
        EXPECT_EQ(receivedRequests, expectedRequests) << description;
    }
}

TEST_F(HttpClientTest, ARedirectOnTheSameServerKeepsAllHeadersAndDependingOnItsStatusTheBody) {
    // A client with cookies acts like a browser: it even follows a redirect that turns a POST into a GET.
    const struct {
        int status;
        const char* expectedMethod;
        const char* expectedBody;
    } cases[] = {
        {.status = 302, .expectedMethod = "GET", .expectedBody = ""},
        {.status = 303, .expectedMethod = "GET", .expectedBody = ""},
        {.status = 307, .expectedMethod = "POST", .expectedBody = "{}"},
        {.status = 308, .expectedMethod = "POST", .expectedBody = "{}"},
    };

    auto settings = SettingsWithCookies();
    settings.headers = {{"X-Api-Key", "k1"}};
    for (const auto& [status, expectedMethod, expectedBody] : cases) {
        SCOPED_TRACE(status);
        RedirectTo(server_, status);
        const auto answer = Send(
            settings, {.method = "POST", .body = HttpBody::Json("{}"), .headers = {{"Authorization", "Bearer t1"}}});
        EXPECT_EQ(answer.address.toString(), server_.Address("end"));
        const auto received = server_.Requests("end").back();
        EXPECT_EQ(received.method, expectedMethod);
        EXPECT_EQ(received.body, expectedBody);
        EXPECT_EQ(received.headers.Get("X-Api-Key"), "k1");
        EXPECT_EQ(received.headers.Get("Authorization"), "Bearer t1");
    }
}

TEST_F(HttpClientTest, ARedirectToAnotherServerDropsTheBodyAndAllSecretHeaders) {
    // Without cookies, the client wouldn't follow these redirects at all.
    auto settings = SettingsWithCookies();
    settings.headers = {{"X-Api-Key", "k1"}, {"User-Agent", "Velmora"}};
    // With status 307, the client would send the body again if it were the same server.
    for (const int status : {302, 307}) {
        SCOPED_TRACE(status);
        RedirectTo(otherServer_, status);
        const auto answer = Send(
            settings, {.method = "POST", .body = HttpBody::Json("{}"), .headers = {{"Authorization", "Bearer t1"}}});
        EXPECT_EQ(answer.address.toString(), otherServer_.Address("end"));
        const auto received = otherServer_.Requests("end").back();
        EXPECT_EQ(received.method, "GET");
        EXPECT_EQ(received.body, "");
        EXPECT_EQ(received.headers.Get("X-Api-Key"), "");
        EXPECT_EQ(received.headers.Get("Authorization"), "");
        EXPECT_EQ(received.headers.Get("User-Agent"), "Velmora") << "this header isn't secret";
    }
}

TEST_F(HttpClientTest, AClientWithoutCookiesDoesNotFollowARedirectThatTurnsAWriteIntoAGet) {
    // Otherwise, the success of the GET would look like that of the write. Only clients with cookies follow such a
    // redirect, as a browser does after the user has submitted a form. The client of this test has none.
    const struct {
        const char* method;
        int status;
        bool toOtherServer;
        bool isFollowed;
    } cases[] = {
        // A redirect to another server turns every write into a GET, even with status 307: our client never sends the
        // body of a request to another server.
        {.method = "PUT", .status = 307, .toOtherServer = true, .isFollowed = false},
        {.method = "PUT", .status = 302, .toOtherServer = true, .isFollowed = false},
        {.method = "DELETE", .status = 302, .toOtherServer = true, .isFollowed = false},
        // On the same server, status 303 turns every write into a GET, and 302 only a POST.
        {.method = "POST", .status = 302, .toOtherServer = false, .isFollowed = false},
        {.method = "PUT", .status = 303, .toOtherServer = false, .isFollowed = false},
        // These requests keep their method.
        {.method = "PUT", .status = 307, .toOtherServer = false, .isFollowed = true},
        {.method = "PUT", .status = 302, .toOtherServer = false, .isFollowed = true},
        {.method = "GET", .status = 302, .toOtherServer = true, .isFollowed = true},
    };

    for (auto* server : {&server_, &otherServer_})
        server->SetAnswer("end", AgencyAnswer::Html("Welcome"));
    for (const auto& [method, status, toOtherServer, isFollowed] : cases) {
        RedirectTo(toOtherServer ? otherServer_ : server_, status);
        EXPECT_EQ(Send({.method = method}).status, isFollowed ? 200 : status)
            << method << ", status " << status << ", to the other server: " << toOtherServer;
    }
}

TEST_F(HttpClientTest, AfterTheMaximumNumberOfRedirectsTheNextOneIsReturned) {
    SetAnswer(AgencyAnswer::Redirect("/portal/again"));
    auto settings = Settings();
    settings.maxRedirects = 3;
    EXPECT_EQ(Send(settings, {}).status, 302);
    EXPECT_EQ(CountRequests(), 1 + settings.maxRedirects);
}

TEST_F(HttpClientTest, ARedirectToAFileIsNotFollowed) {
    SetAnswer(AgencyAnswer::Redirect("file:///etc/passwd"));
    const auto answer = Send({});
    EXPECT_EQ(answer.status, 302);
    EXPECT_EQ(answer.body, "") << "a server could read the user's files";
}

TEST_F(HttpClientTest, ARequestForAFileInsteadOfAWebAddressFails) {
    EXPECT_EQ(SendAndGetError(Settings(), {.address = "file:///etc/passwd"}),
              "Only web addresses can be asked, not \"file:\"");
}

TEST_F(HttpClientTest, AnAnswerWithAnErrorStatusOnlyThrowsIfTheCallerRequiresSuccess) {
    SetAnswer(AgencyAnswer::Unavailable());
    const auto answer = Send({});
    EXPECT_EQ(answer.status, 503);
    try {
        answer.RequireSuccess();
        ADD_FAILURE() << "Status 503 counts as success";
    } catch (const HttpException& e) {
        EXPECT_EQ(e.Status(), 503);
    }
}

TEST_F(HttpClientTest, ARequestFailsIfTheConnectionIsLostInTheMiddleOfTheAnswer) {
    SetAnswer(AgencyAnswer::CutOff());
    EXPECT_NE(SendAndGetError(Settings(), {}), "");
}

TEST_F(HttpClientTest, ARequestFailsIfNoServerIsRunningAtTheAddress) {
    EXPECT_NE(SendAndGetError({.baseAddress = "http://127.0.0.1:1/"}, {}), "");
}

TEST_F(HttpClientTest, TheMaximumLengthOfAnAnswerCountsAfterUnpacking) {
    // By default, an answer may have 256,000 bytes. The packed answer is much shorter.
    const QByteArray unpacked(300'000, 'a');
    SetAnswer({.body = GZip(unpacked), .headers = {{"Content-Encoding", "gzip"}}});
    EXPECT_EQ(SendAndGetError(Settings(), {}), "The answer is longer than 256000 bytes");
    auto settings = Settings();
    settings.maxAnswerBytes = unpacked.size();
    EXPECT_EQ(Send(settings, {}).body, unpacked);
}

TEST_F(HttpClientTest, ARequestWithoutAnAnswerEndsAtItsTimeoutAndNotBefore) {
    SetAnswer(AgencyAnswer::Stall());
    ManualClock clock;
    auto request = StartRequest();
    const qint64 timeout = *Settings().timeout;
    clock.Advance(timeout - 1);
    ProcessDueEvents();
    EXPECT_FALSE(request.isReady()) << "The request has ended too early";
    clock.Advance(1);
    EXPECT_THROW(WaitFor(std::move(request)), HttpTimeout);
}

TEST_F(HttpClientTest, ARequestCanBeStoppedWhileItWaitsForItsAnswer) {
    SetAnswer(AgencyAnswer::Stall());
    std::stop_source stop;
    auto request = StartRequest(stop.get_token());
    stop.request_stop();
    EXPECT_THROW(WaitFor(std::move(request)), TaskCancelled);
}

TEST_F(HttpClientTest, AfterAStopNoFurtherRequestIsSent) {
    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(WaitFor(HttpClient(Settings()).Send({}, stop.get_token())), TaskCancelled);
    EXPECT_EQ(CountRequests(), 0);
}

TEST_F(HttpClientTest, AnUploadFailsIfTheServerConfirmsNoData) {
    // This server accepts no connections, so the operating system soon stops accepting data for it.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    server.pauseAccepting();
    auto settings = Settings();
    settings.baseAddress = QStringLiteral("http://127.0.0.1:%1/").arg(server.serverPort());
    settings.timeout = std::nullopt;
    HttpClient::SetTransport({.tcpUserTimeoutMs = 300});
    const auto restore = qScopeGuard([] { HttpClient::SetTransport({}); });
    const QByteArray moreThanTheSystemBuffers(30'000'000, 'x');
    EXPECT_NE(SendAndGetError(settings, {.method = "PUT", .body = HttpBody{moreThanTheSystemBuffers}}), "")
        << "The upload counts as complete";
}

TEST_F(HttpClientTest, FiftyRequestsRunInParallel) {
    // The server answers none of the requests until all have arrived.
    SetAnswer(AgencyAnswer::Stall());
    constexpr int RequestCount = 50;
    std::vector<Task<HttpResponse>> requests;
    for (int i = 0; i < RequestCount; ++i)
        requests.push_back(HttpClient(Settings()).Send({}));
    ASSERT_TRUE(RunUntil([&] { return CountRequests() == RequestCount; }));
    server_.SendHeldAnswers();
    for (auto& request : requests)
        EXPECT_EQ(WaitFor(std::move(request)).status, 200);
}

TEST_F(HttpClientTest, ACookieIsOnlySentBelowThePathForWhichTheServerHasSetIt) {
    SetAnswer({.headers = {{"Set-Cookie", "session=s1; Path=/portal; HttpOnly"}}});
    const auto settings = SettingsWithCookies();
    const auto sendAndGetSentCookies = [&](const HttpClient::Settings& client, const QString& address) {
        Send(client, {.address = address});
        return server_.Requests().back().headers.Get("Cookie");
    };
    EXPECT_EQ(sendAndGetSentCookies(settings, "/portal/sign-in"), "") << "the server hasn't set the cookie yet";
    EXPECT_EQ(sendAndGetSentCookies(settings, "/portal/batches"), "session=s1");
    EXPECT_EQ(sendAndGetSentCookies(settings, "/images/"), "");
    EXPECT_EQ(sendAndGetSentCookies(Settings(), "/portal/batches"), "") << "Another client has sent the cookie";
    settings.cookies->Clear("127.0.0.1");
    EXPECT_EQ(sendAndGetSentCookies(settings, "/portal/batches"), "") << "The cookie wasn't deleted";
}

TEST_F(HttpClientTest, TheProgramCanSetAndDeleteTheCookiesOfAServer) {
    AcceptAllRequests();
    const auto settings = SettingsWithCookies();
    const auto sendAndGetSentCookies = [&] {
        Send(settings, {});
        return server_.Requests().back().headers.Get("Cookie");
    };
    settings.cookies->Add({"region", "eu", "127.0.0.1"});
    settings.cookies->Add({"other", "o1", "elsewhere.example"});
    EXPECT_EQ(sendAndGetSentCookies(), "region=eu") << "only the first cookie belongs to this server";
    settings.cookies->Clear("127.0.0.1");
    EXPECT_EQ(sendAndGetSentCookies(), "");
}

TEST_F(HttpClientTest, ADownloadIsSavedToAFileAndNotKeptInMemory) {
    const QTemporaryDir folder;
    const auto path = folder.filePath("tool.zip");
    const QByteArray content(1'000'000, 'z');
    SetAnswer({.body = content});
    EXPECT_EQ(Send({.saveTo = path}).body, "");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), content);
}

TEST_F(HttpClientTest, AnIncompleteDownloadLeavesNoFile) {
    const QTemporaryDir folder;
    const auto path = folder.filePath("tool.zip");
    SetAnswer({.body = QByteArray(1'000'000, 'z'), .delivery = AgencyAnswer::Delivery::CutOff});
    EXPECT_NE(SendAndGetError(Settings(), {.saveTo = path}), "");
    EXPECT_FALSE(QFile::exists(path));
}

TEST_F(HttpClientTest, IfADownloadIsRefusedTheErrorMessageIsNotSavedAsTheFile) {
    const QTemporaryDir folder;
    const auto path = folder.filePath("tool.zip");
    SetAnswer(AgencyAnswer::Unavailable());
    EXPECT_EQ(Send({.saveTo = path}).body, "Try again later");
    EXPECT_FALSE(QFile::exists(path));
}

TEST_F(HttpClientTest, ADownloadFailsIfItsFileCannotBeWritten) {
    const QTemporaryDir folder;
    SetAnswer({.body = "content"});
    EXPECT_NE(SendAndGetError(Settings(), {.saveTo = folder.filePath("no/such/folder")}), "");
}

TEST_F(HttpClientTest, TheNumberOfSentBytesIsReportedDuringAnUpload) {
    constexpr qint64 Size = 5 * 1024 * 1024;
    // The server answers with the number of bytes that it has received.
    server_.SetAnswer(
        {}, [](const AgencyRequest& request) { return AgencyAnswer{.body = QByteArray::number(request.body.size())}; });
    std::vector<qint64> reported;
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
