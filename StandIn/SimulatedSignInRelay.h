#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

namespace Velmora {

class SimulatedAgency;

/// The portal's sign-in page, and the part of our backend that passes a sign-in from this page to the program.
class SimulatedSignInRelay : public SimulatedService {
public:
    /// What the program gets when the user has signed in.
    struct SignInResult {
        QString apiKey, refreshToken, token;
    };

    /// How many seconds a new token is valid.
    int tokenLifetimeSeconds = 3600;

    /// Makes each renewal of a token return a new API key, too. But the next renewal must still be requested with the
    /// first API key, which the program got when the user signed in.
    bool renewsApiKeys = false;

    explicit SimulatedSignInRelay(SimulatedAgency& server);

    /// Returns the HTML page on which the user chooses a contributor. Also handles the click on one, which completes
    /// the sign-in.
    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Answers the program's requests for a sign-in. SimulatedBackend calls this.
    AgencyAnswer AnswerSignInRequest(const AgencyRequest& request);

    /// Completes the latest sign-in, as if the user had chosen this site's contributor on the sign-in page. Throws
    /// Exception if the program hasn't started a sign-in.
    void SimulateUserSigningIn(AgencySite site);

    /// Signs in without the sign-in page, for tests that need a token at once.
    SignInResult SignInWithoutWebPage(AgencySite site);

    /// Makes the portal reject all current tokens. The program can renew them.
    void ExpireTokens() { tokens_.clear(); }

    /// Makes the portal reject all current tokens, and their renewal, too. The user must sign in again.
    void RevokeAllTokens();

    /// Returns the site to which this token belongs. Returns nullopt if the token is unknown or has expired.
    std::optional<AgencySite> FindSiteForToken(const QString& token) const;

    /// Returns the API key that requests with this token must contain.
    QString GetApiKeyForToken(const QString& token) const { return tokens_[token].apiKey; }

    /// Returns the API key that each sign-in at this site gets.
    static QString GetApiKeyForSite(AgencySite site);

    /// Returns the site of the latest sign-in or renewal of a token: Quarrin or Lumbre. If the portal's sign-in form is
    /// sent without a user name, the portal signs in the simulated contributor of this site.
    std::optional<AgencySite> GetLastSignedInSite() const { return lastSignedInSite_; }

private:
    struct Token {
        AgencySite site;
        QDateTime expiresAt;
        QString apiKey;
    };

    QString BeginSignIn(const QString& state);
    std::optional<SignInResult> RenewSignIn(const QString& apiKey, const QString& refreshToken);
    QString CreateToken(AgencySite site);
    AgencyAnswer AnswerEncryptedSignInRequest(const AgencyRequest& request, QStringView path);
    AgencyAnswer AnswerPlainJsonSignInRequest(const AgencyRequest& request);
    void Save() const;

    SimulatedAgency& server_;
    /// The sign-ins by their state value, a text that the program chooses. The program asks for the result with the
    /// same text. The result is missing until the user has chosen a contributor on the sign-in page.
    QHash<QString, std::optional<SignInResult>> signIns_;
    QString lastState_;
    QHash<QString, AgencySite> sitesByRefreshToken_;
    QHash<QString, Token> tokens_;
    std::optional<AgencySite> lastSignedInSite_;
};

} // namespace Velmora
