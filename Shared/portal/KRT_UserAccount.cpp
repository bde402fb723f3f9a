/*
 * Copies the portal's data about the signed-in user and the account into the settings. Both
 * arguments have the same type, so the compiler won't notice if they are swapped: the IDs, sign-in
 * name and roles come from `user`, the domain, tier and personal names from `account`.
 */
#include "portal/KRT_UserAccount.h"

#include "settings/Admin.h"

namespace Velmora {

void ReadFromKRT(Admin& admin, const KRT_UserAccount& user, const KRT_UserAccount& account) {
    admin.Change([&](AdminFields& f) {
        // If another user has signed in, the next sync must fetch everything, since earlier syncs fetched the work of
        // the former user.
        if (!f.UserID.isEmpty() && f.UserID != user.id)
            for (const AdminFlag all : {AdminFlag::FullSyncRequested, AdminFlag::ImportFullPortfolio})
                f.Flags.Set(all, true);
        // This must stay below the comparison with the former ID. At a first sign-in that ID is
        // empty, so no full sync is requested.
        f.UserID = user.id;
        f.IntegrationID = user.integration_id;
        f.VendorID = user.vendor_id ? QString::number(*user.vendor_id) : QString();
        f.SignatoryID = user.signatory_id;
        f.UserName = f.LoginData.UserName = user.username;
        f.LumbreUserName = user.lumbre_username;
        f.Email = user.email;
        f.Flags.Set(AdminFlag::NeedsEnrollment, user.needs_enrollment);
        // If the answer has no roles, the stored ones are kept.
        if (user.roles)
            f.Roles.ReadFromKRT(*user.roles);
        f.Domain = account.domain;
        f.Tier = account.tier;
        f.LumbreUserID = account.lumbre_user_id;
        f.FirstName = account.first_name;
        f.LastName = account.last_name;
        f.Flags.Set(AdminFlag::Terminated, account.terminated);
        f.UserDataReadOn = DateTime::Now();
    });
}

} // namespace Velmora
