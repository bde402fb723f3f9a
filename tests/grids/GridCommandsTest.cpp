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
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class GridCommandsTest : public TestWorld {
protected:
    static std::shared_ptr<Batch> AddBatch(const QString& name, const QString& krtID = {}) {
        auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = name;
            f.KRTID = krtID;
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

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

    /// Returns how often the user has run a command.
    static quint32 Count(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }
};

using enum AssetGridCommand;

TEST_F(GridCommandsTest, DeletingMarksUploadedAssetsRemovesLocalOnesAndSkipsThoseBeingSubmitted) {
    const auto onPortal = AddAsset({}, "7", AssetStatus::Rejected);
    const auto uploading = AddAsset();
    const auto beingSubmitted = AddAsset({}, "8", AssetStatus::Submitted);
    const auto local = AddAsset();
    uploading->SetCoreUploadPercentage(30);
    beingSubmitted->SetCoreUploadPercentage(30);
    const AssetGrid::Selection assets = {onPortal, uploading, beingSubmitted, local};

    const auto state = AssetGrid::CommandAllow(Delete, assets);
    EXPECT_TRUE(state.IsAllowed);
    EXPECT_EQ(state.Title, "Delete 3 of 4…");
    EXPECT_FALSE(AssetGrid::CommandAllow(Delete, {beingSubmitted}).IsAllowed);
    AssetGrid::CommandExec(Delete, {beingSubmitted});
    EXPECT_EQ(Platform().questions.size(), 0) << "the program asks about an asset that can't be deleted";

    AssetGrid::CommandExec(Delete, assets);
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().questions[0].startsWith("Do you want to delete these 3 items?"));
    EXPECT_EQ(Dbs::Assets().Count(), 4) << "an asset was deleted although the user said no";
    Platform().answers = {true};
    AssetGrid::CommandExec(Delete, assets);
    EXPECT_EQ(Count(UIEvent::DeleteAssets), 3U);
    EXPECT_TRUE(onPortal->IsDeleted());
    EXPECT_TRUE(uploading->IsDeleted());
    EXPECT_FALSE(beingSubmitted->IsDeleted());
    EXPECT_TRUE(Dbs::Assets().ContainsKey(beingSubmitted->ID()));
    EXPECT_FALSE(Dbs::Assets().ContainsKey(local->ID()));

    EXPECT_EQ(AssetGrid::CommandAllow(Undelete, {onPortal, beingSubmitted}).Title, "Restore 1 of 2");
    AssetGrid::CommandExec(Undelete, {onPortal, beingSubmitted});
    EXPECT_FALSE(onPortal->IsDeleted());
}

TEST_F(GridCommandsTest, AnAssetThatChangesWhileTheUserIsAskedIsNotDeletedForGood) {
    using enum AssetStatus;

    /// Changes assets while the question is open, and then answers yes.
    struct SlowPlatform : TestPlatform {
        bool UserConfirmsDialog(const QString&, Phrase, Phrase, Phrase) override {
            meanwhile();
            return true;
        }

        std::function<void()> meanwhile;
    };

    const auto platform = std::make_shared<SlowPlatform>();
    Env::Current().Platform = platform;
    // Deletes the asset and changes it while the question is open. Returns the asset, or null if it was deleted for
    // good.
    const auto deleteAndChange = [&](std::shared_ptr<Asset> asset, std::function<void(Asset&)> change) {
        platform->meanwhile = [=] { change(*asset); };
        AssetGrid::CommandExec(Delete, {asset});
        return Dbs::Assets()[asset->ID()];
    };
    const auto addUploaded = [] { return AddAsset({}, "7", QueuedSubmit); };
    const auto submitted = deleteAndChange(addUploaded(), [](Asset& a) { a.SetCoreStatus(Submitted); });
    ASSERT_TRUE(submitted);
    EXPECT_FALSE(submitted->IsDeleted());
    EXPECT_TRUE(deleteAndChange(addUploaded(), [](Asset& a) { a.SetCoreIsDeleted(true); }))
        << "an asset that was also deleted in another window can't be restored";
    const auto rejected = deleteAndChange(addUploaded(), [](Asset& a) { a.SetCoreStatus(Rejected); });
    EXPECT_TRUE(rejected && rejected->IsDeleted());

    const auto uploading = AddAsset({}, {}, Queued);
    uploading->SetCoreUploadPercentage(1);
    const auto interrupted = deleteAndChange(uploading, [](Asset& a) { a.SetCoreUploadPercentage(0); });
    ASSERT_TRUE(interrupted);
    EXPECT_FALSE(interrupted->IsInQueue()) << "the next upload would submit the deleted asset";
    EXPECT_TRUE(interrupted->AllowUndelete());

    const auto sea = AddBatch("Sea");
    const auto queuedID = AddAsset(sea, {}, Queued)->ID();
    const auto uploadStarted = AddAsset(sea, {}, Queued);
    platform->meanwhile = [&] { uploadStarted->SetCoreUploadPercentage(1); };
    BatchGrid::CommandExec(BatchGridCommand::Delete, {sea});
    EXPECT_TRUE(RunUntil([&] { return !Dbs::Assets().ContainsKey(queuedID); }));
    EXPECT_TRUE(uploadStarted->IsDeleted()) << "its upload would submit the deleted asset";
}

TEST_F(GridCommandsTest, RestoringADeletedAssetDoesNotQueueItAgain) {
    using enum AssetStatus;
    for (const auto& [deleted, restored] :
         {std::pair(Queued, Ready), {QueuedSubmit, ReadySubmit}, {Rejected, Rejected}}) {
        const auto asset = AddAsset({}, "7", deleted);
        asset->SetCoreIsDeleted(true);
        AssetGrid::CommandExec(Undelete, {asset});
        EXPECT_EQ(asset->Status(), restored);
    }
}

TEST_F(GridCommandsTest, TheQuestionBeforeDeletingNamesASingleAsset) {
    const auto photo = AddAsset();
    const auto askToDelete = [&](const AssetGrid::Selection& assets) {
        AssetGrid::CommandExec(Delete, assets);
        return Platform().questions.last().section("\n\n", 0, 0);
    };
    EXPECT_EQ(askToDelete({photo}), "Do you want to delete this item?");
    photo->SetTitle("Harbor");
    EXPECT_EQ(askToDelete({photo}), "Do you want to delete this item (Harbor)?");
    photo->SetFileOrigPath("/card/DSC0815.jpg");
    EXPECT_EQ(askToDelete({photo}), "Do you want to delete this item (DSC0815.jpg)?");
    EXPECT_EQ(askToDelete({photo, AddAsset()}), "Do you want to delete these 2 items?");
}

TEST_F(GridCommandsTest, TheQuestionBeforeDeletingSaysWhatCanBeRestored) {
    const auto local = AddAsset();
    const auto onPortal = AddAsset({}, "7", AssetStatus::Rejected);
    const auto submitted = AddAsset({}, "8", AssetStatus::Submitted);
    const auto resubmitted = AddAsset({}, "10", AssetStatus::Resubmitted);
    const auto onSale = AddAsset({}, "9", AssetStatus::Active);
    const auto uploaded = AddAsset({}, "11", AssetStatus::ReadySubmit);
    const auto halfUploaded = AddAsset({}, "12", AssetStatus::Ready);
    halfUploaded->SetCorePartlyUploaded(true);
    const auto deleted = AddAsset({}, "13", AssetStatus::QueuedSubmit);
    deleted->SetCoreIsDeleted(true);

    const struct {
        AssetGrid::Selection assets;
        const char* consequence;
    } cases[] = {
        {.assets = {onPortal}, .consequence = "You can undo this later with “Restore”."},
        {.assets = {halfUploaded}, .consequence = "You can undo this later with “Restore”."},
        {.assets = {uploaded},
         .consequence = "You can undo this later with “Restore”.\nUploaded assets stay on the portal, and can still be "
                        "submitted from another computer."},
        {.assets = {deleted, onSale},
         .consequence = "This cannot be undone.\nSubmitted and published assets stay with the agency.\nUploaded assets "
                        "stay on the portal, and can still be submitted from another computer."},
        {.assets = {resubmitted},
         .consequence =
             "You can undo this later with “Restore”.\nSubmitted and published assets stay with the agency."},
        {.assets = {local}, .consequence = "This cannot be undone."},
        {.assets = {submitted, onSale},
         .consequence = "This cannot be undone.\nSubmitted and published assets stay with the agency."},
        {.assets = {local, onPortal}, .consequence = "Can be restored later: 1. Deleted for good: 1."},
        {.assets = {onPortal, onSale, local},
         .consequence = "Can be restored later: 1. Deleted for good: 2.\nSubmitted and published assets stay with the "
                        "agency."},
    };

    for (const auto& [assets, consequence] : cases) {
        AssetGrid::CommandExec(Delete, assets);
        EXPECT_EQ(Platform().questions.last().section("\n\n", 1), consequence);
    }
}

TEST_F(GridCommandsTest, GoToBatchOpensTheCommonBatchOfTheSelectedAssets) {
    const auto sea = AddBatch("Sea");
    const auto withoutBatch = AddAsset();
    const auto inSea = AddAsset(sea);
    EXPECT_EQ(AssetGrid::CommandAllow(GoToBatch, {withoutBatch, inSea}).Title, "Go to Batch “Sea”");
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {withoutBatch}).IsAllowed);
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {inSea, AddAsset(AddBatch("Hills"))}).IsAllowed);
    EXPECT_FALSE(AssetGrid::CommandAllow(GoToBatch, {inSea, withoutBatch}).IsAllowed);

    AssetGrid::CommandExec(GoToBatch, {withoutBatch, inSea});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, inSea->ID())}));

    AssetGrid::CommandExec(GoToBatch, {withoutBatch}, "no asset");
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID()) << "the active batch changed although there was none to go to";
}

TEST_F(GridCommandsTest, TheWebPagesOfAnAssetOpenInTheBrowser) {
    auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "ME1";
        f.KRTID = "b/1";
    });
    Dbs::Briefs().AddOrUpdate(brief);
    const auto batch = AddBatch("Sea", "a&b 1");
    const auto asset = AddAsset(batch, "5", AssetStatus::Active);
    EXPECT_FALSE(AssetGrid::CommandAllow(ViewBrief, {asset}).IsAllowed);
    EXPECT_FALSE(AssetGrid::CommandAllow(ViewOnWebsite, {asset}).IsAllowed);
    asset->Change([](AssetFields& f) {
        f.Type = AssetType::Illustration;
        f.LumbreID = 99;
        f.Details.Edit().EventID = "ME1";
    });
    for (const auto command : {ViewOnKRTSite, ViewOnWebsite, ViewBrief}) {
        EXPECT_TRUE(AssetGrid::CommandAllow(command, {asset}).IsAllowed);
        EXPECT_FALSE(AssetGrid::CommandAllow(command, {asset, asset}).IsAllowed);
        AssetGrid::CommandExec(command, {asset});
        AssetGrid::CommandExec(command, {asset, asset});
    }
    ASSERT_EQ(Platform().openedAddresses.size(), 3);
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/batches/a%26b%201"))
        << Platform().openedAddresses[0].toStdString();
    EXPECT_TRUE(Platform().openedAddresses[1].endsWith("/assets/99?media=3"))
        << Platform().openedAddresses[1].toStdString();
    EXPECT_TRUE(Platform().openedAddresses[2].endsWith("/briefs/b%2F1")) << Platform().openedAddresses[2].toStdString();
}

TEST_F(GridCommandsTest, DialogsOpenOnlyForASingleRecordThatCanBeEdited) {
    const auto batch = AddBatch("Sea");
    const auto asset = AddAsset(batch);
    const auto submitted = AddAsset(batch, "5", AssetStatus::Submitted);
    AssetGrid::CommandExec(ReImport, {asset, asset});
    EXPECT_EQ(Platform().alerts, QStringList("Select exactly one item (File) and try again."));
    AssetGrid::CommandExec(ReImport, {submitted});
    BatchGrid::CommandExec(BatchGridCommand::Edit, {batch, batch});
    EXPECT_TRUE(Platform().openedDialogs.isEmpty());
    AssetGrid::CommandExec(ReImport, {asset});
    BatchGrid::CommandExec(BatchGridCommand::Edit, {batch});
    EXPECT_EQ(Platform().openedDialogs, QStringList({"ReImport", "Batch"}));
}

TEST_F(GridCommandsTest, CopyPutsTheColumnsOfTheListOnTheClipboard) {
    const auto batch = AddBatch("Sea");
    const auto asset = AddAsset(batch);
    const auto historyItem = std::make_shared<const HistoryItem>(HistoryItemType::Upload);
    const auto setColumn = [](ViewSectionID list, ColumnID column) {
        Dbs::Options().ChangeView(
            list, [&](ViewSection& section) { section.Settings.Active().Columns.Columns = {ViewColumn(column)}; });
    };
    setColumn(ViewSectionID::Assets, ColumnID::AssetBatchName);
    setColumn(ViewSectionID::UploadNew, ColumnID::AssetStatusStr);
    setColumn(ViewSectionID::Batches, ColumnID::BatchName);
    setColumn(ViewSectionID::History, ColumnID::HistorySequenceNr);

    EXPECT_FALSE(AssetGrid::CommandAllow(Copy, {}).IsAllowed);
    EXPECT_EQ(AssetGrid::CommandAllow(Copy, {asset, asset}).Title, "");
    AssetGrid::CommandExec(Copy, {asset, asset});
    EXPECT_EQ(Platform().clipboard, "BatchName\r\n\"Sea\"\r\n\"Sea\"");
    AssetGrid::CommandExec(Copy, {asset}, ViewSectionID::UploadNew);
    EXPECT_EQ(Platform().clipboard, "Status\r\n" + asset->StatusStr());
    EXPECT_TRUE(BatchGrid::CommandAllow(BatchGridCommand::Copy, {batch}).IsAllowed);
    BatchGrid::CommandExec(BatchGridCommand::Copy, {batch});
    EXPECT_EQ(Platform().clipboard, "Name\r\n\"Sea\"");
    EXPECT_TRUE(HistoryGrid::CommandAllow(HistoryGridCommand::Copy, {historyItem}).IsAllowed);
    HistoryGrid::CommandExec(HistoryGridCommand::Copy, {historyItem});
    EXPECT_EQ(Platform().clipboard, "SequenceNr\r\n0");
    EXPECT_EQ(Count(UIEvent::CopyAssets), 2U);
    EXPECT_EQ(Count(UIEvent::CopyHistory), 1U);
}

TEST_F(GridCommandsTest, ALongCopyDoesNotReplaceWhatWasCopiedLater) {
    const auto asset = AddAsset();
    const AssetGrid::Selection manyAssets(5'000, asset);
    const AssetGrid::Selection moreAssets(10'000, asset);
    AssetGrid::CommandExec(Copy, manyAssets);
    EXPECT_EQ(Platform().clipboard, "") << "the main thread was blocked until all was copied";
    AssetGrid::CommandExec(Copy, {asset});
    const QString copied = Platform().clipboard;
    EXPECT_EQ(copied.count('\n'), 1);
    // Both copies take time slices in turns. So when a longer one has finished, the first copy has finished, too.
    WaitFor(ExportColumns(ViewSectionID::Assets, MakeSharedList(moreAssets)));
    EXPECT_EQ(Platform().clipboard, copied) << "the earlier copy has replaced the later one";

    AssetGrid::CommandExec(Copy, manyAssets);
    Platform().StoreToClipboard("a word");
    WaitFor(ExportColumns(ViewSectionID::Assets, MakeSharedList(moreAssets)));
    EXPECT_EQ(Platform().clipboard, "a word");
}

TEST_F(GridCommandsTest, CompleteAssetsAreQueuedUnlessTheirBatchIsFull) {
    const auto batch = AddBatch("Sea");
    const auto addComplete = [&](const QString& path, const QString& krtID, AssetStatus status) {
        const auto asset = AddAsset(batch, krtID, status);
        asset->Change([&](AssetFields& f) {
            f.FileOrigPath = path;
            f.Title = "A calm sea";
            f.ShootCountry = Refs::UnitedStates();
            f.ShootDate = DateTime(2021, 7, 3);
            for (const qint32 term : {1, 2, 3, 4, 5})
                f.TermRefs.Add(term);
        });
        EXPECT_FALSE(asset->HasErrors()) << asset->ErrorStringHtml().toStdString();
        return asset;
    };
    ASSERT_TRUE(QFile(GetTempPath("a.jpg")).open(QFile::WriteOnly));
    const auto uploaded = addComplete({}, "7", AssetStatus::ReadySubmit);
    const auto withoutFile = addComplete("/gone.jpg", {}, AssetStatus::Ready);
    const auto local = addComplete(GetTempPath("a.jpg"), {}, AssetStatus::Ready);
    const auto incomplete = AddAsset(batch);

    EXPECT_EQ(AssetGrid::CommandAllow(QueueUpload, {uploaded, incomplete}).Title, "Queue 1 of 2 for Upload");
    const auto queue = [](AssetGrid::Selection assets) {
        WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(std::move(assets))));
    };
    queue({uploaded, withoutFile, uploaded});
    EXPECT_EQ(uploaded->Status(), AssetStatus::QueuedSubmit);
    EXPECT_EQ(withoutFile->Status(), AssetStatus::Ready);
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Platform().notes, QStringList("1 asset queued for upload"));

    // The alert has the reason that applies to the asset.
    Platform().alerts.clear();
    const QString filesMissing = Env::rsc(Phrase::NotQueuedFilesMissing),
                  nothingQueued = Env::rsc(Phrase::NothingQueued);
    queue({withoutFile});
    EXPECT_EQ(Platform().alerts, QStringList(filesMissing + '\n' + Env::rsc(Phrase::UseReplaceFile)));
    queue({addComplete({}, "8", AssetStatus::Revise)});
    EXPECT_EQ(Platform().alerts.last(), nothingQueued + '\n' + Env::rsc(Phrase::ReviseNeedsChange));
    const auto uploadedWithErrors = AddAsset(batch, "9");
    queue({uploadedWithErrors});
    EXPECT_EQ(Platform().alerts.last(), nothingQueued + '\n' + Env::rsc(Phrase::CorrectErrorsAndTryAgain));
    Platform().alerts.clear();

    // Uploaded assets already have their place in the batch, and only the local one needs another.
    uploaded->RemoveFromUploadQueue();
    constexpr int MaxAssetCount = 100;
    batch->Change([](BatchFields& f) { f.AssetCount = MaxAssetCount; });
    queue({uploaded, local});
    EXPECT_EQ(uploaded->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(Platform().alerts.value(0).contains("Sea")) << "the alert doesn't name the full batch";
    batch->Change([](BatchFields& f) { f.AssetCount = MaxAssetCount - 1; });
    queue({uploaded, local});
    EXPECT_TRUE(uploaded->IsInQueue() && local->IsInQueue());
    EXPECT_LT(uploaded->UploadOrder(), local->UploadOrder());
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Platform().notes.size(), 2) << "not every successful call has shown one note";
}

TEST_F(GridCommandsTest, AssetsCanLeaveTheQueueUntilTheirUploadStarts) {
    const auto queued = AddAsset({}, {}, AssetStatus::Queued);
    const auto uploading = AddAsset({}, {}, AssetStatus::Queued);
    uploading->SetCoreUploadPercentage(1);
    WaitFor(AssetGrid::ExecUnqueueUpload(MakeSharedList<Asset>({queued, uploading})));
    EXPECT_EQ(queued->Status(), AssetStatus::Ready);
    EXPECT_TRUE(uploading->IsInQueue());
    EXPECT_TRUE(Platform().alerts.isEmpty());
    WaitFor(AssetGrid::ExecUnqueueUpload(MakeSharedList<Asset>({uploading})));
    EXPECT_EQ(Platform().alerts.size(), 1) << "nothing has happened, but no alert says why";
}

TEST_F(GridCommandsTest, DeletingBatchesAlsoDeletesTheirAssetsAndSaysSo) {
    const auto sea = AddBatch("Sea");
    const auto hills = AddBatch("Hills");
    const auto empty = AddBatch("Empty");
    AddAsset(sea);
    AddAsset(hills);
    const auto uploading = AddAsset(hills);
    uploading->SetCoreUploadPercentage(50);

    EXPECT_EQ(BatchGrid::CommandAllow(BatchGridCommand::Delete, {sea, hills, empty}).Title, "Delete 2 of 3…");
    BatchGrid::CommandExec(BatchGridCommand::Delete, {empty});
    EXPECT_EQ(Platform().questions.takeLast(),
              "Do you want to delete this batch?\n\nEmpty\nIt has no assets on this computer.");
    Platform().answers = {true};
    BatchGrid::CommandExec(BatchGridCommand::Delete, {sea, hills, empty});
    EXPECT_EQ(
        Platform().questions.join(""),
        "Do you want to delete these 2 batches?\n\nBatches with assets: 1, assets that will be deleted with them: "
        "1\nThis cannot be undone.");
    EXPECT_TRUE(RunUntil([] { return Dbs::Batches().Count() == 1; }));
    EXPECT_EQ(Dbs::Batches().AsList(), std::vector{hills});
    EXPECT_EQ(Dbs::Assets().Count(), 2);

    BatchGrid::CommandExec(BatchGridCommand::Edit, {hills, sea});
    EXPECT_TRUE(Platform().openedDialogs.isEmpty());
    BatchGrid::CommandExec(BatchGridCommand::Edit, {hills});
    EXPECT_EQ(Platform().openedDialogs.size(), 1);

    BatchGrid::CommandExec(BatchGridCommand::ViewFiles, {hills});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), hills->ID());
}

} // namespace

} // namespace Velmora
