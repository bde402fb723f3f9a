#pragma once

#include "base/Task.h"
#include "services/CONT_Brief.h"

namespace Velmora {

struct RewardFields;

struct CONT_Briefs {
    std::vector<CONT_Brief> briefs;

    template <class V>
    void Fields(V& v) {
        v("briefs", briefs);
    }
};

/// The answer to CONTCmd::GetBriefsByTagId.
struct CONT_Briefs2 {
    CONT_Briefs results;

    template <class V>
    void Fields(V& v) {
        v("results", results);
    }
};

struct CONT_Brief2 {
    std::optional<CONT_Brief> brief;

    template <class V>
    void Fields(V& v) {
        v("brief", brief);
    }
};

struct CONT_LastRewardsUpdate {
    QString date;

    std::optional<DateTime> Date() const { return CONT_Brief::ParseDate(date); }

    template <class V>
    void Fields(V& v) {
        v("date", date);
    }
};

/// The points and the reward level that the contributor has reached.
struct CONT_Member {
    qint32 creative_brief_points = 0, custom_brief_points = 0, reward_level = 0, future_reward_level = 0,
           extra_points = 0;

    template <class V>
    void Fields(V& v) {
        v("creative_brief_points", creative_brief_points)("custom_brief_points", custom_brief_points);
        v("reward_level", reward_level)("future_reward_level", future_reward_level)("extra_points", extra_points);
    }
};

void ReadFromKRT(RewardFields& reward, const CONT_Member& member);

/// The client of the server behind the agency's app for contributors. So far, only tests use this class and its caller,
/// sync/SyncStanding.h.
///
/// It uses the session of the portal's web site, and signs in there if necessary. The functions report a failure to our
/// backend, and throw it as one of the exceptions in APIExceptions.h. If the server answers with a sign-in page, they
/// throw APIKRTAuthException.
class CONTCmd {
public:
    /// Checks that the server accepts the user. Throws if it doesn't.
    static Task<> Init(std::stop_token stop);

    static Task<CONT_Briefs> GetBriefs(BriefType type, std::stop_token stop);
    static Task<CONT_Briefs2> GetBriefsByTagId(const QString& tagID, std::stop_token stop);
    static Task<CONT_Brief2> GetBrief(qint32 briefID, std::stop_token stop);

    // If these two functions fail, they return none instead of throwing.

    static Task<std::optional<CONT_LastRewardsUpdate>> GetLastRewardsUpdate(std::stop_token stop);
    static Task<std::optional<CONT_Member>> GetMember(std::stop_token stop);

    /// Returns the names of the categories that a brief in the agency's app for contributors may have.
    static QStringList GetAllNeedCategories();

    /// Downloads a file to `path`. Doesn't sign in, repeat the request or report a failure. If the download fails, an
    /// existing file stays unchanged.
    static Task<> DownloadFile(QString address, QString path);
};

} // namespace Velmora
