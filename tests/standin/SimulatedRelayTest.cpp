#include "StandInTest.h"
#include "backend/RelayProofs.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

namespace Velmora {
namespace {

/// The names of the members in the relay's messages.
constexpr auto StepCode = "F2", State = "F1", PageAddress = "F4", Token = "F6", RefreshToken = "F7", ApiKey = "F10",
               Proof = "F15";

/// Tests the stand-in's relay, with which a user signs in. The program sends it a random text, the state value, and
/// gets the address of a sign-in page. When the user has signed in there, the relay returns a token for this state
/// value.
class SimulatedRelayTest : public StandInTest {
protected:
    /// Sends an encrypted request to the relay and returns the decrypted answer. If the relay rejects the request,
    /// returns only the `status`.
    QJsonObject CallRelay(QStringView path, QJsonObject bundle) {
        const auto& all = Deployment::Current().passphrases;
        const auto computer = Relay::ComputerInfo::Current();
        const auto [code, member, out, back, proofs] =
            path == Relay::PagePath
                ? std::tuple(1910, "C840013", all.PageRequest, all.PageAnswer,
                             Relay::ComputeAuthenticityProofsForSignInPage(computer, bundle.value("F1").toString(), 7))
            : path == Relay::TokenPath
                ? std::tuple(1920, "C942611", all.TokenRequest, all.TokenAnswer,
                             Relay::ComputeAuthenticityProofsForTokenRequest(computer, "run", "", 7))
                : std::tuple(1930, "C035959", all.RenewRequest, all.RenewAnswer,
                             Relay::ComputeAuthenticityProofsForTokenRenewal(computer, 7));
        const QJsonObject usual{{"F2", code}, {"F12", "run"}, {"F14", 7}, {"F15", proofs.request},
                                {"F16", "a"}, {"F17", "b"}};
        for (const QString& name : usual.keys())
            if (!bundle.contains(name))
                bundle[name] = usual[name];
        const QJsonObject envelope{{"SoftVersion", "1.0.0.0"},
                                   {member, Crypto::EncryptAesToString(out, QJsonDocument(bundle).toJson())}};
        const Reply reply =
            Send("POST", agency_->Address("backend/" + path.toString()), QJsonDocument(envelope).toJson(),
                 {{"Content-Type", "application/json"}, {Relay::ComputerInfoHeader, QString(computer.ToHttpHeader())}});
        if (reply.status != 200)
            return {{"status", reply.status}};
        const QJsonObject answer =
            QJsonDocument::fromJson(Crypto::DecryptAesString(back, reply[member].toString()).toUtf8()).object();
        EXPECT_EQ(answer[Proof], proofs.answer);
        return answer;
    }

    /// Returns the address of the sign-in page.
    QString RequestPage(const QString& state) {
        return CallRelay(Relay::PagePath, {{State, state}}).value(PageAddress).toString();
    }

    /// Opens the sign-in page, and clicks the link for the user of Quarrin.
    void SimulateUserSigningIn(const QString& page) {
        const QString link =
            QString(Send("GET", page).body).section("href='", 2, 2).section('\'', 0, 0).replace("&amp;", "&");
        EXPECT_EQ(Send("GET", page.section('?', 0, 0) + link).status, 200);
    }

    /// Asks for the result of the sign-in. The answer contains a token if the user has signed in.
    QJsonObject RequestToken(const QString& state) { return CallRelay(Relay::TokenPath, {{State, state}}); }

    /// Signs in as the user of Quarrin. Returns the relay's answer.
    QJsonObject SignInOnPage() {
        SimulateUserSigningIn(RequestPage("state"));
        return RequestToken("state");
    }

    /// Requests a new token for an earlier sign-in.
    QJsonObject Renew(const QJsonObject& signIn) {
        return CallRelay(Relay::RenewPath, {{RefreshToken, signIn[RefreshToken]}, {ApiKey, signIn[ApiKey]}});
    }

    /// Requests the user's account from the portal. This needs a valid token and the API key that belongs to it.
    Reply RequestAccount(const QJsonValue& apiKey, const QJsonValue& token) {
        signIn_.apiKey = apiKey.toString();
        signIn_.token = token.toString();
        return CallPortal("GET", "accounts/me");
    }
};

TEST_F(SimulatedRelayTest, ASignInNeedsAClickOnItsPage) {
    // This text contains + / and =, which must be encoded in the address of the page.
    const QString state = "a+b/c==";
    const QString page = RequestPage(state);
    EXPECT_FALSE(RequestToken(state).contains(Token)) << "signed in before the click";
    SimulateUserSigningIn(page);
    EXPECT_FALSE(RequestToken("another").contains(Token)) << "an unknown state value led to a sign-in";
    EXPECT_TRUE(RequestToken(state).contains(Token));
}

TEST_F(SimulatedRelayTest, ARequestWithAForgedProofIsRejected) {
    EXPECT_EQ(CallRelay(Relay::PagePath, {{State, "a"}, {Proof, "forged"}}).value("status"), 403);
}

TEST_F(SimulatedRelayTest, ASignInCanBeRenewedAfterARestartOfTheStandIn) {
    // The stand-in is the server that simulates the agency. It stores its data in this folder.
    const QString folder = GetTempPath("agency");
    Start(folder);
    const QJsonObject signIn = SignInOnPage();
    Start(folder);
    const QJsonObject renewed = Renew(signIn);
    EXPECT_EQ(RequestAccount(signIn[ApiKey], renewed[Token])["domain"], "quarrin.example");
}

TEST_F(SimulatedRelayTest, ARenewedSignInCanHaveANewAPIKey) {
    // Each request to the portal contains a token and an API key. When the program renews the token, the real relay may
    // return a new API key, too. This option simulates that.
    const QJsonObject signIn = SignInOnPage();
    agency_->GetService<SimulatedSignInRelay>()->renewsApiKeys = true;
    const QJsonObject renewed = Renew(signIn);
    EXPECT_EQ(RequestAccount(signIn[ApiKey], renewed[Token]).status, 401) << "the new token works with the old API key";
    EXPECT_EQ(RequestAccount(renewed[ApiKey], renewed[Token]).status, 200);
}

TEST_F(SimulatedRelayTest, ARevokedSignInCannotBeUsedOrRenewed) {
    // The relay returns a token for requests to the portal, and renews it later. After a sign-in is revoked, the portal
    // must refuse the token, and the relay must not renew it.
    const QJsonObject signIn = SignInOnPage();
    const QJsonValue token = Renew(signIn)[Token];
    EXPECT_EQ(RequestAccount(signIn[ApiKey], token).status, 200);
    agency_->GetService<SimulatedSignInRelay>()->RevokeAllTokens();
    EXPECT_EQ(RequestAccount(signIn[ApiKey], token).status, 401) << "the old token is still valid";
    const QJsonObject refusal = Renew(signIn);
    EXPECT_FALSE(refusal.contains(Token)) << "the relay returns a new token";
    const QStringList membersOfEachAnswer = {Proof, StepCode};
    EXPECT_EQ(refusal.keys(), membersOfEachAnswer);
}

} // namespace
} // namespace Velmora
