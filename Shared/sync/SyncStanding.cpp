/*
 * Gets the account's download counts from an HTML profile page and its reward points from a member
 * record, and stores both. The page is read with regular expressions: FindCaptures collects the
 * matches, ParseNumbers turns three table cells into numbers, and ReadProfile copies rates and
 * texts into the account data. The two steps don't depend on each other, and both leave their
 * outcome in the history.
 */
#include "sync/SyncStanding.h"

#include "agency/Activities.h"
#include "agency/Rewards.h"
#include "backend/APIExceptions.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "services/CONTCmd.h"
#include "services/ServiceProtocol.h"
#include "services/TRUCmd.h"
#include "settings/Admin.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// One number each for photos, illustrations and videos.
using MediaNumbers = std::array<int, 3>;

// The pattern needs a capture group, as the text of group 1 is what each match contributes.
QStringList FindCaptures(const QString& page, const QString& pattern) {
    QStringList captures;
    for (const auto& match : QRegularExpression(pattern).globalMatch(page))
        captures << match.captured(1);
    return captures;
}

/// Reads the three table cells of this CSS class. Returns nothing if there aren't three, and -1 for a cell without a
/// number.
std::optional<MediaNumbers> ParseNumbers(const QString& page, const QString& cellClass) {
    // The capture ends at a percent sign or at the next tag, so a cell with 45% yields the text
    // 45. The class must be the whole value of its attribute, and the last attribute of the tag.
    const QStringList cells = FindCaptures(page, QStringLiteral(R"(class="%1">([^<%]*))").arg(cellClass));
    // The array has room for exactly three numbers, so this check also keeps the transform below
    // from writing past its end.
    if (cells.size() != 3)
        return {};
    MediaNumbers numbers{};
    std::ranges::transform(cells, numbers.begin(), Util::Extract1000SeparatedNumber);
    return numbers;
}

void ReadProfile(AdminFields& account, const QString& page) {
    // The call to tuple_cat turns the array into a tuple that tie accepts: 45, 40 and 35 go to
    // RoyaltyRate1, RoyaltyRate2 and RoyaltyRate3 in this order. Without exactly three cells, the
    // old rates stay.
    if (const auto rates = ParseNumbers(page, "royalty-rate"))
        std::tie(account.RoyaltyRate1, account.RoyaltyRate2, account.RoyaltyRate3) = std::tuple_cat(*rates);
    for (const auto& [name, field] : {std::pair{"name", &account.ProfileName},
                                      {"number", &account.ProfileNumber},
                                      {"since", &account.ProfileSince},
                                      {"payment", &account.ProfilePayment}}) {
        const QStringList texts = FindCaptures(page, QStringLiteral(R"(id="profile-%1">([^<]*)<)").arg(name));
        // No match or several matches leave the old value in place, while a single empty text
        // overwrites it.
        if (texts.size() == 1)
            *field = texts.front();
    }
}

QString FormatSummary(Phrase outcome, std::initializer_list<std::pair<Phrase, int>> numbers) {
    QStringList parts;
    for (const auto& [label, number] : numbers)
        parts << Env::rsc(label) + ' ' + QString::number(number);
    return Env::rsc(outcome).append(Literals::LabelSeparator) + parts.join(", ");
}

} // namespace

Task<bool> GetProfileYTDCountsAsync(SyncRun run) {
    const QString action = Env::rsc(Phrase::GettingDownloadsOf, QString::number(DateTime::Now().Year()));
    run.ShowAction(action);
    StepEntry entry(action);
    try {
        const QString page = QString::fromUtf8(co_await TRUCmd::GetProfileAsync(run.Token));
        // Done before the counts are checked, so the profile is updated even if the page has no
        // usable counts.
        Dbs::Admin().Change([&](AdminFields& f) { ReadProfile(f, page); });
        const auto downloads = ParseNumbers(page, "ytd-downloads");
        // One cell without a number is enough to refuse the counts: 12, -1 and 3 have a minimum of
        // -1. Three zeros pass.
        if (!downloads || std::ranges::min(*downloads) < 0) {
            VL::ReportAppEvent(AppEvent::ProfilePageUnreadable, nullptr, page);
            // With the marker on the page, the history gets a note instead of a failure. In both
            // cases the step returns false and registers no activity.
            if (!page.contains(ServiceProtocol::Accounting::ProfileUnavailableMarker))
                co_return entry.LogFailure(Env::rsc(Phrase::AnswerUnreadable));
            LogSyncResult(action, Env::rsc(Phrase::Information).append(Literals::LabelSeparator)
                                      + Env::rsc(Phrase::NoDownloadCounts));
            co_return false;
        }
        const auto [photos, illustrations, videos] = *downloads;
        const bool isExclusive = Dbs::Admin().Data().Roles.UserIsExclusiveToLumbre();
        LogSyncResult(isExclusive ? action + " (" + Env::rsc(Phrase::NewLowerCase) + ')' : action,
                      FormatSummary(Phrase::OK, {{Phrase::Photos, photos},
                                                 {Phrase::Illustrations, illustrations},
                                                 {Phrase::Videos, videos}}));
        // Uses the start of the sync, so the time of the entry doesn't depend on how long the
        // steps before it took.
        Dbs::Activities().RegisterNewEntry(run.StartedAt, photos, illustrations, videos);
        co_return true;
    } catch (...) {
        run.Operation->ReportAction({});
        co_return entry.LogFailure(AppEvent::ProfileCountsFailed);
    }
}

Task<bool> GetRewardsAsync(SyncRun run) {
    run.ShowAction(Env::rsc(Phrase::GettingRewards));
    StepEntry entry(Phrase::GettingRewards);
    const auto member = co_await CONTCmd::GetMember(run.Token);
    if (!member) {
        run.Operation->ReportAction({});
        // No exception is being handled here, so one is made for the report. For the same reason,
        // the next line uses the LogFailure overload that takes a text: the other one rethrows the
        // current exception.
        VL::ReportAppEvent(AppEvent::SyncRewardsFailed, std::make_exception_ptr(APIParseException(nullptr)));
        co_return entry.LogFailure(Env::rsc(Phrase::AnswerUnreadable));
    }
    const auto reward = std::make_shared<Reward>();
    reward->Change([&](RewardFields& f) {
        f.Date = DateTime::UtcNow();
        ReadFromKRT(f, *member);
    });
    // Set before the comparison, so the date also advances when the values are unchanged.
    Dbs::Admin().Change([](AdminFields& f) { f.RewardsSyncedOn = DateTime::Now(); });
    // Equal values add no record, so a Reward is stored only after a change or when there is none
    // yet.
    if (const auto last = Dbs::Rewards().LastReward(); last && last->ValuesEqual(*reward))
        co_return entry.LogSuccess(Env::rsc(Phrase::OK).append(Literals::LabelSeparator) + Env::rsc(Phrase::NoChange));
    const RewardFields& stored = Dbs::Rewards().AddOrUpdate(reward)->Data();
    co_return entry.LogSuccess(
        FormatSummary(Phrase::Updated, {{Phrase::RewardLevel, stored.RewardLevel},
                                        {Phrase::CreativeBriefPoints, stored.CreativeBriefPoints},
                                        {Phrase::CustomBriefPoints, stored.CustomBriefPoints},
                                        {Phrase::ExtraPoints, stored.ExtraPoints}}));
}

} // namespace Velmora
