#include "portal/AccountRefresh.h"

#include "agency/Statements.h"
#include "backend/ServiceClient.h"
#include "catalogue/Assets.h"
#include "portal/KRTAuth.h"
#include "portal/KRTCmd.h"
#include "portal/KRTUIAuth.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

namespace Velmora {

namespace {

/// True if the open account belongs to `user`. Somebody with the same name is the same user, even if the portal has
/// changed the ID.
bool OwnsOpenAccount(const KRT_UserAccount& user) {
    const AdminFields& owner = Dbs::Admin().Data();
    return owner.UserID == user.id || (!owner.UserName.isEmpty() && owner.UserName == user.username);
}

/// True if the catalogue contains uploaded work or royalty statements of somebody other than `user`. A sync would mix
/// them with the work of `user`.
bool HasWorkOfOtherUser(const KRT_UserAccount& user) {
    if (Dbs::Admin().Data().UserID.isEmpty() || OwnsOpenAccount(user))
        return false;
    const auto isKnownToAgency = [](const auto& record) { return !record->IsLocal(); };
    return std::ranges::any_of(Dbs::Batches(), isKnownToAgency) || std::ranges::any_of(Dbs::Assets(), isKnownToAgency)
           || Dbs::Statements().Count() > 0;
}

/// Finds another account on this computer that belongs to the same user, and returns its label. The label is empty if
/// the account's preferences were reset. Then this function returns the name of its folder.
Task<std::optional<QString>> FindOtherAccountAsync(QString userID) {
    for (const QString& folder : Env::ListAccountDirNames()) {
        if (folder == Env::Current().AccountDirName)
            continue;
        Admin account;
        if (co_await account.ReadFromFile(Admin::GetPathInAccount(folder)) && account.Data().UserID == userID)
            co_return account.GetLabel().isEmpty() ? folder : account.GetLabel();
    }
    co_return std::nullopt;
}

Task<bool> UpdateAccountAsync(PortalSignIn signIn, std::stop_token stop) {
    const HttpHeaders headers = signIn.IsComplete() ? KRTAuth::MakeHeaders(signIn) : HttpHeaders();
    const KRT_UserAccount user = co_await KRTCmd::GetAccountAsync(PortalProtocol::OwnAccount.toString(), stop, headers);
    // An answer without an ID must not overwrite the account's data.
    if (user.id.isEmpty())
        throw APIParseException(nullptr);
    if (HasWorkOfOtherUser(user)) {
        SignOut();
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::AccountOfAnotherContributor, user.username),
                                        AlertStyle::Warning);
        co_return false;
    }
    // After "Add Account", the browser may still be signed in as the contributor of another account. Two accounts of
    // the same contributor would upload and edit the same work without knowing of each other. But if the open account
    // already belongs to this contributor, such accounts exist since an earlier version, and both must stay usable.
    if (!OwnsOpenAccount(user)) {
        const auto otherAccount = co_await FindOtherAccountAsync(user.id);
        ThrowIfStopped(stop);
        if (otherAccount) {
            SignOut();
            Env::Platform().ShowAlertDialog(Env::rsc(Phrase::ContributorHasOtherAccount, user.username, *otherAccount),
                                            AlertStyle::Warning);
            co_return false;
        }
    }
    const KRT_UserAccount account = co_await KRTCmd::GetAccountAsync(user.id, stop, headers);
    if (account.domain.isEmpty())
        throw APIParseException(nullptr);
    ReadFromKRT(Dbs::Admin(), user, account);
    // Store the sign-in last. This starts the keyword lookups that are waiting for a sign-in, and they need the
    // account's data.
    if (signIn.IsComplete())
        KRTAuth::StoreSignIn(signIn);
    co_return true;
}

} // namespace

void SignOut() {
    KRTAuth::InvalidateAuthToken();
    KRTUIAuth::ClearCookies();
    Dbs::Admin().ForgetPortalSignIn();
}

Task<bool> RefreshUserDataAsync(std::stop_token stop) {
    try {
        co_return co_await VerifyAndStoreSignInAsync({}, stop);
    } catch (const std::exception&) {
        co_return false;
    }
}

Task<bool> VerifyAndStoreSignInAsync(PortalSignIn signIn, std::stop_token stop) {
    return ReportFailureAs(AppEvent::UserDataRefreshFailed, UpdateAccountAsync(std::move(signIn), std::move(stop)));
}

Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop) {
    try {
        FieldRestrictions fetched;
        for (const auto& [type, name] : EnumMembers<AssetAPIType>) {
            if (!Dbs::Admin().Data().Roles.UserCanUpload(type))
                continue;
            const auto answer = co_await KRTCmd::GetFieldRestrictionsAsync(Dbs::Admin().Data().UserID, type, stop);
            if (answer.body.empty())
                throw APIParseException(nullptr);
            fetched.ByType[type] = ReadFromKRT(answer, type);
            VL::ReportAppEvent(AppEvent::FieldRestrictionsRead, nullptr, QString::fromUtf8(Json::Write(answer)));
        }
        // `fetched` is empty if none of the account's roles allows an upload. Perhaps the agency has only renamed its
        // roles, so keep the old rules: without rules, the program can't upload any asset.
        if (fetched.ByType.empty())
            co_return;
        const bool haveChanged = fetched != Dbs::Admin().Data().FieldRestrictions;
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions = std::move(fetched);
            f.FieldRestrictionsFetchedOn = DateTime::Now();
        });
        // The rules decide which fields of an asset are shown and which errors it has, so update everything that shows
        // assets.
        if (haveChanged && Dbs::Assets().Count() > 0)
            Dbs::Assets().NotifyReset(false);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::FieldRestrictionsNotRefreshed, std::current_exception());
    }
}

} // namespace Velmora
