#pragma once

#include "portal/KRTUI_Messages.h"

namespace Velmora {

/// The requests to the portal's web site. Each function reports its failure and throws the exceptions of KRTUI. Only
/// Macro_GetRecentActivity uses this class, and no sync starts that operation yet.
class KRTUICmd {
public:
    static Task<KRTUI_AuthorizedUser> GetAuthorizedUser(std::stop_token stop);

    /// Returns up to `count` assets, starting with the index `first`.
    static Task<KRTUI_RecentActivity> GetRecentActivity(int first, int count, std::stop_token stop);
    static Task<KRTUI_ReleaseAssociations> GetReleaseAssociationsAsync(const QString& releaseID, std::stop_token stop);
    static Task<KRTUI_SubmissionKeywords> GetSubmissionKeywordsAsync(const QStringList& keywords, std::stop_token stop);
};

} // namespace Velmora
