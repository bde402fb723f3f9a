#pragma once

#include "portal/KRTUI_Messages.h"

namespace Velmora {

/// All that the portal's web site can be asked. Each reports its failure and throws as KRTUI does. It stands ready for
/// Macro_GetRecentActivity.
class KRTUICmd {
public:
    static Task<KRTUI_AuthorizedUser> GetAuthorizedUser(std::stop_token stop);

    /// `first` counts from 0.
    static Task<KRTUI_RecentActivity> GetRecentActivity(int first, int count, std::stop_token stop);
    static Task<KRTUI_ReleaseAssociations> GetReleaseAssociationsAsync(const QString& releaseID, std::stop_token stop);
    static Task<KRTUI_SubmissionKeywords> GetSubmissionKeywordsAsync(const QStringList& keywords, std::stop_token stop);
};

} // namespace Velmora
