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
//     IGNORE=old,page  Ignores violations of the rules for files if their description contains one of these texts.

#include "upload/UploadSimulation.h"

#include <QRandomGenerator>

#include <iostream>

namespace Velmora {
namespace {

// Variants of steps that a plan needs for a purpose. The function that carries out the step says what they do.
constexpr int AcceptedText = 0, RefusedText = 5;
constexpr int FileWithTexts = 1;
constexpr int NoCopyright = 11;
constexpr int ToggleSubmitAfterUpload = 0, UploadInParallel = 2, TogglePhotoCopies = 4, ToggleVideoCopies = 5;
constexpr int LoseAnswer = 3, CutOffAnswer = 4;
constexpr int BatchChoices = 6, VideoBatch = 4, IllustrationBatch = 5;

/// Makes the plan of a seed. Each seed leaves out some kinds of steps and repeats others often. Otherwise a frequent
/// fault would end every plan before a rare one could show.
class PlanMaker {
public:
    explicit PlanMaker(quint32 seed) : random_(seed) {}

    Plan MakePlan() {
        ChooseOptionsOfPortal();
        ChooseKindsOfSteps();
        // If the user changes files, automatic submission is off more often. The assets are then submitted a day after
        // their upload, and the Upload page has to name a change on both days.
        AddStep(changeFilePercent_ ? 80 : 40, ChangeSetting, ToggleSubmitAfterUpload);
        AddStep(40, ChangeSetting, UploadInParallel);
        AddStep(40, ChangeSetting, TogglePhotoCopies);
        AddStep(40, ChangeSetting, ToggleVideoCopies);
        const int closingDay = random_.bounded(40);
        for (int day = 0; day < 12; ++day) {
            AddDay();
            if (day == closingDay)
                AddStep(100, CloseBatch);
        }
        return plan_;
    }

private:
    using enum StepKind;

    bool IsTrueFor(int percent) { return random_.bounded(100) < percent; }

    void ChooseOptionsOfPortal() {
        const bool hasOptions = random_.bounded(8) > 0;
        const int optionOdds = 2 + random_.bounded(4);
        static const QStringList excludedOptions = qEnvironmentVariable("WITHOUT").split(',');
        for (int option = 0; option < int(ServiceOption::All().size()); ++option)
            if (random_.bounded(optionOdds) == 0 && hasOptions && !excludedOptions.contains(QString::number(option)))
                plan_.push_back({EnableOption, 0, option});
        replacePercent_ = random_.bounded(3) ? 0 : 40;
        // If the user replaces many files, choose the site Quarrin more often, since its portal reads more texts from a
        // file.
        if (hasOptions && random_.bounded(replacePercent_ ? 2 : 4) == 0)
            plan_.push_back({UseQuarrin});
    }

    void ChooseKindsOfSteps() {
        randomKinds_ = {Upload, Sync, Review, EditTitle};
        for (int kind = int(Add); kind < int(Count); ++kind)
            if (StepKind(kind) != CloseBatch)
                randomKinds_.insert(randomKinds_.end(), random_.bounded(2) * (1 + random_.bounded(4)), StepKind(kind));
        assetCount_ = 3 + random_.bounded(4);
        const int medium = random_.bounded(8);
        onlyBatch_ = medium < 2 ? VideoBatch : medium == 2 ? IllustrationBatch : std::optional<int>();
        submitElsewherePercent_ = random_.bounded(3) ? 0 : 30;
        changeFilePercent_ = random_.bounded(2) ? 0 : 30;
        stopUploadPercent_ = random_.bounded(2) ? 0 : 30;
        usesRefusedTexts_ = random_.bounded(6) == 0;
        hasFaults_ = random_.bounded(2);
    }

    void AddStep(int percent, StepKind kind, std::optional<int> variant = {}) {
        constexpr int VariantCount = 1'000'000;
        if (IsTrueFor(percent))
            plan_.push_back({kind, assetNumber_, variant.value_or(random_.bounded(VariantCount)),
                             hasFaults_ ? random_.generate() : 0});
    }

    void AddRandomSteps() {
        AddFileChange();
        for (int i = 0; i < 4; ++i)
            AddStep(60, randomKinds_[size_t(random_.bounded(int(randomKinds_.size())))]);
    }

    /// Changes an original file outside the program.
    void AddFileChange() {
        AddStep(changeFilePercent_, std::array{ExportAgain, ExportAgain, RestoreFilesFromBackup, EditFileMetadata,
                                               SwapMemoryCard, UnplugDrive}[size_t(random_.bounded(6))]);
    }

    /// Takes the drive or the memory card with an asset's files away after the Upload page has named those that have
    /// changed.
    void AddDriveRemoval() {
        if (IsTrueFor(changeFilePercent_)) {
            AddStep(100, LookAtUploadPage);
            AddStep(100, random_.bounded(2) ? UnplugDrive : SwapMemoryCard);
        }
    }

    /// Stops the upload that has just started, so that it sends nothing or only a part, and starts another one.
    void AddStoppedUpload() {
        AddStep(50, RunUntilRequest, ChooseStop(Upload));
        AddStep(100, random_.bounded(2) ? Cancel : LoseConnection);
        AddStep(100, RunToEnd);
        AddStep(80, QueueAll);
        AddStep(100, Upload);
    }

    void AddDay() {
        // Two days out of three go on with the asset of the day before.
        assetNumber_ = random_.bounded(3) ? assetNumber_ : random_.bounded(assetCount_);
        if (onlyBatch_)
            AddStep(100, Add, random_.bounded(100'000) * BatchChoices + *onlyBatch_);
        else
            AddStep(100, Add);
        // Empties the copyright. If the user then replaces the file, the portal may take the copyright from the new
        // one.
        AddStep(2 * replacePercent_, EditDetail, NoCopyright);
        AddStep(25, ToggleRelease);
        AddUpload(/*isNested*/ false);
        AddSync(/*isNested*/ false);
    }

    /// Adds an upload with other steps before, during and after it. A nested one starts during a sync.
    void AddUpload(bool isNested) {
        AddStep(45, EditTitle, usesRefusedTexts_ ? RefusedText : AcceptedText);
        AddStep(replacePercent_, ReplaceFile, FileWithTexts);
        AddStep(80, std::array{FixAndQueue, FixAndQueue, Queue, QueueAll}[size_t(random_.bounded(4))]);
        AddFileChange();
        AddDriveRemoval();
        AddStep(80, Upload);
        if (IsTrueFor(stopUploadPercent_))
            AddStoppedUpload();
        // Now and then the portal gets the new file, but the program never learns of it.
        if (IsTrueFor(replacePercent_)) {
            AddStep(100, RunUntilRequest,
                    int(UploadSimulation::UploadStopRequests.indexOf("PUT contributions/#/complete")));
            AddStep(100, DisturbRequest, CutOffAnswer);
        }
        AddInterruptions(Upload, isNested);
        if (IsTrueFor(submitElsewherePercent_)) {
            AddStep(100, std::array{Cancel, Restart, Crash}[size_t(random_.bounded(3))]);
            AddStep(100, SubmitOnOtherComputer);
        }
        AddStep(isNested ? 0 : 100, RunToEnd);
        AddRandomSteps();
    }

    /// Does the same for a sync. A nested one starts during an upload.
    void AddSync(bool isNested) {
        AddStep(45, EditTitle, usesRefusedTexts_ ? RefusedText : AcceptedText);
        AddStep(80, Review);
        AddStep(80, Sync);
        AddInterruptions(Sync, isNested);
        AddStep(isNested ? 0 : 100, RunToEnd);
        AddRandomSteps();
    }

    /// Stops the upload or the sync at some of its requests, and adds other steps there.
    void AddInterruptions(StepKind operation, bool isNested) {
        for (int stops = random_.bounded(3) + isNested; stops > 0; --stops) {
            AddStep(100, RunUntilRequest, ChooseStop(operation));
            // The portal carries out this request, but the program doesn't get the answer.
            if (random_.bounded(5) == 0)
                AddStep(100, DisturbRequest, random_.bounded(2) ? CutOffAnswer : LoseAnswer);
            AddStep(40, DelayAnswer);
            AddRandomSteps();
            if (!isNested && random_.bounded(4) == 0)
                operation == Upload ? AddSync(true) : AddUpload(true);
        }
    }

    /// Returns the variant of RunUntilRequest for a random request of an upload or a sync.
    int ChooseStop(StepKind operation) {
        const int uploadStops = int(UploadSimulation::UploadStopRequests.size());
        const int syncStops = int(UploadSimulation::SyncStopRequests.size());
        const int stop = operation == Upload ? random_.bounded(uploadStops) : uploadStops + random_.bounded(syncStops);
        return stop + (uploadStops + syncStops) * random_.bounded(1'000);
    }

    QRandomGenerator random_;
    Plan plan_;
    /// The kinds of the random steps. A kind that is listed several times happens more often.
    std::vector<StepKind> randomKinds_;
    int assetCount_ = 0, assetNumber_ = 0;
    /// The batch that gets all assets, so that all of them are videos or illustrations. Usually they are mixed.
    std::optional<int> onlyBatch_;
    /// How often these steps come before an upload, in percent.
    int replacePercent_ = 0, changeFilePercent_ = 0;
    /// How many percent of the uploads are stopped soon after their start.
    int stopUploadPercent_ = 0;
    /// How often another computer submits an asset during an upload, in percent.
    int submitElsewherePercent_ = 0;
    bool usesRefusedTexts_ = false;
    /// True if some of the requests fail.
    bool hasFaults_ = false;
};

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
        Plan plan = PlanMaker(seed).MakePlan();
        if (const auto violation = PlayPlan(seed, plan, totals))
            ADD_FAILURE() << "Seed " << seed << ": " << DescribeViolation(plan, *violation).toStdString();
    }
    std::cout << totals.requests << " requests, " << totals.faults << " faults, " << totals.submissions
              << " submissions\n";
}

} // namespace
} // namespace Velmora
