#include "portal/AccountRefresh.h"

#include "catalogue/Assets.h"
#include "portal/KRTCmd.h"
#include "portal/Vocabulary.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

namespace Velmora {

Task<bool> RefreshUserDataAsync(std::stop_token stop) {
    try {
        const KRT_UserAccount user = co_await KRTCmd::GetAccountAsync(Vocabulary::OwnAccount.toString(), stop);
        // An empty answer must not wipe the account.
        if (user.id.isEmpty())
            throw APIParseException(nullptr);
        const KRT_UserAccount account = co_await KRTCmd::GetAccountAsync(user.id, stop);
        if (account.domain.isEmpty())
            throw APIParseException(nullptr);
        ReadFromKRT(Dbs::Admin(), user, account);
        co_return true;
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::UserDataRefreshFailed, std::current_exception());
        co_return false;
    }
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
        const bool areNew = fetched != Dbs::Admin().Data().FieldRestrictions;
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions = std::move(fetched);
            f.FieldRestrictionsFetchedOn = DateTime::Now();
        });
        // What lists and forms show of an asset, and what is wrong with it, goes by the rules.
        if (areNew && Dbs::Assets().Count() > 0)
            Dbs::Assets().NotifyReset(false);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::FieldRestrictionsNotRefreshed, std::current_exception());
    }
}

} // namespace Velmora
