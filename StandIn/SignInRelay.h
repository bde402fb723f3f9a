#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

namespace Velmora {

class AgencyServer;

/// The portal's authorisation service, and the relay of the product's backend that leads to it.
class SignInRelay : public AgencyService {
public:
    /// What a sign-in gives the program.
    struct SignInResult {
        QString apiKey, refreshToken, token;
    };

    /// How many seconds new tokens last, by the program's Clock.
    int tokenLifetimeSeconds = 3600;

    /// A renewed token comes with an API key of its own. The next renewal still takes that of the sign-in.
    bool renewsApiKeys = false;

    explicit SignInRelay(AgencyServer& server);

    /// Answers the sign-in page; Backend hands the relay's steps to Step.
    AgencyAnswer Answer(const AgencyRequest& request) override;
    AgencyAnswer AnswerRelayStep(const AgencyRequest& request);

    /// Does for the sign-in that was begun last what the user's click in the browser does. Throws when none was.
    void ClickSignIn(AgencySite site);

    /// Signs in without the relay.
    SignInResult SignInDirectly(AgencySite site);

    /// The portal refuses all tokens given so far. They can be renewed.
    void ExpireTokens() { tokens_.clear(); }

    /// The portal refuses all tokens given so far, and they can't be renewed.
    void RevokeAllTokens();

    /// Whose token this is, while it lasts.
    std::optional<AgencySite> FindSiteForToken(const QString& token) const;

    /// The API key that goes with this token.
    QString GetApiKeyForToken(const QString& token) const { return tokens_[token].apiKey; }

    /// The API key of a sign-in.
    static QString GetApiKeyForSite(AgencySite site);

    /// Who signed in last. The portal's web site takes its visitor for that one.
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
    AgencyAnswer AnswerEnvelope(const AgencyRequest& request, QStringView path);
    AgencyAnswer AnswerKnock(const AgencyRequest& request);
    void Save() const;

    AgencyServer& server_;
    /// By state value. Without a grant the user has not clicked yet.
    QHash<QString, std::optional<SignInResult>> signIns_;
    QString lastState_;
    QHash<QString, AgencySite> sitesByRefreshToken_;
    QHash<QString, Token> tokens_;
    std::optional<AgencySite> lastSignedInSite_;
};

} // namespace Velmora
