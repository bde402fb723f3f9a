#include "portal/KRTUICmd.h"

#include "portal/KRTUI.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "services/Addresses.h"

namespace Velmora {

namespace Site = PortalProtocol::Site;

Task<KRTUI_AuthorizedUser> KRTUICmd::GetAuthorizedUser(std::stop_token stop) {
    return ReportFailureAs(
        AppEvent::GetAuthorizedUserFailed,
        KRTUI::ClientSendAndParseAsync<KRTUI_AuthorizedUser>({.address = Site::AuthorizedUser.toString()}, true, stop));
}

Task<KRTUI_RecentActivity> KRTUICmd::GetRecentActivity(int first, int count, std::stop_token stop) {
    const QString address = BuildAddress(Site::RecentActivity, QString::number(first), QString::number(count));
    return ReportFailureAs(AppEvent::GetRecentActivityFailed,
                           KRTUI::ClientSendAndParseAsync<KRTUI_RecentActivity>({.address = address}, true, stop));
}

Task<KRTUI_ReleaseAssociations> KRTUICmd::GetReleaseAssociationsAsync(const QString& releaseID, std::stop_token stop) {
    const QString address = BuildAddress(Site::ReleaseAssociations, releaseID);
    return ReportFailureAs(
        AppEvent::GetSiteAssociationsFailed,
        KRTUI::ClientSendAndParseAsync<KRTUI_ReleaseAssociations>({.address = address}, false, stop));
}

Task<KRTUI_SubmissionKeywords> KRTUICmd::GetSubmissionKeywordsAsync(const QStringList& keywords, std::stop_token stop) {
    QStringList pairs;
    for (const QString& keyword : keywords)
        pairs += EncodeQueryValue(Site::KeywordField.toString()) + u'=' + EncodeQueryValue(keyword);
    const QString address = Site::Keywords.arg(pairs.join(u'&'));
    return ReportFailureAs(AppEvent::GetSiteKeywordsFailed,
                           KRTUI::ClientSendAndParseAsync<KRTUI_SubmissionKeywords>({.address = address}, false, stop),
                           "Keywords: " + keywords.join(", "));
}

} // namespace Velmora
