#include "catalogue/AssetMoves.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "grids/AssetGrid.h"
#include "support/CommonFieldRules.h"

#include <QFile>

namespace Velmora {

namespace {

using enum AssetStatus;

/// Returns the names of the conditions that are true.
QString JoinTrue(std::initializer_list<std::pair<const char*, bool>> conditions) {
    QStringList names;
    for (const auto& [name, isTrue] : conditions)
        if (isTrue)
            names << name;
    return names.join(' ');
}

class AssetStatusTest : public CatalogueTest {
protected:
    /// A newer version of the program may have stored a status that this version doesn't know.
    static constexpr auto StatusOfNewerVersion = AssetStatus(100);

    static void WriteFile(const QString& path) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write("content") > 0) << path.toStdString();
    }

    /// Adds an asset that the portal already has. It is in a batch of its own.
    static std::shared_ptr<Asset> AddUploadedAsset(AssetStatus status = ReadySubmit) {
        return AddAsset(AddBatch(BatchType::Photo), [&](AssetFields& f) {
            f.KRTID = QUuid::createUuid().toString();
            f.MasterID = "2";
            f.Status = status;
        });
    }

    static void FillInRequiredFields(const std::shared_ptr<Asset>& asset) {
        asset->Change([](AssetFields& f) {
            f.Title = "Harbour";
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
        });
    }

    /// Adds an asset that the portal already has, with all values that the agency requires.
    static std::shared_ptr<Asset> AddUploadedAssetWithoutErrors() {
        const auto asset = AddUploadedAsset(New);
        FillInRequiredFields(asset);
        return asset;
    }

    enum EditedFields { Releases, AnythingButReleases };

    enum ErrorsAfterEdit { WithErrors, WithoutErrors };

    /// Returns the status that an edit gives to an uploaded asset, which has no releases after the edit.
    static AssetStatus GetStatusOfUploadedAssetAfterEdit(AssetStatus before, EditedFields edited,
                                                         ErrorsAfterEdit errors) {
        const auto asset = AddUploadedAssetWithoutErrors();
        asset->SetStatusAndNotify(before);
        if (errors == WithErrors)
            asset->SetTitle("");
        return asset->CalcStatusAfterEdit(edited == Releases);
    }

    static void MarkAsUploaded(const std::shared_ptr<Asset>& asset) {
        asset->SetKRTIDAndNotify(QUuid::createUuid().toString());
    }

    /// Moves the asset to a new batch. If the portal has the asset, the result is a copy, and the original is marked as
    /// deleted.
    static std::shared_ptr<Asset> MoveToNewBatch(const std::shared_ptr<Asset>& asset,
                                                 BatchType type = BatchType::Photo) {
        return WaitFor(MoveAsset(asset->ID(), AddBatch(type)->ID()));
    }

    static std::string GetName(AssetStatus status) {
        return Enum<AssetStatus>::GetName(status).toString().toStdString();
    }
};

TEST_F(AssetStatusTest, TheStatusDecidesWhichCommandsTheUserCanChoose) {
    const struct {
        AssetStatus status;
        const char* commands;
    } cases[] = {
        {.status = New, .commands = "edit move replaceFile delete"},
        {.status = Ready, .commands = "edit move replaceFile delete"},
        {.status = ReadyReleases, .commands = "edit move delete"},
        {.status = ReadySubmit, .commands = "edit move delete"},
        {.status = Queued, .commands = "edit unqueue move replaceFile delete"},
        {.status = QueuedReleases, .commands = "edit unqueue move delete"},
        {.status = QueuedSubmit, .commands = "edit unqueue move delete"},
        {.status = Submitted, .commands = ""},
        {.status = Revise, .commands = "edit move replaceFile delete"},
        {.status = ReadyResubmit, .commands = "edit move replaceFile delete"},
        {.status = QueuedResubmit, .commands = "edit unqueue move delete"},
        {.status = Resubmitted, .commands = "delete"},
        {.status = Active, .commands = "openSalesPage searchWeb"},
        {.status = Rejected, .commands = "move delete"},
        {.status = Withdrawn, .commands = "move delete"},
        {.status = Invalid, .commands = "move delete"},
        {.status = StatusOfNewerVersion, .commands = "delete"},
    };

    const auto asset = AddUploadedAsset();
    const auto getCommands = [&] {
        return JoinTrue({{"edit", asset->AllowEdit()},
                         {"unqueue", asset->AllowMoveToNew()},
                         {"move", asset->AllowMove()},
                         {"replaceFile", asset->AllowReImport()},
                         {"delete", asset->AllowSoftDelete()},
                         {"restore", asset->AllowUndelete()},
                         {"openSalesPage", asset->AllowViewOnLumbreSite()},
                         {"searchWeb", asset->AllowGoogleSearch()}});
    };
    for (const auto& [status, commands] : cases) {
        SCOPED_TRACE(GetName(status));
        asset->SetStatusAndNotify(status);
        EXPECT_EQ(getCommands(), commands);
        asset->SetIsDeletedAndNotify(true);
        EXPECT_EQ(getCommands(), "restore") << "the asset is deleted";
        asset->SetIsDeletedAndNotify(false);
    }
}

TEST_F(AssetStatusTest, TheStatusDecidesInWhichListsTheAssetAppears) {
    // The asset list can be limited to these groups. They are numbers in the settings.
    enum Group { ToEdit, ReadyOrQueued, InReview, OnSale, Others };

    const struct {
        AssetStatus status;
        Group group;
        /// The list of the upload page that shows the asset.
        const char* uploadList;
    } cases[] = {
        {.status = New, .group = ToEdit, .uploadList = "unqueued"},
        {.status = Ready, .group = ReadyOrQueued, .uploadList = "unqueued"},
        {.status = ReadyReleases, .group = ReadyOrQueued, .uploadList = "unqueued"},
        {.status = ReadySubmit, .group = ReadyOrQueued, .uploadList = "unqueued"},
        {.status = Queued, .group = ReadyOrQueued, .uploadList = "queue"},
        {.status = QueuedReleases, .group = ReadyOrQueued, .uploadList = "queue"},
        {.status = QueuedSubmit, .group = ReadyOrQueued, .uploadList = "queue"},
        {.status = Submitted, .group = InReview, .uploadList = ""},
        {.status = Revise, .group = ToEdit, .uploadList = "unqueued"},
        {.status = ReadyResubmit, .group = ReadyOrQueued, .uploadList = "unqueued"},
        {.status = QueuedResubmit, .group = ReadyOrQueued, .uploadList = "queue"},
        {.status = Resubmitted, .group = InReview, .uploadList = ""},
        {.status = Active, .group = OnSale, .uploadList = ""},
        {.status = Rejected, .group = Others, .uploadList = ""},
        {.status = Withdrawn, .group = Others, .uploadList = ""},
        {.status = Invalid, .group = Others, .uploadList = ""},
        {.status = StatusOfNewerVersion, .group = Others, .uploadList = ""},
    };

    const auto asset = AddUploadedAsset();
    const auto getUploadList = [&] {
        return JoinTrue({{"unqueued", asset->AllowShowInNewList()}, {"queue", asset->AllowShowInQueue()}});
    };
    for (const auto& [status, group, uploadList] : cases) {
        SCOPED_TRACE(GetName(status));
        asset->SetStatusAndNotify(status);
        EXPECT_EQ(asset->StatusGroup(), group);
        EXPECT_EQ(getUploadList(), uploadList);
        asset->SetIsDeletedAndNotify(true);
        EXPECT_EQ(asset->StatusGroup(), Others) << "the asset is deleted";
        EXPECT_EQ(getUploadList(), "") << "the asset is deleted";
        asset->SetIsDeletedAndNotify(false);
    }
}

TEST_F(AssetStatusTest, ErrorsAreIgnoredOnceTheReviewersHaveTheAsset) {
    // The user can't correct such an asset any more, so its errors would only distract.
    enum IgnoredErrors { NoErrors, ErrorsInKeywords, AllErrors };

    const struct {
        AssetStatus status;
        IgnoredErrors ignored;
    } cases[] = {
        {.status = New, .ignored = NoErrors},
        {.status = Ready, .ignored = NoErrors},
        {.status = ReadyReleases, .ignored = NoErrors},
        {.status = ReadySubmit, .ignored = NoErrors},
        {.status = Queued, .ignored = NoErrors},
        {.status = QueuedReleases, .ignored = NoErrors},
        {.status = QueuedSubmit, .ignored = NoErrors},
        {.status = Submitted, .ignored = AllErrors},
        {.status = Revise, .ignored = NoErrors},
        {.status = ReadyResubmit, .ignored = NoErrors},
        {.status = QueuedResubmit, .ignored = NoErrors},
        // The reviewers have sent this asset back once, and may do so again.
        {.status = Resubmitted, .ignored = NoErrors},
        {.status = Active, .ignored = AllErrors},
        {.status = Rejected, .ignored = AllErrors},
        {.status = Withdrawn, .ignored = AllErrors},
        // The portal can't use the file of this asset, whatever its keywords are.
        {.status = Invalid, .ignored = ErrorsInKeywords},
        {.status = StatusOfNewerVersion, .ignored = NoErrors},
    };

    const auto asset = AddUploadedAsset();
    for (const auto& [status, ignored] : cases) {
        SCOPED_TRACE(GetName(status));
        asset->SetStatusAndNotify(status);
        EXPECT_EQ(asset->SuppressErrors(), ignored == AllErrors);
        EXPECT_EQ(asset->IgnoreKeywordErrors(), ignored == AllErrors || ignored == ErrorsInKeywords);
        asset->SetIsDeletedAndNotify(true);
        EXPECT_TRUE(asset->SuppressErrors()) << "the asset is deleted";
        EXPECT_TRUE(asset->IgnoreKeywordErrors()) << "the asset is deleted";
        asset->SetIsDeletedAndNotify(false);
    }
}

TEST_F(AssetStatusTest, TheReviewOfAnAssetIsOverIfItIsOnSaleRejectedWithdrawnOrDeleted) {
    // The portal has a value about the agency's premium collection. Before the review, it says whether the asset is
    // nominated for this collection. Afterwards, it says whether the asset was accepted. So the program must know
    // whether the review is over.
    const auto asset = AddUploadedAsset();
    const auto checkStatus = [&](AssetStatus status) {
        SCOPED_TRACE(GetName(status));
        asset->SetStatusAndNotify(status);
        EXPECT_EQ(asset->StatusIsPastSubmit(), status == Active || status == Rejected || status == Withdrawn);
        asset->SetIsDeletedAndNotify(true);
        EXPECT_TRUE(asset->StatusIsPastSubmit()) << "the asset is deleted";
        asset->SetIsDeletedAndNotify(false);
    };
    for (const auto& [status, name] : EnumMembers<AssetStatus>)
        if (status != Deleted)
            checkStatus(status);
    checkStatus(StatusOfNewerVersion);
}

TEST_F(AssetStatusTest, OnlyAnAssetWhoseFileIsQueuedForItsUploadTakesUpAVirtualSlot) {
    // The portal limits the number of assets in a batch, but counts only those that it has already. So the program also
    // counts the assets that the next upload will add: each of them takes up a "virtual slot".
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    for (const auto& [status, name] : EnumMembers<AssetStatus>) {
        // This status is never stored. Deleted assets have a mark instead.
        if (status == Deleted)
            continue;
        asset->SetStatusAndNotify(status);
        EXPECT_EQ(asset->TakesUpVirtualSlot(), status == Queued) << name.toString().toStdString();
    }
}

TEST_F(AssetStatusTest, WhileAnAssetIsBeingUploadedItCannotLeaveTheQueueOrItsBatch) {
    const auto asset = AddUploadedAsset(Queued);
    constexpr int UploadIsRunning = 1;
    asset->SetUploadPercentageAndNotify(UploadIsRunning);
    EXPECT_FALSE(asset->AllowMoveToNew()) << "the asset can be taken out of the upload queue";
    EXPECT_FALSE(asset->AllowDelete());
    EXPECT_FALSE(asset->AllowMove()) << "the asset can be moved to another batch";
}

TEST_F(AssetStatusTest, TheUploadPageShowsOnlyAssetsOfTheActiveBatchOrOfAllIfNoneIsActive) {
    const auto one = AddAsset(AddBatch(BatchType::Photo)), other = AddAsset(AddBatch(BatchType::Photo));
    EXPECT_TRUE(one->MayAppearInUploadNewList());
    EXPECT_TRUE(other->MayAppearInUploadNewList());
    Dbs::Admin().SetActiveBatch(one->Batch());
    EXPECT_TRUE(one->MayAppearInUploadNewList());
    EXPECT_FALSE(other->MayAppearInUploadNewList());
}

TEST_F(AssetStatusTest, TheUploadPageDoesNotShowAnAssetWithoutABatch) {
    const Asset withoutBatch;
    EXPECT_FALSE(withoutBatch.MayAppearInUploadNewList());
}

TEST_F(AssetStatusTest, TheAssetListShowsOnlyTheTypesAndStatusesThatTheUserHasChosen) {
    constexpr qint32 Videos = 0x4, AssetsToEdit = 0x1;
    const auto newVideo = AddAsset(AddBatch(BatchType::Video));
    EXPECT_TRUE(newVideo->AllowShowInList());
    Dbs::Options().SetFlag(FlagBank::AssetListType, false, Videos);
    EXPECT_FALSE(newVideo->AllowShowInList()) << "videos are hidden";
    Dbs::Options().SetFlag(FlagBank::AssetListType, true, Videos);
    Dbs::Options().SetFlag(FlagBank::AssetListStatus, false, AssetsToEdit);
    EXPECT_FALSE(newVideo->AllowShowInList()) << "new assets are hidden";
}

TEST_F(AssetStatusTest, AnAssetCanMoveToAnyOtherOpenBatchForItsKindOfFile) {
    using enum BatchType;

    const struct {
        BatchType from;
        std::vector<BatchType> to;
    } cases[] = {
        {.from = Photo, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = EditorialPhoto, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = Illustration, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = Video, .to = {Video, EditorialVideo}},
        {.from = EditorialVideo, .to = {Video, EditorialVideo}},
    };

    const auto closedBatch = AddBatch(Photo, BatchStatus::Closed);
    for (const auto& [from, to] : cases) {
        SCOPED_TRACE(Enum<BatchType>::GetName(from).toString().toStdString());
        const auto asset = AddAsset(AddBatch(from));
        std::vector<BatchType> allowed;
        for (const auto& [type, name] : EnumMembers<BatchType>)
            if (asset->AllowMoveToBatch(AddBatch(type)))
                allowed.push_back(type);
        EXPECT_EQ(allowed, to);
        EXPECT_FALSE(asset->AllowMoveToBatch(asset->Batch())) << "the asset is in this batch already";
        EXPECT_FALSE(asset->AllowMoveToBatch(closedBatch));
    }
}

TEST_F(AssetStatusTest, AnIllustrationWithAVectorFileCannotBecomeAPhoto) {
    const auto drawing =
        AddAsset(AddBatch(BatchType::Illustration), [](AssetFields& f) { f.FileOrigPath = "drawing.eps"; });
    EXPECT_FALSE(drawing->AllowMoveToBatch(AddBatch(BatchType::Photo)));
}

TEST_F(AssetStatusTest, AnAssetOfThePortfolioCanMoveToBatchesOfItsOwnTypeEvenIfTheyAreClosed) {
    // The portfolio consists of assets that were published without this program. Their batches are closed.
    const auto published =
        AddAsset(AddBatch(BatchType::Photo, BatchStatus::Closed), [](AssetFields& f) { f.Status = Active; });
    EXPECT_TRUE(published->AllowMoveToBatch(AddBatch(BatchType::Photo)));
    EXPECT_TRUE(published->AllowMoveToBatch(AddBatch(BatchType::Photo, BatchStatus::Closed)));
    EXPECT_FALSE(published->AllowMoveToBatch(AddBatch(BatchType::EditorialPhoto)));
}

TEST_F(AssetStatusTest, NoAssetCanMoveToABatchThatWasDeletedOnThePortal) {
    const auto deletedOnPortal = AddBatch(BatchType::Photo);
    deletedOnPortal->Change([](BatchFields& f) { f.Flags |= BatchFields::GoneFromKRTFlag; });
    EXPECT_FALSE(AddAsset(AddBatch(BatchType::Photo))->AllowMoveToBatch(deletedOnPortal));
}

TEST_F(AssetStatusTest, IfAPhotoBecomesAnIllustrationItsFileBecomesTheJpegFileBesideTheVectorFile) {
    // An illustration may have two files: a vector file and a JPEG file, which the code calls its raster file. A photo
    // has only one file.
    const auto batch = AddBatch(BatchType::Photo);
    const auto asset = AddAsset(batch, [](AssetFields& f) {
        f.FileOrigPath = "a.jpg";
        f.File.Digest = "hash";
        f.File.Size = 7;
    });
    // The user changes the type of the whole batch. Then the program moves its assets to the same batch again.
    batch->Change([](BatchFields& f) { f.Type = BatchType::Illustration; });
    WaitFor(MoveAsset(asset->ID(), batch->ID()));
    EXPECT_EQ(asset->Type(), AssetType::Illustration);
    EXPECT_EQ(asset->RasterOrigPath(), "a.jpg");
    EXPECT_EQ(asset->RasterHash(), "hash");
    EXPECT_EQ(asset->RasterFileSize(), 7);
    EXPECT_EQ(asset->FileOrigPath(), "") << "the photo counts as a vector file, too";
    EXPECT_EQ(asset->FileSize(), 0);
}

TEST_F(AssetStatusTest, APhotoLosesNothingIfItBecomesAnIllustrationAndAPhotoAgain) {
    const auto firstBatch = AddBatch(BatchType::Photo);
    const auto asset = AddAsset(firstBatch, [](AssetFields& f) {
        f.FileOrigPath = "a.jpg";
        f.File.Digest = "hash";
        f.File.Size = 7;
    });
    const AssetFields before = asset->Data();
    MoveToNewBatch(asset, BatchType::Illustration);
    EXPECT_EQ(asset->Type(), AssetType::Illustration);
    MoveToNewBatch(asset, BatchType::Photo);
    EXPECT_TRUE(asset->Batch()->AssetIDs().contains(asset->ID())) << "the new batch doesn't know the asset";
    // Only the batch may be another one now.
    asset->SetBatchID(firstBatch->ID());
    EXPECT_EQ(asset->Data(), before);
}

TEST_F(AssetStatusTest, AMovedAssetLosesTheEventIDOfItsFormerBatchButKeepsAnother) {
    // Let the portal accept event IDs. Otherwise the program doesn't change them.
    AllowCommonFields();
    const auto from = AddBatch(BatchType::EditorialPhoto);
    from->Change([](BatchFields& f) { f.EventID = "123456"; });
    const auto withIDOfBatch = AddAsset(from, [](AssetFields& f) { f.Details.Edit().EventID = "123456"; });
    const auto withOtherID = AddAsset(from, [](AssetFields& f) { f.Details.Edit().EventID = "7654321"; });
    MoveToNewBatch(withIDOfBatch, BatchType::EditorialPhoto);
    MoveToNewBatch(withOtherID, BatchType::EditorialPhoto);
    EXPECT_EQ(withIDOfBatch->EventID(), "");
    EXPECT_EQ(withOtherID->EventID(), "7654321");
}

TEST_F(AssetStatusTest, MovingAnUploadedAssetCopiesItAndMarksTheOriginalAsDeleted) {
    // The portal can't move an asset. So the program leaves the original in its batch, and uploads the copy later.
    const auto original = AddUploadedAsset(Rejected);
    original->SetTitle("title");
    const auto oldBatch = original->Batch(), newBatch = AddBatch(BatchType::Photo);
    WaitFor(MoveAsset(original->ID(), newBatch->ID()));
    EXPECT_EQ(original->Status(), Deleted);
    EXPECT_TRUE(oldBatch->AssetIDs().contains(original->ID()));
    ASSERT_EQ(newBatch->AssetIDs().size(), 1);
    const auto copy = Dbs::Assets()[*newBatch->AssetIDs().begin()];
    EXPECT_TRUE(copy->IsLocal()) << "the copy still has IDs that belong to the original on the portal";
    EXPECT_FALSE(copy->IsDeleted());
    EXPECT_EQ(copy->Title(), "title");
}

TEST_F(AssetStatusTest, TheCopyOfAMovedAssetKeepsItsFilesWhenTheOriginalIsDeletedForGood) {
    const auto original = AddUploadedAsset(Rejected);
    WriteFile(original->LocalCopyFilePath());
    WriteFile(original->LargeThumbFilePath());
    const auto copy = MoveToNewBatch(original);
    original->Delete();
    EXPECT_FALSE(Dbs::Assets()[original->ID()]);
    EXPECT_TRUE(RunUntil([&] { return !QFile::exists(original->LocalCopyFilePath()); }));
    EXPECT_TRUE(QFile::exists(copy->LocalCopyFilePath()));
    EXPECT_TRUE(QFile::exists(copy->LargeThumbFilePath()));
}

TEST_F(AssetStatusTest, ADeletedAssetThatWasNeverMovedCanBeRestored) {
    const auto asset = AddUploadedAsset();
    asset->SetIsDeletedAndNotify(true);
    EXPECT_TRUE(asset->AllowUndelete());
}

TEST_F(AssetStatusTest, OnlyTheLastCopyOfAMovedAssetCanBeRestored) {
    // A move leaves the original marked as deleted. If the user restored it beside its copy, the agency could get the
    // same picture twice.
    const auto original = AddUploadedAsset();
    // This move also turns the photo into an illustration. It is still the same picture.
    const auto firstCopy = MoveToNewBatch(original, BatchType::Illustration);
    EXPECT_FALSE(original->AllowUndelete());
    // The first copy is uploaded, too, so the next move makes a second copy. The user deletes that one.
    MarkAsUploaded(firstCopy);
    const auto secondCopy = MoveToNewBatch(firstCopy);
    MarkAsUploaded(secondCopy);
    secondCopy->SetIsDeletedAndNotify(true);
    EXPECT_FALSE(original->AllowUndelete());
    EXPECT_FALSE(firstCopy->AllowUndelete());
    EXPECT_TRUE(secondCopy->AllowUndelete());
}

TEST_F(AssetStatusTest, RestoringTheOriginalAndACopyOfAMovedAssetTogetherRestoresOnlyOneOfThem) {
    // Moving an uploaded asset makes a copy and marks the moved asset as deleted. The user has moved a picture twice,
    // so there are three assets with it.
    const auto original = AddUploadedAsset();
    const auto firstCopy = MoveToNewBatch(original);
    MarkAsUploaded(firstCopy);
    const auto lastCopy = MoveToNewBatch(firstCopy);
    // The last copy no longer exists, so the user may restore one of the others.
    lastCopy->Delete();
    EXPECT_TRUE(original->AllowUndelete());
    EXPECT_TRUE(firstCopy->AllowUndelete());
    AssetGrid::CommandExec(AssetGridCommand::Undelete, {original, firstCopy});
    EXPECT_FALSE(original->IsDeleted());
    EXPECT_TRUE(firstCopy->IsDeleted()) << "the agency could get the same picture twice";
}

TEST_F(AssetStatusTest, TheOriginalOfAMovedAssetCannotBeRestoredEvenIfTheCopyHasAnotherFile) {
    // Moving an uploaded asset makes a copy and marks the original as deleted. The user has then replaced the file of
    // the copy, for example to correct its colours. It still shows the same picture, and the agency must not get that
    // twice.
    const auto original = AddUploadedAsset();
    const auto copy = MoveToNewBatch(original);
    copy->SetFileHash("hash of the new file");
    EXPECT_FALSE(original->AllowUndelete());
}

TEST_F(AssetStatusTest, AnAssetThatIsSubmittedDuringItsMoveStaysInItsBatch) {
    const auto asset = AddUploadedAsset(ReadySubmit);
    const auto newBatch = AddBatch(BatchType::Photo);
    // The move takes a while, because it copies the files of the asset.
    auto move = MoveAsset(asset->ID(), newBatch->ID());
    asset->SetStatusAndNotify(Submitted);
    WaitFor(std::move(move));
    EXPECT_FALSE(asset->IsDeleted());
    EXPECT_TRUE(newBatch->AssetIDs().isEmpty());
}

TEST_F(AssetStatusTest, AnAssetThatLeavesTheUploadQueueGetsItsStatusBack) {
    const struct {
        AssetStatus before, inQueue, afterwards;
    } cases[] = {
        {.before = Ready, .inQueue = Queued, .afterwards = Ready},
        // The program queues only assets without errors, so this one is ready now.
        {.before = New, .inQueue = Queued, .afterwards = Ready},
        {.before = ReadyReleases, .inQueue = QueuedReleases, .afterwards = ReadyReleases},
        {.before = ReadySubmit, .inQueue = QueuedSubmit, .afterwards = ReadySubmit},
        {.before = ReadyResubmit, .inQueue = QueuedResubmit, .afterwards = ReadyResubmit},
        // These two can't be queued.
        {.before = Revise, .inQueue = Revise, .afterwards = Revise},
        {.before = Active, .inQueue = Active, .afterwards = Active},
    };

    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    for (const auto& [before, inQueue, afterwards] : cases) {
        SCOPED_TRACE(GetName(before));
        asset->SetStatusAndNotify(before);
        asset->MoveToUploadQueue(false);
        EXPECT_EQ(asset->Status(), inQueue);
        asset->RemoveFromUploadQueue();
        EXPECT_EQ(asset->Status(), afterwards);
    }
}

TEST_F(AssetStatusTest, AnEditOfAnUploadedAssetChangesItsStatusDependingOnItsErrors) {
    const struct {
        AssetStatus before, ifItHasErrors, ifItHasNone;
    } cases[] = {
        // An asset with errors becomes New. Without errors, it can be submitted, or stays as it is.
        {.before = New, .ifItHasErrors = New, .ifItHasNone = ReadySubmit},
        {.before = Ready, .ifItHasErrors = New, .ifItHasNone = Ready},
        {.before = Queued, .ifItHasErrors = New, .ifItHasNone = Queued},
        {.before = ReadyReleases, .ifItHasErrors = New, .ifItHasNone = ReadyReleases},
        {.before = QueuedReleases, .ifItHasErrors = New, .ifItHasNone = QueuedReleases},
        {.before = ReadySubmit, .ifItHasErrors = New, .ifItHasNone = ReadySubmit},
        {.before = QueuedSubmit, .ifItHasErrors = New, .ifItHasNone = QueuedSubmit},
        // The same is true after a review, but an asset with errors becomes Revise.
        {.before = Revise, .ifItHasErrors = Revise, .ifItHasNone = ReadyResubmit},
        {.before = ReadyResubmit, .ifItHasErrors = Revise, .ifItHasNone = ReadyResubmit},
        {.before = QueuedResubmit, .ifItHasErrors = Revise, .ifItHasNone = QueuedResubmit},
        // The user can't edit these two.
        {.before = Submitted, .ifItHasErrors = Submitted, .ifItHasNone = Submitted},
        {.before = Invalid, .ifItHasErrors = Invalid, .ifItHasNone = Invalid},
    };

    for (const auto& [before, ifItHasErrors, ifItHasNone] : cases) {
        SCOPED_TRACE(GetName(before));
        EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(before, AnythingButReleases, WithoutErrors), ifItHasNone);
        EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(before, AnythingButReleases, WithErrors), ifItHasErrors);
    }
}

TEST_F(AssetStatusTest, AfterAChangeOfItsReleasesAnUploadedAssetMustUploadThemBeforeItsSubmission) {
    EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(ReadySubmit, Releases, WithoutErrors), ReadyReleases);
    // Errors don't matter yet: the program looks for them again when the user queues the asset.
    EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(ReadySubmit, Releases, WithErrors), ReadyReleases);
    // An uploaded asset has the status New as long as it has errors. Here, the user has corrected the last one.
    EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(New, Releases, WithoutErrors), ReadyReleases);
    EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(New, Releases, WithErrors), New);
}

TEST_F(AssetStatusTest, IfTheUserRemovesAllReleasesThatWaitForTheirUploadTheAssetIsReadyForItsSubmission) {
    for (const AssetStatus waiting : {ReadyReleases, QueuedReleases}) {
        EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(waiting, Releases, WithoutErrors), ReadySubmit) << GetName(waiting);
        EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(waiting, Releases, WithErrors), New) << GetName(waiting);
    }
}

TEST_F(AssetStatusTest, InAnyOtherStatusAChangeOfReleasesHasTheSameEffectAsOtherEdits) {
    // Either the file must be uploaded before the releases, or the next submission sends them, or the user can't edit
    // the asset.
    for (const AssetStatus before :
         {Ready, Queued, QueuedSubmit, Revise, ReadyResubmit, QueuedResubmit, Submitted, Invalid})
        for (const ErrorsAfterEdit errors : {WithErrors, WithoutErrors})
            EXPECT_EQ(GetStatusOfUploadedAssetAfterEdit(before, Releases, errors),
                      GetStatusOfUploadedAssetAfterEdit(before, AnythingButReleases, errors))
                << GetName(before) << (errors == WithErrors ? " with errors" : " without errors");
}

TEST_F(AssetStatusTest, AnAssetWhoseUploadWasInterruptedMustBeUploadedAgainBeforeItCanBeSubmitted) {
    // Ready means that the file of the asset can be uploaded. If the portal had the whole file, the next step would be
    // the upload of the releases or the submission.
    const auto asset = AddUploadedAssetWithoutErrors();
    asset->SetPartlyUploaded(true);
    asset->SetStatusAndNotify(New);
    for (const bool releasesChanged : {false, true})
        EXPECT_EQ(asset->CalcStatusAfterEdit(releasesChanged), Ready) << "releases changed: " << releasesChanged;
}

TEST_F(AssetStatusTest, ANewAssetWithoutErrorsIsReadyForItsUploadAfterAnEdit) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    ASSERT_EQ(asset->Status(), New);
    FillInRequiredFields(asset);
    // The user has added releases, too. But the file must be uploaded before them.
    constexpr bool ReleasesChanged = true;
    EXPECT_TRUE(asset->AllowMoveToQueue());
    EXPECT_TRUE(asset->UpdateStatusAfterEdit(ReleasesChanged));
    EXPECT_EQ(asset->Status(), Ready);
    EXPECT_FALSE(asset->UpdateStatusAfterEdit(ReleasesChanged)) << "the status counts as changed a second time";
}

TEST_F(AssetStatusTest, AnEditDoesNotChangeTheStatusOfADeletedAsset) {
    const auto asset = AddUploadedAssetWithoutErrors();
    asset->SetStatusAndNotify(Ready);
    asset->SetIsDeletedAndNotify(true);
    // An asset that isn't deleted would now be New, because it has an error.
    asset->SetTitle("");
    constexpr bool ReleasesChanged = false;
    EXPECT_FALSE(asset->UpdateStatusAfterEdit(ReleasesChanged));
    // The user restores the asset.
    asset->SetIsDeletedAndNotify(false);
    EXPECT_EQ(asset->Status(), Ready);
    EXPECT_FALSE(asset->AllowMoveToQueue()) << "an asset without a title can be uploaded";
}

TEST_F(AssetStatusTest, AMergeOfTwoRecordsFillsInMissingValuesAndReplacesNoOthers) {
    // The catalogue may have two records of the same asset: one from the user's file and one from the portal. A sync
    // merges them.
    Asset merged, other;
    const QString onlyASpace = " ";
    merged.SetTitle(onlyASpace);
    merged.SetLumbreID(5);
    other.SetTitle("Harbour");
    other.SetLumbreID(7);
    other.SetDescription("At dawn");
    other.SetMasterID("77");
    merged.MergeToThis(other);
    EXPECT_EQ(merged.Title(), onlyASpace) << "a space counts as a missing title";
    EXPECT_EQ(merged.LumbreID(), 5);
    EXPECT_EQ(merged.Description(), "At dawn");
    EXPECT_EQ(merged.MasterID(), "77");
}

TEST_F(AssetStatusTest, AMergeOfTwoRecordsKeepsTheLaterDateAndTheHigherNumber) {
    // The catalogue may have two records of the same asset, which a sync merges.
    Asset merged, other;
    merged.SetVideoFramerate(25);
    merged.SetRawUploadedAt(DateTime(2020, 1, 2));
    other.SetVideoFramerate(29.97);
    other.SetRawUploadedAt(DateTime(2020, 1, 1));
    other.SetKRTPublishedAt(DateTime(2020, 1, 3));
    merged.MergeToThis(other);
    EXPECT_EQ(merged.VideoFramerate(), 29.97);
    EXPECT_EQ(merged.RawUploadedAt(), DateTime(2020, 1, 2));
    EXPECT_EQ(merged.KRTPublishedAt(), DateTime(2020, 1, 3)) << "the other record has no such date";
}

TEST_F(AssetStatusTest, AMergedAssetIsDeletedOnlyIfBothRecordsAre) {
    // The catalogue may have two records of the same asset, which a sync merges.
    Asset deleted;
    const Asset notDeleted;
    deleted.SetIsDeleted(true);
    deleted.MergeToThis(notDeleted);
    EXPECT_FALSE(deleted.IsDeleted());
}

TEST_F(AssetStatusTest, AMergeTakesOverTheAcceptanceForThePremiumCollection) {
    // The catalogue may have two records of the same asset, which a sync merges.
    Asset merged, other;
    // TPlus is the name of this collection in the code.
    other.SetTPlusAccepted(true);
    merged.MergeToThis(other);
    EXPECT_TRUE(merged.TPlusAccepted());
}

TEST_F(AssetStatusTest, AMergeDoesNotTakeOverTheMarkThatThisProgramHasSubmittedTheAsset) {
    // The catalogue may have two records of the same asset, which a sync merges. The mark means that the program knows
    // for sure whether the asset was nominated for the premium collection. That is true only of the record from which
    // the asset was submitted.
    Asset merged, submitted;
    submitted.SetSubmittedWithVL(true);
    merged.MergeToThis(submitted);
    EXPECT_FALSE(merged.SubmittedWithVL());
}

TEST_F(AssetStatusTest, AMergeOfTwoRecordsKeepsTheLongerListOfTerms) {
    // The catalogue may have two records of the same asset, which a sync merges.
    Asset merged, other;
    merged.Change([](AssetFields& f) { f.TermRefs.IDs = {1, 2, 3}; });
    other.Change([](AssetFields& f) { f.TermRefs.IDs = {9, 8, 7, 6}; });
    merged.MergeToThis(other);
    EXPECT_EQ(merged.TermRefs().IDs, (std::vector{9, 8, 7, 6}));
}

TEST_F(AssetStatusTest, KeywordsThatAMergeTakesOverAreLookedUpAgain) {
    // A lookup finds the terms of the agency's vocabulary that a keyword means, and adds them to the asset. When a sync
    // merges two records of the same asset, it takes over the longer list of keywords. But the merged record may lack
    // their terms, so the program must look up all these keywords.
    Asset merged, other;
    other.Change([](AssetFields& f) {
        f.Keywords.Edit().Texts = QStringList{"sea", "dawn"};
        // The program hasn't looked up this keyword yet. The user has typed it in French.
        f.Keywords.Edit().AutoMatch = {{"sea", "fr"}};
    });
    merged.MergeToThis(other);
    // AutoMatch has the keywords that must be looked up, with their languages. English is the current language.
    EXPECT_EQ(merged.Keywords().AutoMatch, (QHash<QString, QString>{{"sea", "fr"}, {"dawn", "en"}}));
}

TEST_F(AssetStatusTest, AMergeTakesPathDigestAndSizeOfAFileFromTheSameRecord) {
    // The catalogue may have two records of the same asset, which a sync merges. These three values must belong
    // together: the upload refuses a file whose digest or size differs from the record.
    const AssetRaster file{"/card/a.jpg", {{"digest", 7}}}, otherFile{"/card/b.jpg", {{"other digest", 9}}};
    // The portal knows only the name of a file.
    const AssetRaster nameOnly{"a.jpg"};

    const struct {
        const char* description;
        AssetRaster mine, other, expected;
    } cases[] = {
        {.description = "both have a file", .mine = file, .other = otherFile, .expected = file},
        {.description = "the other has only a name", .mine = file, .other = nameOnly, .expected = file},
        {.description = "only the other has a file", .mine = nameOnly, .other = file, .expected = file},
        {.description = "only the other has a name", .mine = {}, .other = nameOnly, .expected = nameOnly},
        {.description = "the other has nothing", .mine = nameOnly, .other = {}, .expected = nameOnly},
    };

    for (const auto& [description, mine, other, expected] : cases) {
        // An asset can have two files. Give both the same values.
        const auto makeAsset = [](const AssetRaster& file) {
            Asset asset;
            asset.Change([&](AssetFields& f) {
                f.FileOrigPath = file.RasterOrigPath;
                f.File = file.File;
                f.Raster = file;
            });
            return asset;
        };
        Asset merged = makeAsset(mine);
        merged.MergeToThis(makeAsset(other));
        const AssetFields& f = merged.Data();
        EXPECT_EQ((AssetRaster{f.FileOrigPath, f.File}), expected) << description;
        EXPECT_EQ(*f.Raster, expected) << description;
    }
}

} // namespace

} // namespace Velmora
