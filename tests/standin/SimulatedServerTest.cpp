#include "StandInTest.h"

#include <QSslKey>

namespace Velmora {
namespace {

using SimulatedServerTest = StandInTest;

TEST_F(SimulatedServerTest, AnInjectedFaultSpoilsOnlyTheNthRequest) {
    // Tests use such faults to simulate a bad connection. After some of them, the portal has done its work, but the
    // program doesn't get the answer.
    constexpr int LostConnection = 0;

    const struct {
        const char* label;
        ServiceFault fault;
        int status;
        bool createsBatch;
    } cases[] = {
        {.label = "Unavailable", .fault = ServiceFault::Unavailable, .status = 503, .createsBatch = false},
        {.label = "Unauthorized", .fault = ServiceFault::Unauthorized, .status = 401, .createsBatch = false},
        {.label = "SignInPage", .fault = ServiceFault::SignInPage, .status = 200, .createsBatch = false},
        {.label = "UnavailableAfterWork",
         .fault = ServiceFault::UnavailableAfterWork,
         .status = 503,
         .createsBatch = true},
        {.label = "CutOff", .fault = ServiceFault::CutOff, .status = LostConnection, .createsBatch = true},
        {.label = "Nonsense", .fault = ServiceFault::Nonsense, .status = 200, .createsBatch = true},
        {.label = "EmptyObject", .fault = ServiceFault::EmptyObject, .status = 200, .createsBatch = true},
    };

    for (const auto& [label, fault, status, createsBatch] : cases) {
        SCOPED_TRACE(label);
        Start();
        const int spoiledRequest = 2;
        agency_->InjectFault(spoiledRequest, fault);
        EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200) << "the first request failed, not the second one";
        // The program may report to its backend at any time, so these requests don't count.
        Send("POST", agency_->Address("backend/events"), "{}", {{"Content-Type", "application/json"}});
        EXPECT_EQ(agency_->GetRequestHitByInjectedFault(), "")
            << "a report to the backend counted as the second request";
        const Reply spoiled =
            CallPortal("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}});
        EXPECT_EQ(spoiled.status, status);
        EXPECT_TRUE(spoiled["id"].isUndefined()) << "the answer arrived in spite of the fault";
        EXPECT_EQ(agency_->GetRequestHitByInjectedFault(), "POST portal/api/batches");
        EXPECT_EQ(GetPortal()->Batches().size(), createsBatch ? 1u : 0u);
        EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200) << "the third request failed, too";
    }
}

TEST_F(SimulatedServerTest, AThrottledServerTakesAsLongAsASlowConnection) {
    constexpr int BytesPerMs = 10'000, LatencyMs = 30, TransferMs = 100, TimerErrorMs = 5;
    CreateBatchWithContribution();
    agency_->Throttle(1000.0 * BytesPerMs, LatencyMs);
    QElapsedTimer time;
    time.start();
    // This sends two requests: the first one asks for the address to which the second one sends the part.
    SendPart(1, QByteArray(BytesPerMs * TransferMs, 'a'));
    EXPECT_GE(time.elapsed(), 2 * LatencyMs + TransferMs - TimerErrorMs);
}

TEST_F(SimulatedServerTest, TheSecurePortUsesTheKeyWhosePinItReturns) {
    // The program accepts only a server whose key it knows. It compares a hash of the key, which is called a pin.
    const auto secure = agency_->ListenSecurely();
    QNetworkRequest request{QUrl(secure.address + "backend/versions")};
    QSslConfiguration trust = request.sslConfiguration();
    trust.setCaCertificates(QSslCertificate::fromPath(secure.certificatePath));
    request.setSslConfiguration(trust);
    const std::unique_ptr<QNetworkReply> reply(network_.get(request));
    ASSERT_TRUE(RunUntil([&] { return reply->isFinished(); }));
    EXPECT_EQ(reply->readAll(), "{}") << reply->errorString().toStdString();
    const QByteArray key = reply->sslConfiguration().peerCertificate().publicKey().toDer();
    EXPECT_EQ(secure.pin, QString(QCryptographicHash::hash(key, QCryptographicHash::Sha256).toBase64()));
}

} // namespace
} // namespace Velmora
