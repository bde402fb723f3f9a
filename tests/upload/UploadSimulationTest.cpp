// Makes a random plan from each seed and plays it. UploadSimulation.h explains what happens in a plan, and what is
// checked.
//
// If a plan fails, the test leaves out all steps that don't matter for the failure, and prints the others. These
// environment variables change what it does:
//
//     SEEDS=1-500      Plays these seeds. By default, it plays 1 to 12.
//     STORY=yes        Prints the steps of each plan, also if nothing goes wrong.
//     SHRINK=no        Reports a failure at once, without its steps. Finding those that matter can take minutes.
//     WITHOUT=31,35    Switches off these options of StandIn/ServiceOptions.cpp, counted from 0. This shows which other
//                      faults there are beside one that is known.

#include "upload/UploadSimulation.h"

#include <QRandomGenerator>

#include <iostream>

namespace Velmora {
namespace {

// Variants of steps that a plan needs for a purpose. UploadSimulationUser.cpp says what each variant does.
constexpr int AcceptedText = 0, RefusedText = 5;
constexpr int FileWithTexts = 1;
constexpr int NoCopyright = 11;
constexpr int ToggleSubmitAfterUpload = 0, UploadInParallel = 2;
constexpr int LoseAnswer = 3, CutOffAnswer = 4;
constexpr int BatchChoices = 6, VideoBatch = 4, IllustrationBatch = 5;

/// Makes the plan of a seed. Each seed leaves out some kinds of steps and repeats others often. Otherwise a frequent
/// fault would end every plan before a rare one could show.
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
    // How many percent of the uploads have a replaced file. Such plans use Quarrin more often, since its portal reads
    // more texts from a file.
    const int replacePercent = random.bounded(3) ? 0 : 40;
    if (hasOptions && random.bounded(replacePercent ? 2 : 4) == 0)
        plan.push_back({UseQuarrin});
    std::vector<StepKind> kinds{Upload, Sync, Review, EditTitle};
    for (int kind = int(Add); kind < int(Count); ++kind)
        if (StepKind(kind) != CloseBatch)
            kinds.insert(kinds.end(), random.bounded(2) * (1 + random.bounded(4)), StepKind(kind));
    const int assetCount = 3 + random.bounded(4);
    // With 0 and 1 all assets are videos, with 2 all are illustrations. Otherwise they are mixed.
    const int mediumChoice = random.bounded(8);
    const int removeDrivePercent = random.bounded(4) ? 0 : 20, submitElsewherePercent = random.bounded(3) ? 0 : 30;
    const int exportPercent = random.bounded(2) ? 0 : 30;
    const bool usesRefusedTexts = random.bounded(6) == 0;
    const bool hasFaults = random.bounded(2);
    int assetNumber = 0;
    const auto addStep = [&](int percent, StepKind kind, std::optional<int> variant = {}) {
        if (random.bounded(100) < percent)
            plan.push_back(
                {kind, assetNumber, variant.value_or(random.bounded(240)), hasFaults ? random.generate() : 0});
    };
    const auto addRandomSteps = [&] {
        addStep(exportPercent, ChangeOriginal);
        for (int i = 0; i < 4; ++i)
            addStep(60, kinds[random.bounded(int(kinds.size()))]);
    };
    const auto chooseStop = [&](StepKind operation) {
        const int uploadStopCount = int(UploadSimulation::UploadStopRequests.size());
        return operation == Upload ? random.bounded(uploadStopCount)
                                   : uploadStopCount + random.bounded(int(UploadSimulation::SyncStopRequests.size()));
    };
    // Adds an upload or a sync with other steps before, during and after it. A nested one starts during another.
    const std::function<void(StepKind, bool)> addRun = [&](StepKind operation, bool isNested) {
        addStep(45, EditTitle, usesRefusedTexts ? RefusedText : AcceptedText);
        if (operation == Upload)
            addStep(replacePercent, ReplaceFile, FileWithTexts);
        addStep(80,
                operation == Sync ? Review : std::array{FixAndQueue, FixAndQueue, Queue, QueueAll}[random.bounded(4)]);
        addStep(operation == Upload ? removeDrivePercent : 0, RemoveDrive);
        addStep(operation == Upload ? exportPercent : 0, ChangeOriginal);
        addStep(80, operation);
        // Now and then the portal gets the new file, but the program never learns of it.
        if (operation == Upload && random.bounded(100) < replacePercent) {
            addStep(100, RunUntilRequest,
                    int(UploadSimulation::UploadStopRequests.indexOf("PUT contributions/#/complete")));
            addStep(100, DisturbRequest, CutOffAnswer);
        }
        for (int stops = random.bounded(3) + isNested; stops > 0; --stops) {
            addStep(100, RunUntilRequest, chooseStop(operation));
            // The portal carries out this request, but the program doesn't get the answer.
            if (random.bounded(5) == 0)
                addStep(100, DisturbRequest, random.bounded(2) ? CutOffAnswer : LoseAnswer);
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
    addStep(40, ChangeSetting, ToggleSubmitAfterUpload);
    addStep(40, ChangeSetting, UploadInParallel);
    const int closingDay = random.bounded(40);
    // Two days out of three go on with the asset of the day before.
    for (int day = 0; day < 12; ++day) {
        assetNumber = random.bounded(3) ? assetNumber : random.bounded(assetCount);
        if (mediumChoice < 3)
            addStep(100, Add, random.bounded(40) * BatchChoices + (mediumChoice < 2 ? VideoBatch : IllustrationBatch));
        else
            addStep(100, Add);
        // Empties the copyright. The portal may then find another one in the next file.
        addStep(2 * replacePercent, EditDetail, NoCopyright);
        addStep(25, ToggleRelease);
        addRun(Upload, false);
        addRun(Sync, false);
        if (day == closingDay)
            addStep(100, CloseBatch);
    }
    return plan;
}

/// Returns a shorter plan that fails in the same way: without the steps and faults that don't matter for that.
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

/// Counts what has happened in all plans.
struct Totals {
    int requests = 0, faults = 0, submissions = 0;
};

/// Plays the plan of a seed, and returns the first rule that was violated, such as "submitted again although the user
/// didn't ask for it". Removes the steps from the plan that could not be carried out.
std::optional<Violation> PlayPlan(quint32 seed, Plan& plan, Totals& totals) {
    UploadSimulation simulation;
    const auto violation = simulation.Play(plan);
    totals.requests += simulation.requestCount;
    totals.faults += simulation.faultCount;
    totals.submissions += simulation.submissions;
    if (qEnvironmentVariableIsSet("STORY"))
        std::cout << "Seed " << seed << "\n  " << qPrintable(simulation.stepLog.join("\n  ")) << '\n';
    return violation;
}

/// Describes a violation, with only those steps of the plan that are needed for it. Finding them can take minutes.
QString DescribeViolation(const Plan& plan, Violation violation) {
    QString stepList;
    if (qEnvironmentVariable("SHRINK") != "no") {
        Plan shorter = ShrinkPlan(plan, violation.kind);
        UploadSimulation simulation;
        violation = simulation.Play(shorter).value_or(violation);
        stepList = "\n  " + simulation.stepLog.join("\n  ");
    }
    return violation.kind + ": " + violation.detail + stepList;
}

TEST(UploadSimulation, NothingWrongIsSubmittedAndNothingIsLost) {
    const QStringList seeds = qEnvironmentVariable("SEEDS", "1-12").split('-');
    Totals totals;
    for (quint32 seed = seeds.first().toUInt(); seed <= seeds.last().toUInt(); ++seed) {
        Plan plan = MakePlan(seed);
        if (const auto violation = PlayPlan(seed, plan, totals))
            ADD_FAILURE() << "Seed " << seed << ": " << DescribeViolation(plan, *violation).toStdString();
    }
    std::cout << totals.requests << " requests, " << totals.faults << " faults, " << totals.submissions
              << " submissions\n";
}

} // namespace
} // namespace Velmora
