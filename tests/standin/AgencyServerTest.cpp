#include "StandInTest.h"

#include <QSslKey>

namespace Velmora {
namespace {

using StandInServer = StandInTest;

TEST_F(StandInServer, AnInjectedFaultSpoilsOnlyTheNthRequest) {
    const struct {
        ServiceFault trouble;
        int status;
        bool isDone;
    } cases[] = {
        {ServiceFault::Unavailable, 503, false}, {ServiceFault::Unauthorized, 401, false},
        {ServiceFault::SignInPage, 200, false},  {ServiceFault::UnavailableAfterWork, 503, true},
        {ServiceFault::CutOff, 0, true},         {ServiceFault::Nonsense, 200, true},
        {ServiceFault::EmptyObject, 200, true},
    };

    for (const auto& [trouble, status, isDone] : cases) {
        SCOPED_TRACE(int(trouble));
        Start();
        agency_->InjectFault(2, trouble);
        EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);
        // A request to the backend lies between the two portal requests and must not count. GET
        // accounts/me is the first, this one is skipped, and POST batches is the second, which is
        // spoiled.
        Send("POST", agency_->Address("backend/events"), "{}", {{"Content-Type", "application/json"}});
        EXPECT_EQ(agency_->GetFaultyRequest(), "");
        const Reply spoiled =
            CallPortal("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}});
        EXPECT_EQ(spoiled.status, status);
        EXPECT_TRUE(spoiled["id"].isUndefined());
        EXPECT_EQ(agency_->GetFaultyRequest(), "POST portal/api/batches");
        // The answer alone doesn't show whether the work was done: 503 occurs with and without a
        // new batch.
        EXPECT_EQ(GetPortal()->Batches().size(), isDone ? 1u : 0u);
        EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);
    }
}

TEST_F(StandInServer, AThrottledServerTakesAsLongAsASlowConnection) {
    CreateContribution();
    agency_->Throttle(10e6, 30);
    QElapsedTimer time;
    time.start();
    SendPart(1, QByteArray(1'000'000, 'a'));
    // At 10e6 bytes per second, 1,000,000 bytes take 100 ms. Two delays of 30 ms are added and 5
    // ms are tolerated, so the limit is 155 ms.
    EXPECT_GE(time.elapsed(), 2 * 30 + 100 - 5);
}

TEST_F(StandInServer, TheSecurePortUsesTheKeyWhosePinItReturns) {
    const auto secure = agency_->ListenSecurely();
    QNetworkRequest request{QUrl(secure.address + "backend/versions")};
    QSslConfiguration trust = request.sslConfiguration();
    // This replaces the usual authorities, so the connection succeeds only with the server's own
    // certificate.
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
