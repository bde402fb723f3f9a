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
    const bool hasOptions = random.bounded(8) > 0;
    const int optionOdds = 2 + random.bounded(4);
    static const QStringList excludedOptions = qEnvironmentVariable("WITHOUT").split(',');
    for (int option = 0; option < int(ServiceOption::All().size()); ++option)
        if (random.bounded(optionOdds) == 0 && hasOptions && !excludedOptions.contains(QString::number(option)))
            plan.push_back({EnableOption, 0, option});
    // In percent of the uploads. On the agency's own site a file says more.
    const int replacePercent = random.bounded(3) ? 0 : 40;
    if (hasOptions && random.bounded(replacePercent ? 2 : 4) == 0)
        plan.push_back({UseQuarrin});
    std::vector<StepKind> kinds{Upload, Sync, Review, EditTitle};
    for (int kind = int(Add); kind < int(Count); ++kind)
        if (StepKind(kind) != CloseBatch)
            kinds.insert(kinds.end(), random.bounded(2) * (1 + random.bounded(4)), StepKind(kind));
    const int assetCount = 3 + random.bounded(4);
    // Of 0 and 1 all are videos, and of 2 all are illustrations.
    const int mediumChoice = random.bounded(8);
    const int removeDrivePercent = random.bounded(4) ? 0 : 20, submitElsewherePercent = random.bounded(3) ? 0 : 30;
    const bool usesRefusedTexts = random.bounded(6) == 0;
    const bool hasFaults = random.bounded(2);
    int assetNumber = 0;
    const auto addStep = [&](int percent, StepKind kind, std::optional<int> variant = {}) {
        if (random.bounded(100) < percent)
            plan.push_back(
                {kind, assetNumber, variant.value_or(random.bounded(240)), hasFaults ? random.generate() : 0});
    };
    const auto addRandomSteps = [&] {
        for (int i = 0; i < 4; ++i)
            addStep(60, kinds[random.bounded(int(kinds.size()))]);
    };
    const auto chooseStop = [&](StepKind operation) {
        const int uploadStopCount = int(UploadSimulation::UploadStopRequests.size());
        return operation == Upload ? random.bounded(uploadStopCount)
                                   : uploadStopCount + random.bounded(int(UploadSimulation::SyncStopRequests.size()));
    };
    const std::function<void(StepKind, bool)> addRun = [&](StepKind operation, bool isNested) {
        addStep(45, EditTitle, usesRefusedTexts ? 5 : 0);
        if (operation == Upload)
            addStep(replacePercent, ReplaceFile, 1);
        addStep(80,
                operation == Sync ? Review : std::array{FixAndQueue, FixAndQueue, Queue, QueueAll}[random.bounded(4)]);
        addStep(operation == Upload ? removeDrivePercent : 0, RemoveDrive);
        addStep(80, operation);
        // The portal has the new file, and nobody here knows.
        if (operation == Upload && random.bounded(100) < replacePercent) {
            addStep(100, RunUntilRequest,
                    int(UploadSimulation::UploadStopRequests.indexOf("PUT contributions/#/complete")));
            addStep(100, DisturbRequest, 4);
        }
        for (int stops = random.bounded(3) + isNested; stops > 0; --stops) {
            addStep(100, RunUntilRequest, chooseStop(operation));
            // Disturbed so that the answer alone is lost.
            if (random.bounded(5) == 0)
                addStep(100, DisturbRequest, 3 + random.bounded(2));
            addStep(40, DelayAnswer);
            addRandomSteps();
            if (!isNested && random.bounded(4) == 0)
                addRun(operation == Upload ? Sync : Upload, true);
        }
        if (operation == Upload && random.bounded(100) < submitElsewherePercent) {
            addStep(100, std::array{Cancel, Restart, Crash}[random.bounded(3)]);
            addStep(100, SubmitElsewhere);
        }
        addStep(isNested ? 0 : 100, RunToEnd);
        addRandomSteps();
    };
    addStep(40, ChangeSetting, 0);
    addStep(40, ChangeSetting, 2);
    const int closingDay = random.bounded(40);
    // A day brings one work once round, with all kinds of things in between.
    for (int day = 0; day < 12; ++day) {
        assetNumber = random.bounded(3) ? assetNumber : random.bounded(assetCount);
        if (mediumChoice < 3)
            addStep(100, Add, random.bounded(40) * 6 + (mediumChoice < 2 ? 4 : 5));
        else
            addStep(100, Add);
        // No copyright. Its next file may bring one.
        addStep(2 * replacePercent, EditDetail, 11);
        addStep(25, ToggleRelease);
        addRun(Upload, false);
        addRun(Sync, false);
        if (day == closingDay)
            addStep(100, CloseBatch);
    }
    return plan;
}

/// Leaves out all steps and disturbances that the violation doesn't need.
Plan ShrinkPlan(Plan plan, const QString& kind) {
    const auto keepIfViolated = [&](Plan shorter) {
        const auto violation = UploadSimulation().Play(shorter);
        if (violation && violation->kind == kind)
            plan = shorter;
    };
    for (size_t before = 0; before != plan.size();) {
        before = plan.size();
        for (size_t length = std::max<size_t>(before / 4, 1); length > 0; length /= 2)
            for (size_t end = plan.size(); end >= length; end = std::min(end - length, plan.size())) {
                Plan shorter = plan;
                shorter.erase(shorter.begin() + qsizetype(end - length), shorter.begin() + qsizetype(end));
                keepIfViolated(shorter);
            }
        for (size_t place = 0; place < plan.size(); ++place) {
            if (Plan shorter = plan;
                shorter[place].kind >= StepKind::RunUntilRequest && std::exchange(shorter[place].faultSeed, 0))
                keepIfViolated(shorter);
            if (Plan shorter = plan;
                place < plan.size()
                && std::exchange(shorter[place].kind, StepKind::RunToEnd) == StepKind::RunUntilRequest)
                keepIfViolated(shorter);
        }
    }
    return plan;
}

TEST(UploadSimulation, NothingWrongIsSubmittedAndNothingIsLost) {
    const QStringList seeds = qEnvironmentVariable("SEEDS", "1-12").split('-');
    int requestCount = 0, faultCount = 0, submissions = 0;
    for (quint32 seed = seeds.first().toUInt(); seed <= seeds.last().toUInt(); ++seed) {
        Plan plan = MakePlan(seed);
        std::optional<UploadSimulation> simulation(std::in_place);
        auto violation = simulation->Play(plan);
        requestCount += simulation->requestCount;
        faultCount += simulation->faultCount;
        submissions += simulation->submissions;
        if (qEnvironmentVariableIsSet("STORY"))
            std::cout << "Seed " << seed << "\n  " << qPrintable(simulation->stepLog.join("\n  ")) << '\n';
        if (!violation)
            continue;
        QString stepList;
        if (qEnvironmentVariable("SHRINK") != "no") {
            simulation.reset();
            plan = ShrinkPlan(plan, violation->kind);
            violation = simulation.emplace().Play(plan).value_or(*violation);
            stepList = "\n  " + simulation->stepLog.join("\n  ");
        }
        ADD_FAILURE() << "Seed " << seed << ": "
                      << (violation->kind + ": " + violation->detail + stepList).toStdString();
    }
    std::cout << requestCount << " requests, " << faultCount << " disturbed, " << submissions << " submissions\n";
}

} // namespace
} // namespace Velmora
