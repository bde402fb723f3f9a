/*
 * Checks the commands that users run on lists of assets, batches and history items: when a command
 * is enabled, which title it shows, what it asks, and what it changes. A test fills the stores
 * behind `Dbs` through the fixture's helpers, puts a record into the wanted state, and passes a
 * selection to `CommandAllow` or `CommandExec`. The results are then read from the records, the
 * stores and the test platform, which keeps the questions, alerts, notes, opened dialogs and
 * clipboard text. Answers to questions must be set before the command runs. Deleting batches,
 * queueing and long copies finish later than the call, so those tests wait before they check the
 * outcome.
 */
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "export/ExportText.h"
#include "grids/AssetGrid.h"
#include "grids/BatchGrid.h"
#include "grids/HistoryGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/HistoryItem.h"
#include "support/SampleUploads.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class GridCommandsTest : public TestWorld {
protected:
    // An empty `krtID` makes a batch that the portal doesn't know yet. Callers go on with the
    // object that the store returns, not with the one built here.
    static std::shared_ptr<Batch> AddBatch(const QString& name, const QString& krtID = {}) {
        auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = name;
            f.KRTID = krtID;
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    // With the defaults, this is a purely local asset: it has no batch (a null ID), no portal ID,
    // no title and no file. Such an asset has errors and can't be queued, which some tests rely
    // on. Use `AddCompleteAsset` where an asset must pass the checks.
    static std::shared_ptr<Asset> AddAsset(const std::shared_ptr<Batch>& batch = {}, const QString& krtID = {},
                                           AssetStatus status = AssetStatus::New) {
        auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.BatchID = batch ? batch->ID() : QUuid();
            f.KRTID = krtID;
            f.Status = status;
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Adds an asset that the portal has.
    static std::shared_ptr<Asset> AddUploadedAsset(AssetStatus status) {
        // The ID comes from the current number of assets, so that assets in one test differ: with
        // two assets in the store, the next one gets "102". This holds as long as no asset is
        // removed between two calls.
        return AddAsset({}, /*krtID*/ QString::number(100 + Dbs::Assets().Count()), status);
    }

    /// Adds an asset whose upload is running.
    static std::shared_ptr<Asset> AddUploadingAsset(const std::shared_ptr<Batch>& batch = {}) {
        // The status stays `Queued` during an upload. Only the percentage above 0 tells a running
        // upload from a waiting one, so both lines are needed. The asset has no portal ID yet.
        const auto asset = AddAsset(batch, {}, AssetStatus::Queued);
        asset->SetUploadPercentageAndNotify(30);
        return asset;
    }

    /// Adds an asset with all values that an upload requires.
    static std::shared_ptr<Asset> AddCompleteAsset(const std::shared_ptr<Batch>& batch, const QString& file,
                                                   const QString& krtID, AssetStatus status) {
        // The status is set before the values are filled in, so for a moment the asset is
        // incomplete although its status may say that it is ready.
        const auto asset = AddAsset(batch, krtID, status);
        asset->Change([&](AssetFields& f) {
            f.FileOrigPath = file;
            f.Title = "A calm sea";
            f.ShootCountry = Refs::UnitedStates();
            f.ShootDate = DateTime(2021, 7, 3);
            for (const qint32 term : {1, 2, 3, 4, 5})
                f.TermRefs.Add(term);
        });
        // If uploads ever require another value, this check fails here and prints the reason.
        // Otherwise, the tests would fail later with alerts that are hard to explain.
        EXPECT_FALSE(asset->HasErrors()) << asset->ErrorStringHtml().toStdString();
        return asset;
    }

    /// Adds a complete asset whose file exists, but which was never uploaded.
    std::shared_ptr<Asset> AddReadyAsset(const std::shared_ptr<Batch>& batch) const {
        // The path is the same at each call, so two ready assets in one test would share a file.
        const QString file = GetTempPath("a.jpg");
        // Opening the file for writing creates it, and the temporary object closes it again at
        // once. The file stays empty, because these tests only need it to exist.
        EXPECT_TRUE(QFile(file).open(QFile::WriteOnly));
        return AddCompleteAsset(batch, file, {}, AssetStatus::Ready);
    }

    /// Adds a complete asset that was uploaded, but not submitted yet. Its file is no longer needed.
    static std::shared_ptr<Asset> AddAssetReadyToSubmit(const std::shared_ptr<Batch>& batch) {
        return AddCompleteAsset(batch, /*file*/ {}, "7", AssetStatus::ReadySubmit);
    }

    /// Runs the command "Queue for Upload", and waits for its end.
    static void QueueForUpload(AssetGrid::Selection assets) {
        // The command returns before its work is done. Without waiting, a test would read the
        // status, alerts and notes too early.
        WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(std::move(assets))));
    }

    /// Runs the command "Remove from Queue", and waits for its end.
    static void RemoveFromQueue(AssetGrid::Selection assets) {
        WaitFor(AssetGrid::ExecUnqueueUpload(MakeSharedList(std::move(assets))));
    }

    /// Lets the list show only this column.
    static void ShowOnlyColumn(ViewSectionID list, ColumnID column) {
        // Replaces the whole column list of the active settings. The expected clipboard texts then
        // need just one header and one value per row, and don't depend on the default columns.
        Dbs::Options().EditViewSettings(
            list, [&](ViewSection& section) { section.Settings.Active().Columns.Columns = {ViewColumn(column)}; });
    }

    /// Deletes the asset with its command. While the program asks the user, calls `changeMeanwhile`. Then the user says
    /// yes. Returns the asset, or null if it was deleted for good.
    static std::shared_ptr<Asset> DeleteAndChangeMeanwhile(const std::shared_ptr<Asset>& asset,
                                                           std::function<void(Asset&)> changeMeanwhile) {
        // Captures copies, because the platform that holds this action stays in use after this
        // method has returned.
        WhileUserIsAsked([=] { changeMeanwhile(*asset); });
        AssetGrid::CommandExec(AssetGridCommand::Delete, {asset});
        // Looks the asset up again by its ID, since the caller's pointer stays valid even when the
        // store has dropped the asset.
        return Dbs::Assets()[asset->ID()];
    }

    /// From now on, the program calls `action` while it waits for the user's answer to a question. The answer is yes.
    static void WhileUserIsAsked(std::function<void()> action) {
        // Simulates a user who takes time to answer. The command has already chosen its question
        // when `meanwhile` runs, but hasn't acted on the answer yet. So a test can change a record
        // exactly between these two steps, without threads or timers.
        struct SlowPlatform : TestPlatform {
            bool UserConfirmsDialog(const QString&, Phrase, Phrase, Phrase) override {
                meanwhile();
                return true;
            }

            std::function<void()> meanwhile;
        };

        const auto platform = std::make_shared<SlowPlatform>();
        platform->meanwhile = std::move(action);
        // The new platform stays in place after this call. It answers every later question of the
        // test with yes and runs the action again, until another call replaces it.
        Env::Current().Platform = platform;
    }

    /// Returns how often the user has run a command.
    static quint32 Count(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }
};

using enum AssetGridCommand;

// The title counts only the assets that can be deleted. Here, the rejected and the local asset
// count, but not the one that is being submitted, which gives 2 of 3.
TEST_F(GridCommandsTest, TheDeleteCommandSaysHowManyOfTheSelectedAssetsItCanDelete) {
    const auto beingSubmitted = AddUploadedAsset(AssetStatus::Submitted);
    // The percentage is what blocks the deletion, not the status: a submitted asset without a
    // running transfer can be deleted, as the test of the question's consequences shows.
    beingSubmitted->SetUploadPercentageAndNotify(30);
    const auto state =
        AssetGrid::CommandAllow(Delete, {AddUploadedAsset(AssetStatus::Rejected), beingSubmitted, AddAsset()});
    EXPECT_TRUE(state.IsAllowed);
    EXPECT_EQ(state.Title, "Delete 2 of 3…");
}

TEST_F(GridCommandsTest, AnAssetThatIsBeingSubmittedCannotBeDeleted) {
    const auto beingSubmitted = AddUploadedAsset(AssetStatus::Submitted);
    beingSubmitted->SetUploadPercentageAndNotify(30);
    EXPECT_FALSE(AssetGrid::CommandAllow(Delete, {beingSubmitted}).IsAllowed);
    // The answer is yes, so that a wrongly asked question would really lead to a deletion and not
    // go unnoticed.
    Platform().answers = {true};
    AssetGrid::CommandExec(Delete, {beingSubmitted});
    EXPECT_EQ(Platform().questions, QStringList()) << "the program asks about an asset that can't be deleted";
    // With a second asset that can be deleted, the command has something to do. It must still
    // leave out the one that is being submitted, instead of applying the answer to the whole
    // selection.
    AssetGrid::CommandExec(Delete, {beingSubmitted, AddAsset()});
    EXPECT_TRUE(Dbs::Assets().ContainsKey(beingSubmitted->ID()));
    EXPECT_FALSE(beingSubmitted->IsDeleted());
}

TEST_F(GridCommandsTest, NoAssetIsDeletedIfTheUserSaysNo) {
    const bool confirmsDeletion = false;
    Platform().answers = {confirmsDeletion};
    AssetGrid::CommandExec(Delete, {AddAsset(), AddUploadedAsset(AssetStatus::Rejected), AddUploadingAsset()});
    // Stops the test here if there was no question, because the next line reads the first entry.
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().questions[0].startsWith("Do you want to delete these 3 items?"));
    // All three kinds of assets are in the selection, as each takes another way when deleted:
    // local ones are removed, the others are only marked.
    EXPECT_EQ(Dbs::Assets().Count(), 3);
}

TEST_F(GridCommandsTest, UploadedAssetsAreOnlyMarkedAsDeletedAndOthersAreRemoved) {
    // While an asset is being uploaded, the portal may already have it. So it is only marked, too.
    const auto onPortal = AddUploadedAsset(AssetStatus::Rejected), uploading = AddUploadingAsset(), local = AddAsset();
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    AssetGrid::CommandExec(Delete, {onPortal, uploading, local});
    for (const auto& asset : {onPortal, uploading}) {
        EXPECT_TRUE(Dbs::Assets().ContainsKey(asset->ID()));
        EXPECT_TRUE(asset->IsDeleted());
    }
    // Nothing but this computer knows the local asset, so there is no reason to keep a marked
    // record of it.
    EXPECT_FALSE(Dbs::Assets().ContainsKey(local->ID()));
    // The counter goes up once per command, not once per asset: three assets were deleted, but the
    // count is 1.
    EXPECT_EQ(Count(UIEvent::DeleteAssets), 1U);
}

TEST_F(GridCommandsTest, AnAssetThatIsMarkedAsDeletedCanBeRestored) {
    const auto deleted = AddUploadedAsset(AssetStatus::Rejected), notDeleted = AddUploadedAsset(AssetStatus::Submitted);
    // Marks the asset directly instead of running the delete command, so this test needs no
    // question and no answer.
    deleted->SetIsDeletedAndNotify(true);
    // Only assets that are marked as deleted count for the title. The submitted one is in the
    // selection, but there is nothing to restore.
    EXPECT_EQ(AssetGrid::CommandAllow(Undelete, {deleted, notDeleted}).Title, "Restore 1 of 2");
    AssetGrid::CommandExec(Undelete, {deleted, notDeleted});
    EXPECT_FALSE(deleted->IsDeleted());
}

TEST_F(GridCommandsTest, AnAssetThatIsSubmittedWhileTheUserIsAskedIsNotDeleted) {
    // When the question appears, the asset only waits for its submission and may be deleted. When
    // the answer comes, it is submitted. So the command must check each asset again after the
    // answer, and not rely on what it found before.
    const auto submitted = DeleteAndChangeMeanwhile(AddUploadedAsset(AssetStatus::QueuedSubmit),
                                                    [](Asset& a) { a.SetStatusAndNotify(AssetStatus::Submitted); });
    ASSERT_TRUE(submitted);
    EXPECT_FALSE(submitted->IsDeleted());
}

TEST_F(GridCommandsTest, ADeletedAssetCanBeRestoredEvenIfItHasChangedDuringTheQuestion) {
    // Before the program deletes these assets, it asks the user, and says that they can be restored later. So it must
    // only mark them as deleted, even if their new status allows deleting them for good.
    const struct {
        // Tells in the test output which case has failed, since all cases run through the same
        // checks.
        const char* changeDuringQuestion;
        // Each case has its own asset, created while the table is built. So all three are in the
        // store before the first question is asked.
        std::shared_ptr<Asset> asset;
        // Each change leads to a state in which a new delete command could act differently. For
        // example, an upload that falls back to 0 percent leaves an asset without a portal ID,
        // which looks like a local one that is removed for good. An asset that is already marked
        // would also be removed by a second deletion.
        std::function<void(Asset&)> change;
    } cases[] = {
        {.changeDuringQuestion = "the user has also deleted the asset in another window",
         .asset = AddUploadedAsset(AssetStatus::QueuedSubmit),
         .change = [](Asset& a) { a.SetIsDeletedAndNotify(true); }},
        {.changeDuringQuestion = "the reviewers have rejected the asset",
         .asset = AddUploadedAsset(AssetStatus::QueuedSubmit),
         .change = [](Asset& a) { a.SetStatusAndNotify(AssetStatus::Rejected); }},
        {.changeDuringQuestion = "the upload of the asset was interrupted",
         .asset = AddUploadingAsset(),
         .change = [](Asset& a) { a.SetUploadPercentageAndNotify(0); }},
    };

    for (const auto& [changeDuringQuestion, asset, change] : cases) {
        SCOPED_TRACE(changeDuringQuestion);
        const auto deleted = DeleteAndChangeMeanwhile(asset, change);
        // Must stop the case here, because the following checks use the pointer, which is null if
        // the asset is gone.
        ASSERT_TRUE(deleted) << "the asset was deleted for good";
        EXPECT_TRUE(deleted->IsDeleted()) << "the asset wasn't deleted";
        EXPECT_TRUE(deleted->AllowUndelete());
        EXPECT_FALSE(deleted->IsInQueue()) << "the next upload would submit the deleted asset";
    }
}

// Deleting a batch has the same gap between question and answer as deleting assets. Both assets
// are equal at first, and only the one whose upload starts during the question must be kept and
// marked.
TEST_F(GridCommandsTest, AnAssetWhoseUploadStartsWhileTheUserIsAskedAboutItsBatchIsMarkedAsDeleted) {
    const auto batch = AddBatch("Sea");
    const auto queued = AddAsset(batch, {}, AssetStatus::Queued);
    const auto uploadStarts = AddAsset(batch, {}, AssetStatus::Queued);
    // One percent is enough to count as a running upload. From then on, the portal may have the
    // asset, so removing it here would lose track of it.
    WhileUserIsAsked([&] { uploadStarts->SetUploadPercentageAndNotify(1); });
    BatchGrid::CommandExec(BatchGridCommand::Delete, {batch});
    // The assets of a batch are deleted after the command has returned. The removal of the asset
    // that still waits shows that the deletion has got to work.
    EXPECT_TRUE(RunUntil([&] { return !Dbs::Assets().ContainsKey(queued->ID()); }));
    EXPECT_TRUE(uploadStarts->IsDeleted()) << "its upload would submit the asset, although the user has deleted it";
}

TEST_F(GridCommandsTest, RestoringADeletedAssetDoesNotQueueItAgain) {
    using enum AssetStatus;

    const struct {
        AssetStatus beforeDeletion;
        // A queued status goes back to the ready status of the same stage, so that nothing is sent
        // until the user queues the asset again. `QueuedSubmit` becomes `ReadySubmit` and not
        // `Ready`, which keeps the fact that the file is already uploaded. A status outside the
        // queue stays as it is.
        AssetStatus afterRestoring;
    } cases[] = {
        {.beforeDeletion = Queued, .afterRestoring = Ready},
        {.beforeDeletion = QueuedSubmit, .afterRestoring = ReadySubmit},
        {.beforeDeletion = Rejected, .afterRestoring = Rejected},
    };

    for (const auto& [beforeDeletion, afterRestoring] : cases) {
        const auto asset = AddUploadedAsset(beforeDeletion);
        asset->SetIsDeletedAndNotify(true);
        AssetGrid::CommandExec(Undelete, {asset});
        EXPECT_EQ(asset->Status(), afterRestoring);
    }
}

TEST_F(GridCommandsTest, TheQuestionBeforeDeletingNamesASingleAsset) {
    const auto photo = AddAsset();
    // No test answer is set, so the deletion isn't confirmed and the same photo can be asked about
    // again and again.
    const auto getQuestion = [&](const AssetGrid::Selection& assets) {
        AssetGrid::CommandExec(Delete, assets);
        // The question is the first paragraph. The next one says what can be restored.
        return Platform().questions.last().section("\n\n", 0, 0);
    };
    EXPECT_EQ(getQuestion({photo}), "Do you want to delete this item?");
    photo->SetTitle("Harbor");
    EXPECT_EQ(getQuestion({photo}), "Do you want to delete this item (Harbor)?");
    // The title is still set, so this shows that the file name comes first, and the title is only
    // used without one. The question shows the name without its folder.
    photo->SetFileOrigPath("/card/DSC0815.jpg");
    EXPECT_EQ(getQuestion({photo}), "Do you want to delete this item (DSC0815.jpg)?");
    // With several assets, the question gives their number and no name, even though the first one
    // has a name.
    EXPECT_EQ(getQuestion({photo, AddAsset()}), "Do you want to delete these 2 items?");
}

TEST_F(GridCommandsTest, TheQuestionBeforeDeletingSaysWhatCanBeRestoredAndWhatTheAgencyKeeps) {
    // Uploaded assets can be restored, except those that wait for their first review, are on sale or are already marked
    // as deleted.
    const QString restorable = "You can undo this later with “Restore”.", permanent = "This cannot be undone.";
    // The agency keeps assets that wait for a review or are on sale.
    const QString agencyKeeps = "\nSubmitted and published assets stay with the agency.";
    // Follows the agency's sentence only if an asset that the agency keeps is deleted for good. A
    // resubmitted asset can be restored, so its text ends without it.
    const QString mayReturn = " A later sync may add them here again.";
    // The portal keeps assets that were completely uploaded, but not submitted yet.
    const QString portalKeeps =
        "\nUploaded assets stay on the portal, and can still be submitted from another computer.";

    const auto local = AddAsset();
    const auto rejected = AddUploadedAsset(AssetStatus::Rejected);
    const auto submitted = AddUploadedAsset(AssetStatus::Submitted);
    const auto resubmitted = AddUploadedAsset(AssetStatus::Resubmitted);
    const auto onSale = AddUploadedAsset(AssetStatus::Active);
    const auto uploaded = AddUploadedAsset(AssetStatus::ReadySubmit);
    // Has a portal ID, but its upload is incomplete. It can be restored like other uploaded
    // assets, but the sentence about the portal must not appear, since it couldn't be submitted
    // from another computer.
    const auto halfUploaded = AddUploadedAsset(AssetStatus::Ready);
    halfUploaded->SetPartlyUploadedAndNotify(true);
    const auto uploadedAndMarkedAsDeleted = AddUploadedAsset(AssetStatus::QueuedSubmit);
    // Deleting an asset a second time removes it for good, so this one counts as permanent
    // although it is uploaded.
    uploadedAndMarkedAsDeleted->SetIsDeletedAndNotify(true);

    const struct {
        const char* label;
        AssetGrid::Selection assets;
        // The parts have a fixed order: first what can be restored, then the agency, then the
        // portal. If the selection is mixed, two counts replace the first sentence. For a rejected
        // asset, one on sale and a local one, that is 1 to restore and 2 deleted for good.
        QString consequence;
    } cases[] = {
        {.label = "never uploaded", .assets = {local}, .consequence = permanent},
        {.label = "partly uploaded", .assets = {halfUploaded}, .consequence = restorable},
        {.label = "uploaded", .assets = {uploaded}, .consequence = restorable + portalKeeps},
        {.label = "rejected", .assets = {rejected}, .consequence = restorable},
        {.label = "submitted again", .assets = {resubmitted}, .consequence = restorable + agencyKeeps},
        {.label = "submitted or on sale",
         .assets = {submitted, onSale},
         .consequence = permanent + agencyKeeps + mayReturn},
        {.label = "uploaded and marked as deleted, or on sale",
         .assets = {uploadedAndMarkedAsDeleted, onSale},
         .consequence = permanent + agencyKeeps + mayReturn + portalKeeps},
        {.label = "only one of two can be restored",
         .assets = {local, rejected},
         .consequence = "Can be restored later: 1. Deleted for good: 1."},
        {.label = "only one of three can be restored",
         .assets = {rejected, onSale, local},
         .consequence = "Can be restored later: 1. Deleted for good: 2." + agencyKeeps + mayReturn},
    };

    for (const auto& [label, assets, consequence] : cases) {
        // The question is never confirmed here, so all assets survive and can appear in several
        // cases. The local one is used in three of them.
        AssetGrid::CommandExec(Delete, assets);
        // The first paragraph is the question itself.
        EXPECT_EQ(Platform().questions.last().section("\n\n", 1), consequence) << label;
    }
}

TEST_F(GridCommandsTest, GoToBatchIsEnabledIfTheSelectedAssetsHaveACommonBatch) {
    const auto sea = AddBatch("Sea"), hills = AddBatch("Hills");
    const auto withoutBatch = AddAsset(), inSea = AddAsset(sea), inHills = AddAsset(hills);
    EXPECT_EQ(AssetGrid::CommandAllow(GoToBatch, {inSea}).Title, "Go to Batch “Sea”");
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {withoutBatch}).IsAllowed);
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {inSea, inHills}).IsAllowed);
    // The program looks for the first asset with a batch, and compares all later ones with it. So an asset without a
    // batch only prevents the command if it comes later. This difference has no purpose of its own.
    EXPECT_EQ(AssetGrid::CommandAllow(GoToBatch, {withoutBatch, inSea}).Title, "Go to Batch “Sea”");
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {inSea, withoutBatch}).IsAllowed);
}

TEST_F(GridCommandsTest, GoToBatchMakesTheBatchOfAnAssetActiveAndSelectsTheAssetThere) {
    const auto sea = AddBatch("Sea");
    const auto withoutBatch = AddAsset(), inSea = AddAsset(sea);
    // The first asset has no batch, so the command must take both the batch and the asset to
    // select from the second one.
    AssetGrid::CommandExec(GoToBatch, {withoutBatch, inSea});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    // Compares the whole list, which also shows that the section was opened only once.
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, inSea->ID())}));

    // A link on a page runs this command with the ID of an asset. Without a valid ID, the selected assets count.
    const QString invalidAssetID = "no asset";
    // The active batch is still "Sea" from the command above. The invalid ID makes the command
    // fall back to the selection, and its only asset has no batch, so nothing may change.
    AssetGrid::CommandExec(GoToBatch, {withoutBatch}, invalidAssetID);
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID()) << "the active batch changed although there was none to go to";
}

TEST_F(GridCommandsTest, TheWebPagesOfAnAssetOpenInTheBrowser) {
    auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        // The asset refers to the brief by this ID, while the web address contains the other one.
        // The two differ, so mixing them up would make the test fail.
        f.MEID = "ME1";
        f.KRTID = "b/1";
    });
    Dbs::Briefs().AddOrUpdate(brief);
    // The ID contains an ampersand and a space, which would break the address if they weren't
    // encoded. The expected ending has "%26" and "%20" in their place. The slash in the brief's ID
    // must become "%2F" for the same reason.
    const auto asset = AddAsset(AddBatch("Sea", /*krtID*/ "a&b 1"), "5", AssetStatus::Active);
    asset->Change([](AssetFields& f) {
        f.Type = AssetType::Illustration;
        f.LumbreID = 99;
        f.Details.Edit().EventID = "ME1";
    });

    const struct {
        AssetGridCommand command;
        // Only the end is compared, so the test doesn't depend on the server that the program is
        // set up for.
        const char* endOfAddress;
    } cases[] = {
        {.command = ViewOnKRTSite, .endOfAddress = "/batches/a%26b%201"},
        {.command = ViewOnWebsite, .endOfAddress = "/assets/99?media=3"},
        {.command = ViewBrief, .endOfAddress = "/briefs/b%2F1"},
    };

    for (const auto& [command, endOfAddress] : cases) {
        // Without this, the addresses of earlier cases would count, and the size check below would
        // fail from the second case on.
        Platform().openedAddresses.clear();
        EXPECT_TRUE(AssetGrid::CommandAllow(command, {asset}).IsAllowed);
        AssetGrid::CommandExec(command, {asset});
        ASSERT_EQ(Platform().openedAddresses.size(), 1);
        EXPECT_TRUE(Platform().openedAddresses[0].endsWith(endOfAddress))
            << Platform().openedAddresses[0].toStdString();
        // With two assets, the command does nothing.
        EXPECT_FALSE(AssetGrid::CommandAllow(command, {asset, asset}).IsAllowed);
        // Runs the command although it isn't allowed, because the keyboard or a link could do so
        // without asking `CommandAllow`. The number of addresses must stay at 1.
        AssetGrid::CommandExec(command, {asset, asset});
        EXPECT_EQ(Platform().openedAddresses.size(), 1);
    }
}

TEST_F(GridCommandsTest, AnAssetWithoutBriefOrSiteHasNoCommandsForTheirPages) {
    // Being on sale isn't enough: this asset has neither an event ID that leads to a brief nor an
    // ID for the website.
    const auto asset = AddUploadedAsset(AssetStatus::Active);
    EXPECT_FALSE(AssetGrid::CommandAllow(ViewBrief, {asset}).IsAllowed);
    EXPECT_FALSE(AssetGrid::CommandAllow(ViewOnWebsite, {asset}).IsAllowed);
}

TEST_F(GridCommandsTest, TheFileOfASingleAssetCanBeReplacedUntilItIsSubmitted) {
    const auto asset = AddAsset(), submitted = AddUploadedAsset(AssetStatus::Submitted);
    const auto replaceFile = ReImport;
    // Two entries are too many even if they are the same asset. The user gets an alert here, while
    // the submitted asset below is just ignored.
    AssetGrid::CommandExec(replaceFile, {asset, asset});
    EXPECT_EQ(Platform().alerts, QStringList("Select exactly one item (File) and try again."));
    // The list of dialogs grows during the test, so this check for an empty list must come before
    // the replacement that works.
    AssetGrid::CommandExec(replaceFile, {submitted});
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    AssetGrid::CommandExec(replaceFile, {asset});
    EXPECT_EQ(Platform().openedDialogs, QStringList("ReImport"));
}

TEST_F(GridCommandsTest, OnlyASingleBatchCanBeEdited) {
    const auto batch = AddBatch("Sea");
    BatchGrid::CommandExec(BatchGridCommand::Edit, {batch, AddBatch("Hills")});
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    BatchGrid::CommandExec(BatchGridCommand::Edit, {batch});
    EXPECT_EQ(Platform().openedDialogs, QStringList("Batch"));
}

TEST_F(GridCommandsTest, ViewFilesMakesABatchActive) {
    const auto batch = AddBatch("Sea");
    BatchGrid::CommandExec(BatchGridCommand::ViewFiles, {batch});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), batch->ID());
}

TEST_F(GridCommandsTest, CopyPutsTheVisibleColumnsOfAListOnTheClipboard) {
    const auto batch = AddBatch("Sea");
    const auto asset = AddAsset(batch);
    // This item isn't added to any store. The command works on the items it is given.
    const auto historyItem = std::make_shared<const HistoryItem>(HistoryItemType::Upload);
    // Each list has its own column settings. The two asset lists get different columns, so the
    // test notices if the command uses the settings of the wrong list.
    ShowOnlyColumn(ViewSectionID::Assets, ColumnID::AssetBatchName);
    ShowOnlyColumn(ViewSectionID::UploadNew, ColumnID::AssetStatusStr);
    ShowOnlyColumn(ViewSectionID::Batches, ColumnID::BatchName);
    ShowOnlyColumn(ViewSectionID::History, ColumnID::HistorySequenceNr);

    AssetGrid::CommandExec(Copy, {asset, asset});
    // The same asset twice gives two rows, so duplicates aren't merged. Rows are separated by
    // "\r\n", with none after the last one. Names are put in quotes, while the status and the
    // number below are not.
    EXPECT_EQ(Platform().clipboard, "BatchName\r\n\"Sea\"\r\n\"Sea\"");
    // Another list of assets has other columns.
    AssetGrid::CommandExec(Copy, {asset}, ViewSectionID::UploadNew);
    EXPECT_EQ(Platform().clipboard, "Status\r\n" + asset->StatusStr());
    BatchGrid::CommandExec(BatchGridCommand::Copy, {batch});
    EXPECT_EQ(Platform().clipboard, "Name\r\n\"Sea\"");
    HistoryGrid::CommandExec(HistoryGridCommand::Copy, {historyItem});
    EXPECT_EQ(Platform().clipboard, "SequenceNr\r\n0");
    // Both asset lists count for the same event, while copying a batch doesn't count for it.
    EXPECT_EQ(Count(UIEvent::CopyAssets), 2U);
    EXPECT_EQ(Count(UIEvent::CopyHistory), 1U);
}

TEST_F(GridCommandsTest, CopyIsEnabledIfAnyRecordsAreSelected) {
    const auto asset = AddAsset();
    EXPECT_FALSE(AssetGrid::CommandAllow(Copy, {}).IsAllowed);
    EXPECT_TRUE(AssetGrid::CommandAllow(Copy, {asset, asset}).IsAllowed);
    // An empty title means that the command keeps its usual one. Copying takes every selected
    // record, so there is no "1 of 2" to show.
    EXPECT_EQ(AssetGrid::CommandAllow(Copy, {asset, asset}).Title, "") << "the command changes its title";
    EXPECT_TRUE(BatchGrid::CommandAllow(BatchGridCommand::Copy, {AddBatch("Sea")}).IsAllowed);
    const auto historyItem = std::make_shared<const HistoryItem>(HistoryItemType::Upload);
    EXPECT_TRUE(HistoryGrid::CommandAllow(HistoryGridCommand::Copy, {historyItem}).IsAllowed);
}

TEST_F(GridCommandsTest, ALongCopyDoesNotReplaceWhatWasCopiedLater) {
    const auto asset = AddAsset();
    // Repeating one asset 5,000 times makes the export long enough for several time slices,
    // without the cost of creating that many assets.
    const AssetGrid::Selection manyAssets(5'000, asset);
    const auto waitForLongCopy = [&] {
        // Both exports take time slices in turns. So when a longer one has finished, the copy has finished, too.
        const AssetGrid::Selection moreAssets(10'000, asset);
        // Calls the export directly, since another copy command would itself claim the clipboard
        // and spoil the check that follows.
        WaitFor(ExportColumns(ViewSectionID::Assets, MakeSharedList(moreAssets)));
    };

    AssetGrid::CommandExec(Copy, manyAssets);
    EXPECT_EQ(Platform().clipboard, "") << "the main thread was blocked until all was copied";
    // One row is finished before the command returns, so its text can be read at once. The long
    // copy is still running then, and would overwrite the clipboard at its end if it didn't notice
    // the newer copy.
    AssetGrid::CommandExec(Copy, {asset});
    const QString copiedLater = Platform().clipboard;
    EXPECT_EQ(copiedLater.count('\n'), 1) << "the clipboard doesn't have a header and one row";
    waitForLongCopy();
    EXPECT_EQ(Platform().clipboard, copiedLater);

    // The same with a text that the user copies from a field.
    AssetGrid::CommandExec(Copy, manyAssets);
    // This text doesn't come from a copy command. So it isn't enough for the long copy to look for
    // later commands: it must also give way to a clipboard that was changed otherwise.
    Platform().StoreToClipboard("a word");
    waitForLongCopy();
    EXPECT_EQ(Platform().clipboard, "a word");
}

TEST_F(GridCommandsTest, OnlyThoseSelectedAssetsAreQueuedThatCanBeUploaded) {
    const auto batch = AddBatch("Sea");
    // The uploaded asset can be queued without a file, as only its submission is left. The other
    // one lacks the required values.
    const auto uploaded = AddAssetReadyToSubmit(batch), incomplete = AddAsset(batch);
    const auto withoutFile = AddCompleteAsset(batch, "/gone.jpg", {}, AssetStatus::Ready);
    EXPECT_EQ(AssetGrid::CommandAllow(QueueUpload, {uploaded, incomplete}).Title, "Queue 1 of 2 for Upload");
    // The asset without its file has no errors otherwise, so only the search for its file can keep
    // it out. The uploaded one is selected twice, but must be queued and counted once.
    QueueForUpload({uploaded, withoutFile, uploaded});
    EXPECT_EQ(uploaded->Status(), AssetStatus::QueuedSubmit);
    EXPECT_EQ(withoutFile->Status(), AssetStatus::Ready);
    EXPECT_EQ(Platform().notes, QStringList("1 asset queued for upload")) << "an asset was counted twice";
    EXPECT_EQ(Platform().alerts.size(), 1) << "no alert says that a file is missing";
}

TEST_F(GridCommandsTest, AnAlertSaysWhyAnAssetWasNotQueued) {
    const auto batch = AddBatch("Sea");
    const auto getAlert = [&](const std::shared_ptr<Asset>& asset) {
        QueueForUpload({asset});
        // Takes the alert out of the list, so that the check at the end finds any that is left
        // over. An asset that causes two alerts would leave one behind.
        return Platform().alerts.takeLast();
    };
    EXPECT_EQ(getAlert(AddCompleteAsset(batch, "/gone.jpg", {}, AssetStatus::Ready)),
              Env::rsc(Phrase::NotQueuedFilesMissing) + "\nA calm sea (gone.jpg)\n"
                  + Env::rsc(Phrase::ConnectDriveOrReplaceFiles));
    // This drawing has its EPS file, but lacks its JPEG file.
    const auto drawing = AddCompleteAsset(batch, GetTempPath("sea.eps"), {}, AssetStatus::Ready);
    // With the EPS file in place, only the JPEG file can be missing. The alert must therefore name
    // "gone.jpg", and not the drawing's main file.
    SampleUploads::WriteFile(drawing->FileOrigPath(), "drawing");
    drawing->SetRasterOrigPath("/gone.jpg");
    EXPECT_EQ(getAlert(drawing), Env::rsc(Phrase::NotQueuedFilesMissing) + "\nA calm sea (gone.jpg)\n"
                                     + Env::rsc(Phrase::ConnectDriveOrReplaceFiles));
    // This asset is complete and already uploaded, but was sent back for revision. It can't be
    // queued again before something is changed, and the alert has to say that instead of speaking
    // of errors.
    EXPECT_EQ(getAlert(AddCompleteAsset(batch, {}, "8", AssetStatus::Revise)),
              Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::ReviseNeedsChange));
    const auto withErrors = AddAsset(batch, "9");
    EXPECT_EQ(getAlert(withErrors),
              Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::CorrectErrorsAndTryAgain));
    EXPECT_EQ(Platform().alerts, QStringList()) << "an asset has caused more than one alert";
}

TEST_F(GridCommandsTest, NoAlertSaysThatNothingWasQueuedIfTheUserPressesTheKeysTwice) {
    const auto asset = AddAssetReadyToSubmit(AddBatch("Sea"));
    QueueForUpload({asset});
    // The asset is already in the queue, so this call queues nothing. That is what the user
    // wanted, so it must not be reported as a failure.
    QueueForUpload({asset});
    EXPECT_TRUE(asset->IsInQueue());
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(GridCommandsTest, NoAssetIsQueuedIfItsBatchHasNotEnoughPlaces) {
    // The portal accepts up to 100 assets in a batch. Uploaded assets already have their place, so only the local one
    // needs another.
    constexpr int MaxAssetCount = 100;
    const auto batch = AddBatch("Sea");
    const auto uploaded = AddAssetReadyToSubmit(batch), local = AddReadyAsset(batch);
    // The batch is full, and the local asset needs one more place: 100 + 1 is over the limit. Then
    // the uploaded asset isn't queued either, although it needs no place, so the selection is
    // never queued in part.
    batch->Change([](BatchFields& f) { f.AssetCount = MaxAssetCount; });
    QueueForUpload({uploaded, local});
    EXPECT_FALSE(uploaded->IsInQueue());
    EXPECT_FALSE(local->IsInQueue());
    EXPECT_TRUE(Platform().alerts.value(0).contains("Sea")) << "no alert names the full batch";

    Platform().alerts.clear();
    // Now 99 + 1 = 100, which is just within the limit. If the uploaded asset were counted as
    // well, the sum would be 101 and nothing would be queued.
    batch->Change([](BatchFields& f) { f.AssetCount = MaxAssetCount - 1; });
    QueueForUpload({uploaded, local});
    EXPECT_TRUE(uploaded->IsInQueue());
    EXPECT_TRUE(local->IsInQueue());
    // The order of upload follows the selection, so a user can decide which asset goes first.
    EXPECT_LT(uploaded->UploadOrder(), local->UploadOrder()) << "the queue has another order than the selection";
    EXPECT_EQ(Platform().alerts, QStringList());
    EXPECT_EQ(Platform().notes.size(), 1) << "no note says that the assets were queued";
}

TEST_F(GridCommandsTest, AssetsCanLeaveTheQueueUntilTheirUploadStarts) {
    const auto queued = AddAsset({}, {}, AssetStatus::Queued), uploading = AddUploadingAsset();
    // One asset leaves the queue, so the command has had an effect. That is why no alert is
    // expected for the other one, which stays. Only the next call, which changes nothing, has to
    // explain itself.
    RemoveFromQueue({queued, uploading});
    EXPECT_EQ(queued->Status(), AssetStatus::Ready);
    EXPECT_TRUE(uploading->IsInQueue());
    EXPECT_EQ(Platform().alerts, QStringList());
    RemoveFromQueue({uploading});
    EXPECT_EQ(Platform().alerts.size(), 1) << "nothing has happened, but no alert says why";
}

TEST_F(GridCommandsTest, DeletingABatchAlsoDeletesItsAssetsAndSaysSo) {
    const auto sea = AddBatch("Sea"), empty = AddBatch("Empty");
    AddAsset(sea);
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    BatchGrid::CommandExec(BatchGridCommand::Delete, {sea, empty});
    // The counts refer to what is affected: two batches are deleted, but only "Sea" has assets,
    // and it has one. The empty batch appears only in the first number.
    EXPECT_EQ(Platform().questions, QStringList("Do you want to delete these 2 batches?\n\nBatches with assets: 1, "
                                                "assets that will be deleted with them: 1\nThis cannot be undone."));
    // The batches and their assets disappear after the command has returned, so the test waits
    // until both stores are empty.
    EXPECT_TRUE(RunUntil([] { return Dbs::Batches().Count() == 0 && Dbs::Assets().Count() == 0; }));
}

TEST_F(GridCommandsTest, TheQuestionBeforeDeletingASingleBatchNamesIt) {
    // No answer is set, because only the text of the question matters here. As the batch is empty,
    // the text says so instead of giving counts.
    BatchGrid::CommandExec(BatchGridCommand::Delete, {AddBatch("Empty")});
    EXPECT_EQ(Platform().questions,
              QStringList("Do you want to delete this batch?\n\nEmpty\nIt has no assets on this computer."));
}

TEST_F(GridCommandsTest, ABatchWithARunningUploadIsNotDeleted) {
    const auto sea = AddBatch("Sea"), hills = AddBatch("Hills"), empty = AddBatch("Empty");
    AddAsset(sea);
    AddAsset(hills);
    // One running upload protects the whole batch, including its other asset, which isn't being
    // uploaded. So 2 of 3 batches can be deleted.
    AddUploadingAsset(hills);
    EXPECT_EQ(BatchGrid::CommandAllow(BatchGridCommand::Delete, {sea, hills, empty}).Title, "Delete 2 of 3…");
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    BatchGrid::CommandExec(BatchGridCommand::Delete, {sea, hills, empty});
    EXPECT_TRUE(RunUntil([] { return Dbs::Batches().Count() == 1; }));
    EXPECT_EQ(Dbs::Batches().AsList(), std::vector{hills});
    // Three assets were added, and only the one in "Sea" may go: 3 - 1 = 2. There is no further
    // wait, so the asset must be gone by the time its batch is.
    EXPECT_EQ(Dbs::Assets().Count(), 2) << "the batch with the running upload has lost an asset";
}

} // namespace

} // namespace Velmora
