#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

namespace Velmora {

/// Signs users in for the image API and the further API, by name and password.
class TokenService : public AgencyService {
public:
    /// What a test enters as the account's credentials of either site.
    static constexpr char User[] = "ada", Password[] = "open sesame+&";

    struct TokenOwner {
        AgencySite brand;
        QString user;
    };

    /// By user name. The installation's fallback account is let in too.
    QHash<QString, QString> passwords = {{User, Password}};

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Whose token a request carries. Throws a Refusal unless it has one that lasts, for that brand.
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
