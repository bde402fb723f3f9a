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

/// The briefs with a tag.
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

/// The contributor's standing.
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

/// The backend of the agency's app for contributors. It takes the portal's web session, which is opened if need be.
/// Failures are reported, and thrown as ServiceClient::SendAndParseAsync does; the sign-in page is APIKRTAuthException. It
/// stands ready for GetRewardsAsync.
class CONTCmd {
public:
    /// Succeeds when the service lets the user in.
    static Task<> Init(std::stop_token stop);

    static Task<CONT_Briefs> GetBriefs(BriefType type, std::stop_token stop);
    static Task<CONT_Briefs2> GetBriefsByTagId(const QString& tagID, std::stop_token stop);
    static Task<CONT_Brief2> GetBrief(qint32 briefID, std::stop_token stop);

    // These two give none where the others throw.

    static Task<std::optional<CONT_LastRewardsUpdate>> GetLastRewardsUpdate(std::stop_token stop);
    static Task<std::optional<CONT_Member>> GetMember(std::stop_token stop);

    /// What the app files its briefs under.
    static QStringList GetAllNeedCategories();

    /// One attempt, within the session as it is, and nothing is reported. A failure leaves the file untouched.
    static Task<> DownloadFile(QString address, QString path);
};

} // namespace Velmora
