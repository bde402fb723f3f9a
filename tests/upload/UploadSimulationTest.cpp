// A play that goes wrong is cut down to the steps that matter, and told.
//
//     SEEDS=1-500 upload_tests --gtest_filter='UploadSimulation.*'
//
// WITHOUT=31,35 plays without these habits of StandIn/Oddities.cpp, to see what lies behind a fault that is known.
// SHRINK=no leaves it as it is, and STORY=yes tells of each play. tests/upload/play plays them side by side.

#include "upload/UploadSimulation.h"

#include <QRandomGenerator>

#include <iostream>

namespace Velmora {
namespace {

/// Each seed does without some kinds of steps and has many of others, so that no fault hides all that lies behind it.
Plan MakePlan(quint32 seed) {
    using enum StepKind;
    QRandomGenerator random(seed);
    Plan plan;
    const bool isOdd = random.bounded(8) > 0;
    const int odds = 2 + random.bounded(4);
    static const QStringList without = qEnvironmentVariable("WITHOUT").split(',');
    for (int oddity = 0; oddity < int(ServiceOption::All().size()); ++oddity)
        if (random.bounded(odds) == 0 && isOdd && !without.contains(QString::number(oddity)))
            plan.push_back({EnableOption, 0, oddity});
    // In percent of the uploads. On the agency's own site a file says more.
    const int replaced = random.bounded(3) ? 0 : 40;
    if (isOdd && random.bounded(replaced ? 2 : 4) == 0)
        plan.push_back({UseQuarrin});
    std::vector<StepKind> acts{Upload, Sync, Review, EditTitle};
    for (int act = int(Add); act < int(Count); ++act)
        if (StepKind(act) != CloseBatch)
            acts.insert(acts.end(), random.bounded(2) * (1 + random.bounded(4)), StepKind(act));
    const int works = 3 + random.bounded(4);
    // Of 0 and 1 all are videos, and of 2 all are illustrations.
    const int medium = random.bounded(8);
    const int unplugged = random.bounded(4) ? 0 : 20, takenOver = random.bounded(3) ? 0 : 30;
    const bool isCheap = random.bounded(6) == 0;
    const bool isNoisy = random.bounded(2);
    int work = 0;
    const auto add = [&](int percent, StepKind act, std::optional<int> how = {}) {
        if (random.bounded(100) < percent)
            plan.push_back({act, work, how.value_or(random.bounded(240)), isNoisy ? random.generate() : 0});
    };
    const auto addAny = [&] {
        for (int i = 0; i < 4; ++i)
            add(60, acts[random.bounded(int(acts.size()))]);
    };
    const auto stopOf = [&](StepKind run) {
        const int ofUpload = int(UploadSimulation::UploadStopRequests.size());
        return run == Upload ? random.bounded(ofUpload)
                             : ofUpload + random.bounded(int(UploadSimulation::SyncStopRequests.size()));
    };
    const std::function<void(StepKind, bool)> addRun = [&](StepKind run, bool isWithinOther) {
        add(45, EditTitle, isCheap ? 5 : 0);
        if (run == Upload)
            add(replaced, ReplaceFile, 1);
        add(80, run == Sync ? Review : std::array{FixAndQueue, FixAndQueue, Queue, QueueAll}[random.bounded(4)]);
        add(run == Upload ? unplugged : 0, RemoveDrive);
        add(80, run);
        // The portal has the new file, and nobody here knows.
        if (run == Upload && random.bounded(100) < replaced) {
            add(100, RunUntilRequest,
                int(UploadSimulation::UploadStopRequests.indexOf("PUT contributions/#/complete")));
            add(100, DisturbRequest, 4);
        }
        for (int stops = random.bounded(3) + isWithinOther; stops > 0; --stops) {
            add(100, RunUntilRequest, stopOf(run));
            // Disturbed so that the answer alone is lost.
            if (random.bounded(5) == 0)
                add(100, DisturbRequest, 3 + random.bounded(2));
            add(40, DelayAnswer);
            addAny();
            if (!isWithinOther && random.bounded(4) == 0)
                addRun(run == Upload ? Sync : Upload, true);
        }
        if (run == Upload && random.bounded(100) < takenOver) {
            add(100, std::array{Cancel, Restart, Crash}[random.bounded(3)]);
            add(100, SubmitElsewhere);
        }
        add(isWithinOther ? 0 : 100, RunToEnd);
        addAny();
    };
    add(40, ChangeSetting, 0);
    add(40, ChangeSetting, 2);
    const int closing = random.bounded(40);
    // A day brings one work once round, with all kinds of things in between.
    for (int day = 0; day < 12; ++day) {
        work = random.bounded(3) ? work : random.bounded(works);
        if (medium < 3)
            add(100, Add, random.bounded(40) * 6 + (medium < 2 ? 4 : 5));
        else
            add(100, Add);
        // No copyright. Its next file may bring one.
        add(2 * replaced, EditDetail, 11);
        add(25, ToggleRelease);
        addRun(Upload, false);
        addRun(Sync, false);
        if (day == closing)
            add(100, CloseBatch);
    }
    return plan;
}

/// Leaves out all steps and disturbances that the violation doesn't need.
Plan ShrinkPlan(Plan plan, const QString& kind) {
    const auto adopt = [&](Plan other) {
        const auto violation = UploadSimulation().Play(other);
        if (violation && violation->kind == kind)
            plan = other;
    };
    for (size_t before = 0; before != plan.size();) {
        before = plan.size();
        for (size_t length = std::max<size_t>(before / 4, 1); length > 0; length /= 2)
            for (size_t end = plan.size(); end >= length; end = std::min(end - length, plan.size())) {
                Plan other = plan;
                other.erase(other.begin() + qsizetype(end - length), other.begin() + qsizetype(end));
                adopt(other);
            }
        for (size_t place = 0; place < plan.size(); ++place) {
            if (Plan other = plan;
                other[place].kind >= StepKind::RunUntilRequest && std::exchange(other[place].faultSeed, 0))
                adopt(other);
            if (Plan other = plan; place < plan.size()
                                   && std::exchange(other[place].kind, StepKind::RunToEnd) == StepKind::RunUntilRequest)
                adopt(other);
        }
    }
    return plan;
}

TEST(UploadSimulation, NothingWrongIsSubmittedAndNothingIsLost) {
    const QStringList seeds = qEnvironmentVariable("SEEDS", "1-12").split('-');
    int requests = 0, disturbed = 0, submissions = 0;
    for (quint32 seed = seeds.first().toUInt(); seed <= seeds.last().toUInt(); ++seed) {
        Plan plan = MakePlan(seed);
        std::optional<UploadSimulation> days(std::in_place);
        auto violation = days->Play(plan);
        requests += days->requests;
        disturbed += days->disturbed;
        submissions += days->submissions;
        if (qEnvironmentVariableIsSet("STORY"))
            std::cout << "Seed " << seed << "\n  " << qPrintable(days->stepLog.join("\n  ")) << '\n';
        if (!violation)
            continue;
        QString story;
        if (qEnvironmentVariable("SHRINK") != "no") {
            days.reset();
            plan = ShrinkPlan(plan, violation->kind);
            violation = days.emplace().Play(plan).value_or(*violation);
            story = "\n  " + days->stepLog.join("\n  ");
        }
        ADD_FAILURE() << "Seed " << seed << ": " << (violation->kind + ": " + violation->detail + story).toStdString();
    }
    std::cout << requests << " requests, " << disturbed << " disturbed, " << submissions << " submissions\n";
}

} // namespace
} // namespace Velmora
