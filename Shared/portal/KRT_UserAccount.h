#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

class Admin;

/// The portal's data about an account.
struct KRT_UserAccount {
    struct Preferences {
        QString locale;

        template <class V>
        void Fields(V& v) {
            v("locale", locale);
        }
    };

    QString id, email, first_name, last_name, domain, integration_id, lumbre_user_id, lumbre_username, signatory_id,
        username;
    std::optional<qint64> vendor_id;
    std::optional<std::vector<QString>> roles;
    QString locale, name;
    bool needs_enrollment = false;
    bool terminated = false;
    QString tier;
    std::optional<Preferences> preferences;

    template <class V>
    void Fields(V& v) {
        v("id", id)("email", email)("first_name", first_name)("last_name", last_name)("domain", domain);
        v("integration_id", integration_id)("lumbre_user_id", lumbre_user_id)("lumbre_username", lumbre_username);
        v("signatory_id", signatory_id)("username", username)("vendor_id", vendor_id)("roles", roles);
        v("locale", locale)("name", name)("needs_enrollment", needs_enrollment)("terminated", terminated);
        v("tier", tier)("preferences", preferences);
    }
};

/// Copies the portal's data into the account. Two answers are needed, since each may lack some members: `user` is the
/// answer for the ID "me" (PortalProtocol::OwnAccount), and `account` the one for the user's real ID.
void ReadFromKRT(Admin& admin, const KRT_UserAccount& user, const KRT_UserAccount& account);

} // namespace Velmora
