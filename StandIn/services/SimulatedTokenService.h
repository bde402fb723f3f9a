#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

namespace Velmora {

/// Signs users in with a name and password. The image API and the exchange API accept its tokens.
class SimulatedTokenService : public SimulatedService {
public:
    /// The user name and password of the simulated contributors. Tests store them in the program's account.
    static constexpr char User[] = "ada", Password[] = "open sesame+&";

    struct TokenOwner {
        AgencySite brand;
        QString user;
    };

    /// The users who can sign in, with their passwords. The account `FallbackUser` in deployment.json can always sign
    /// in. The program uses it for users who haven't entered a password.
    QHash<QString, QString> passwords = {{User, Password}};

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Returns the owner of the token in a request. Throws HttpError if the token is missing, has expired or belongs to
    /// the other brand.
    TokenOwner GetTokenOwner(const AgencyRequest& request, AgencySite brand) const;

    void ExpireTokens() { tokens_.clear(); }

private:
    struct Token {
        TokenOwner owner;
        QDateTime expiresAt;
    };

    QHash<QByteArray, Token> tokens_;
};

} // namespace Velmora
