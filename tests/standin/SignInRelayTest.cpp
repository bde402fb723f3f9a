#include "StandInTest.h"
#include "backend/RelayProofs.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

namespace Velmora {
namespace {

class StandInRelay : public StandInTest {
protected:
    /// Sends an encrypted request to the relay and returns the decrypted answer. If the relay rejects the request,
    /// returns only the `status`. The names of the members are those of the protocol: "F1" is the state value of the
    /// sign-in, "F6" the token, "F7" the refresh token, "F10" the API key and "F15" the proof.
    QJsonObject CallRelay(QStringView path, QJsonObject bundle) {
        const auto& all = Deployment::Current().passphrases;
        const auto machine = Relay::Machine::Current();
        const auto [code, member, out, back, proofs] =
            path == Relay::PagePath
                ? std::tuple(1910, "C840013", all.PageRequest, all.PageAnswer,
                             Relay::ComputeSignInPageProofs(machine, bundle.value("F1").toString(), 7))
            : path == Relay::TokenPath
                ? std::tuple(1920, "C942611", all.TokenRequest, all.TokenAnswer,
                             Relay::ComputeTokenProofs(machine, "run", "", 7))
                : std::tuple(1930, "C035959", all.RenewRequest, all.RenewAnswer, Relay::ComputeRenewProofs(machine, 7));
        const QJsonObject usual{{"F2", code}, {"F12", "run"}, {"F14", 7}, {"F15", proofs.request},
                                {"F16", "a"}, {"F17", "b"}};
        for (const QString& name : usual.keys())
            if (!bundle.contains(name))
                bundle[name] = usual[name];
        const QJsonObject envelope{{"SoftVersion", "1.0.0.0"},
                                   {member, Crypto::EncryptAesToString(out, QJsonDocument(bundle).toJson())}};
        const Reply reply =
            Send("POST", agency_->Address("backend/" + path.toString()), QJsonDocument(envelope).toJson(),
                 {{"Content-Type", "application/json"}, {Relay::MachineHeader, QString(machine.ToHeader())}});
        if (reply.status != 200)
            return {{"status", reply.status}};
        const QJsonObject answer =
            QJsonDocument::fromJson(Crypto::DecryptAesString(back, reply[member].toString()).toUtf8()).object();
        EXPECT_EQ(answer["F15"], proofs.answer);
        return answer;
    }
};

TEST_F(StandInRelay, ASignInNeedsAClickAndCanBeRenewedUntilItIsRevoked) {
    Start(GetTempPath("agency"));
    // The state value contains + / and =, which must be encoded in the address of the sign-in page.
    const QString state = "a+b/c==";
    EXPECT_EQ(CallRelay(Relay::PagePath, {{"F1", state}, {"F15", "forged"}}).value("status"), 403);
    const QString page = CallRelay(Relay::PagePath, {{"F1", state}}).value("F4").toString();
    const QString link =
        QString(Send("GET", page).body).section("href='", 2, 2).section('\'', 0, 0).replace("&amp;", "&");
    EXPECT_FALSE(CallRelay(Relay::TokenPath, {{"F1", state}}).contains("F6")) << "signed in before the click";

    EXPECT_EQ(Send("GET", page.section('?', 0, 0) + link).status, 200);
    EXPECT_FALSE(CallRelay(Relay::TokenPath, {{"F1", "another"}}).contains("F6"))
        << "an unknown state value led to a sign-in";
    const QJsonObject signIn = CallRelay(Relay::TokenPath, {{"F1", state}});

    Start(GetTempPath("agency"));
    const QJsonObject stored{{"F7", signIn["F7"]}, {"F10", signIn["F10"]}};
    signIn_ = {signIn["F10"].toString(), {}, CallRelay(Relay::RenewPath, stored).value("F6").toString()};
    EXPECT_EQ(CallPortal("GET", "accounts/me")["domain"], "quarrin.example");

    agency_->GetService<SignInRelay>()->renewsApiKeys = true;
    const QJsonObject renewed = CallRelay(Relay::RenewPath, stored);
    signIn_.token = renewed["F6"].toString();
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "the new token worked with the old API key";
    signIn_.apiKey = renewed["F10"].toString();
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);

    agency_->GetService<SignInRelay>()->RevokeAllTokens();
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401);
    EXPECT_EQ(CallRelay(Relay::RenewPath, stored).keys(), (QStringList{"F15", "F2"}))
        << "a revoked sign-in was renewed";
}

} // namespace
} // namespace Velmora
