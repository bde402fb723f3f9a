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
    struct Grant {
        QString key, handle, token;
    };

    /// How many seconds new tokens last, by the program's Clock.
    int tokenLifetime = 3600;

    /// A renewed token comes with an API key of its own. The next renewal still takes that of the sign-in.
    bool renewsKeys = false;

    explicit SignInRelay(AgencyServer& server);

    /// Answers the sign-in page; Backend hands the relay's steps to Step.
    AgencyAnswer Answer(const AgencyRequest& request) override;
    AgencyAnswer Step(const AgencyRequest& request);

    /// Does for the sign-in that was begun last what the user's click in the browser does. Throws when none was.
    void ClickSignIn(AgencySite site);

    /// Signs in without the relay.
    Grant Admit(AgencySite site);

    /// The portal refuses all tokens given so far. They can be renewed.
    void ExpireTokens() { tokens_.clear(); }

    /// The portal refuses all tokens given so far, and they can't be renewed.
    void RevokeAll();

    /// Whose token this is, while it lasts.
    std::optional<AgencySite> HolderOf(const QString& token) const;

    /// The API key that goes with this token.
    QString KeyFor(const QString& token) const { return tokens_[token].key; }

    /// The API key of a sign-in.
    static QString KeyOf(AgencySite site);

    /// Who signed in last. The portal's web site takes its visitor for that one.
    std::optional<AgencySite> Latest() const { return latest_; }

private:
    struct Token {
        AgencySite site;
        QDateTime until;
        QString key;
    };

    QString Begin(const QString& state);
    std::optional<Grant> Renew(const QString& key, const QString& handle);
    QString NewToken(AgencySite site);
    AgencyAnswer Exchange(const AgencyRequest& request, QStringView path);
    AgencyAnswer Knock(const AgencyRequest& request);
    void Save() const;

    AgencyServer& server_;
    /// By state value. Without a grant the user has not clicked yet.
    QHash<QString, std::optional<Grant>> signIns_;
    QString lastState_;
    QHash<QString, AgencySite> handles_;
    QHash<QString, Token> tokens_;
    std::optional<AgencySite> latest_;
};

} // namespace Velmora
