#include "PortalPeer.h"

#include <QSslKey>

namespace Velmora {
namespace {

using StandInServer = PortalPeer;

TEST_F(StandInServer, SpoilsTheNthRequestBeforeOrAfterItsWork) {
    const struct {
        Trouble trouble;
        int status;
        bool isDone;
    } cases[] = {
        {Trouble::Fail, 503, false},          {Trouble::Refuse, 401, false}, {Trouble::SignInPage, 200, false},
        {Trouble::FailAfterwards, 503, true}, {Trouble::CutOff, 0, true},    {Trouble::Nonsense, 200, true},
        {Trouble::EmptyObject, 200, true},
    };

    for (const auto& [trouble, status, isDone] : cases) {
        SCOPED_TRACE(int(trouble));
        Start();
        agency_->Disturb(2, trouble);
        EXPECT_EQ(Call("GET", "accounts/me").status, 200);
        Send("POST", agency_->Address("backend/events"), "{}", {{"Content-Type", "application/json"}});
        EXPECT_EQ(agency_->Disturbed(), "");
        const Reply spoiled = Call("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}});
        EXPECT_EQ(spoiled.status, status);
        EXPECT_TRUE(spoiled["id"].isUndefined());
        EXPECT_EQ(agency_->Disturbed(), "POST portal/api/batches");
        EXPECT_EQ(ThePortal()->Batches().size(), isDone ? 1u : 0u);
        EXPECT_EQ(Call("GET", "accounts/me").status, 200);
    }
}

TEST_F(StandInServer, IsNoFasterThanItsLine) {
    CreateContribution();
    agency_->Throttle(10e6, 30);
    QElapsedTimer time;
    time.start();
    SendPart(1, QByteArray(1'000'000, 'a'));
    EXPECT_GE(time.elapsed(), 2 * 30 + 100 - 5);
}

TEST_F(StandInServer, SpeaksTLSWithTheKeyThatItNames) {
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
