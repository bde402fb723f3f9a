#include "catalogue/AssetMoves.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "grids/AssetGrid.h"
#include "support/CommonFieldRules.h"

#include <QFile>

namespace Velmora {

namespace {

using enum AssetStatus;

class AssetStatusTest : public CatalogueTest {
protected:
    static void WriteFile(const QString& path) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write("content") > 0) << path.toStdString();
    }
};

/// Returns the names of the conditions that are true for the asset.
QStringList GetTrueConditions(const Asset& asset) {
    const std::pair<const char*, bool> conditions[] = {
        {"edit", asset.AllowEdit()},
        {"new", asset.AllowShowInNewList()},
        {"queue", asset.AllowShowInQueue()},
        {"unqueue", asset.AllowMoveToNew()},
        {"move", asset.AllowMove()},
        {"reimport", asset.AllowReImport()},
        {"delete", asset.AllowSoftDelete()},
        {"undelete", asset.AllowUndelete()},
        {"site", asset.AllowViewOnLumbreSite()},
        {"search", asset.AllowGoogleSearch()},
        {"slot", asset.TakesUpVirtualSlot()},
        {"past", asset.StatusIsPastSubmit()},
        {"noerrors", asset.SuppressErrors()},
        {"nokeyworderrors", asset.IgnoreKeywordErrors()},
    };
    QStringList names;
    for (const auto& [name, isTrue] : conditions)
        if (isTrue)
            names << name;
    return names;
}

TEST_F(AssetStatusTest, TheStatusDecidesWhatIsAllowed) {
    enum Group { Unfinished, Complete, InReview, Published, Ended };

    struct Case {
        AssetStatus status;
        int group;
        const char* trueConditions;
    };

    const Case cases[] = {
        {New, Unfinished, "edit new move reimport delete"},
        {Ready, Complete, "edit new move reimport delete"},
        {ReadyReleases, Complete, "edit new move delete"},
        {Queued, Complete, "edit queue unqueue move reimport delete slot"},
        {QueuedReleases, Complete, "edit queue unqueue move delete"},
        {Submitted, InReview, "noerrors nokeyworderrors"},
        {Active, Published, "site search past noerrors nokeyworderrors"},
        {Rejected, Ended, "move delete past noerrors nokeyworderrors"},
        {Withdrawn, Ended, "move delete past noerrors nokeyworderrors"},
        {QueuedSubmit, Complete, "edit queue unqueue move delete"},
        {ReadySubmit, Complete, "edit new move delete"},
        {Revise, Unfinished, "edit new move reimport delete"},
        {Invalid, Ended, "move delete nokeyworderrors"},
        {Resubmitted, InReview, "delete"},
        {ReadyResubmit, Complete, "edit new move reimport delete"},
        {QueuedResubmit, Complete, "edit queue unqueue move delete"},
        {AssetStatus(100), Ended, "delete"},
    };
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) {
        f.KRTID = "1";
        f.MasterID = "2";
    });
    for (const Case& c : cases) {
        SCOPED_TRACE(int(c.status));
        asset->SetCoreStatus(c.status);
        EXPECT_EQ(GetTrueConditions(*asset).join(' '), c.trueConditions);
        EXPECT_EQ(asset->StatusGroup(), c.group);
        asset->SetCoreIsDeleted(true);
        EXPECT_EQ(GetTrueConditions(*asset).join(' '), "undelete past noerrors nokeyworderrors");
        EXPECT_EQ(asset->StatusGroup(), Ended);
        asset->SetCoreIsDeleted(false);
    }
    asset->SetCoreStatus(Queued);
    asset->SetCoreUploadPercentage(1);
    EXPECT_FALSE(asset->AllowMoveToNew() || asset->AllowDelete() || asset->AllowMove());
}

TEST_F(AssetStatusTest, TheUploadPageShowsOnlyTheActiveBatch) {
    const auto one = AddAsset(AddBatch(BatchType::Photo));
    const auto other = AddAsset(AddBatch(BatchType::Photo));
    EXPECT_TRUE(one->MayAppearInUploadNewList() && other->MayAppearInUploadNewList());
    Dbs::Admin().SetActiveBatch(one->Batch());
    EXPECT_TRUE(one->MayAppearInUploadNewList() && !other->MayAppearInUploadNewList());
    EXPECT_FALSE(Asset().MayAppearInUploadNewList());
}

TEST_F(AssetStatusTest, TheListShowsOnlyTheChosenStatusesAndTypes) {
    constexpr qint32 Videos = 0x4, NewOrToBeRevised = 0x1;
    const auto asset = AddAsset(AddBatch(BatchType::Video));
    EXPECT_TRUE(asset->AllowShowInList());
    Dbs::Options().SetFlag(FlagBank::AssetListType, false, Videos);
    EXPECT_FALSE(asset->AllowShowInList());
    Dbs::Options().SetFlag(FlagBank::AssetListType, true, Videos);
    Dbs::Options().SetFlag(FlagBank::AssetListStatus, false, NewOrToBeRevised);
    EXPECT_FALSE(asset->AllowShowInList());
}

TEST_F(AssetStatusTest, AnAssetCanMoveOnlyToBatchesThatAcceptItsFile) {
    using enum BatchType;
    const auto portfolio = AddBatch(Photo, BatchStatus::Closed);

    struct Case {
        BatchType from;
        std::vector<BatchType> to;
    };

    const Case cases[] = {
        {.from = Photo, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = EditorialPhoto, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = Illustration, .to = {Photo, EditorialPhoto, Illustration}},
        {.from = Video, .to = {Video, EditorialVideo}},
        {.from = EditorialVideo, .to = {Video, EditorialVideo}},
    };
    for (const Case& c : cases) {
        const auto asset = AddAsset(AddBatch(c.from));
        std::vector<BatchType> allowed;
        for (const auto& [type, name] : EnumMembers<BatchType>)
            if (asset->AllowMoveToBatch(AddBatch(type)))
                allowed.push_back(type);
        EXPECT_EQ(allowed, c.to) << int(c.from);
        EXPECT_FALSE(asset->AllowMoveToBatch(asset->Batch()));
        EXPECT_FALSE(asset->AllowMoveToBatch(portfolio));
    }

    const auto withVectorFile = AddAsset(AddBatch(Illustration), [](AssetFields& f) { f.FileOrigPath = "a.eps"; });
    EXPECT_FALSE(withVectorFile->AllowMoveToBatch(AddBatch(Photo)));
    const auto published = AddAsset(portfolio, [](AssetFields& f) { f.Status = Active; });
    EXPECT_TRUE(published->AllowMoveToBatch(AddBatch(Photo)));
    EXPECT_FALSE(published->AllowMoveToBatch(AddBatch(EditorialPhoto)));
    EXPECT_TRUE(published->AllowMoveToBatch(AddBatch(Photo, BatchStatus::Closed)));
    const auto deletedOnPortal = AddBatch(Photo);
    deletedOnPortal->Change([](BatchFields& f) { f.Flags |= BatchFields::GoneFromKRTFlag; });
    EXPECT_FALSE(AddAsset(AddBatch(Photo))->AllowMoveToBatch(deletedOnPortal));
}

TEST_F(AssetStatusTest, ThePhotoFileBecomesTheRasterFileOfAnIllustration) {
    const auto batch = AddBatch(BatchType::Photo);
    const QUuid id = AddAsset(batch, [](AssetFields& f) {
                         f.FileOrigPath = "a.jpg";
                         f.FileHash = "hash";
                         f.FileSize = 7;
                     })->ID();
    const AssetFields photo = Dbs::Assets()[id]->Data();

    // The user can change the type of a whole batch. Then its assets move to the same batch.
    batch->Change([](BatchFields& f) { f.Type = BatchType::Illustration; });
    WaitFor(MoveAsset(id, batch->ID()));
    const auto asset = Dbs::Assets()[id];
    EXPECT_EQ(asset->Type(), AssetType::Illustration);
    EXPECT_EQ(asset->FileOrigPath() + asset->RasterOrigPath(), "a.jpg");
    EXPECT_EQ(asset->RasterHash(), "hash");
    EXPECT_EQ(asset->RasterFileSize(), 7);
    EXPECT_EQ(asset->FileSize(), 0);

    const auto photos = AddBatch(BatchType::Photo);
    WaitFor(MoveAsset(id, photos->ID()));
    asset->SetBatchID(batch->ID());
    EXPECT_EQ(asset->Data(), photo) << "something is lost when the illustration becomes a photo again";
    EXPECT_TRUE(photos->AssetIDs().contains(id));
}

TEST_F(AssetStatusTest, AMovedAssetLosesTheEventIDOfItsFormerBatch) {
    AllowCommonFields();
    const auto from = AddBatch(BatchType::EditorialPhoto);
    from->Change([](BatchFields& f) { f.EventID = "123456"; });
    // An asset that had another event ID than its batch keeps this ID.
    for (const auto& [before, after] : {std::pair("123456", ""), {"7654321", "7654321"}}) {
        const auto asset = AddAsset(from, [&](AssetFields& f) { f.Details.Edit().EventID = before; });
        WaitFor(MoveAsset(asset->ID(), AddBatch(BatchType::EditorialPhoto)->ID()));
        EXPECT_EQ(asset->EventID(), after);
    }
}

TEST_F(AssetStatusTest, MovingAnUploadedAssetCopiesItAndMarksTheOriginalDeleted) {
    const auto from = AddBatch(BatchType::Video);
    const auto to = AddBatch(BatchType::Video);
    const QUuid id = AddAsset(from, [](AssetFields& f) {
                         f.KRTID = "1";
                         f.MasterID = "2";
                         f.Status = Rejected;
                         f.Title = "title";
                     })->ID();
    const auto original = Dbs::Assets()[id];
    WriteFile(original->LocalCopyFilePath());
    WriteFile(original->LargeThumbFilePath());

    WaitFor(MoveAsset(id, to->ID()));
    EXPECT_EQ(original->Status(), Deleted);
    EXPECT_TRUE(from->AssetIDs().contains(id));
    ASSERT_EQ(to->AssetIDs().size(), 1);
    const auto moved = Dbs::Assets()[*to->AssetIDs().begin()];
    EXPECT_TRUE(moved->IsLocal());
    EXPECT_FALSE(moved->IsDeleted());
    EXPECT_EQ(moved->Title(), "title");

    // The copy has files of its own, which remain when the original is deleted.
    original->Delete();
    EXPECT_FALSE(Dbs::Assets()[id]);
    EXPECT_TRUE(RunUntil([&] { return !QFile::exists(original->LocalCopyFilePath()); }));
    EXPECT_TRUE(QFile::exists(moved->LocalCopyFilePath()));
    EXPECT_TRUE(QFile::exists(moved->LargeThumbFilePath()));
}

TEST_F(AssetStatusTest, AnOriginalCannotBeRestoredWhileItsMovedCopyExists) {
    const auto add = [&] {
        return AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) {
            f.KRTID = QUuid::createUuid().toString();
            f.Status = ReadySubmit;
        });
    };
    const auto move = [](const std::shared_ptr<Asset>& asset, BatchType type = BatchType::Photo) {
        return WaitFor(MoveAsset(asset->ID(), AddBatch(type)->ID()));
    };
    const auto unmoved = add();
    unmoved->SetCoreIsDeleted(true);
    EXPECT_TRUE(unmoved->AllowUndelete());

    // The asset moves twice, and both copies are uploaded. The user deletes the second copy.
    const auto first = add();
    const auto second = move(first, BatchType::Illustration);
    EXPECT_FALSE(first->AllowUndelete());
    second->SetCoreKRTID("2");
    const auto third = move(second);
    third->SetCoreKRTID("3");
    third->SetCoreIsDeleted(true);
    EXPECT_FALSE(first->AllowUndelete() || second->AllowUndelete());
    EXPECT_TRUE(third->AllowUndelete());
    third->Delete();
    EXPECT_TRUE(first->AllowUndelete() && second->AllowUndelete());
    AssetGrid::CommandExec(AssetGridCommand::Undelete, {first, second});
    EXPECT_TRUE(!first->IsDeleted() && second->IsDeleted()) << "two copies of the same asset were restored";

    // The copy counts even if its file was replaced.
    const auto replaced = add();
    move(replaced)->SetFileHash("new");
    EXPECT_FALSE(replaced->AllowUndelete());
}

TEST_F(AssetStatusTest, AnAssetThatIsSubmittedDuringItsMoveStaysInItsBatch) {
    const auto to = AddBatch(BatchType::Photo);
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) {
        f.KRTID = "1";
        f.Status = ReadySubmit;
    });
    auto move = MoveAsset(asset->ID(), to->ID());
    asset->SetCoreStatus(Submitted);
    WaitFor(std::move(move));
    EXPECT_FALSE(asset->IsDeleted());
    EXPECT_TRUE(to->AssetIDs().isEmpty());
}

TEST_F(AssetStatusTest, AnAssetThatLeavesTheUploadQueueGetsItsStatusBack) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));

    const struct {
        AssetStatus before, queued, after;
    } cases[] = {
        {.before = New, .queued = Queued, .after = Ready},
        {.before = Ready, .queued = Queued, .after = Ready},
        {.before = ReadyReleases, .queued = QueuedReleases, .after = ReadyReleases},
        {.before = ReadySubmit, .queued = QueuedSubmit, .after = ReadySubmit},
        {.before = ReadyResubmit, .queued = QueuedResubmit, .after = ReadyResubmit},
        {.before = Revise, .queued = Revise, .after = Revise},
        {.before = Active, .queued = Active, .after = Active},
    };

    for (const auto& [before, queued, after] : cases) {
        asset->SetCoreStatus(before);
        asset->MoveToUploadQueue(false);
        EXPECT_EQ(asset->Status(), queued);
        asset->RemoveFromUploadQueue();
        EXPECT_EQ(asset->Status(), after);
    }
}

TEST_F(AssetStatusTest, AnEditChangesTheStatus) {
    /// The status after an edit of releases, and after an edit of other fields.
    struct Result {
        AssetStatus ofReleases;
        AssetStatus ofOtherFields;
    };

    struct Case {
        AssetStatus before;
        Result withErrors;
        Result withoutErrors;
    };

    const Case cases[] = {
        {.before = New, .withErrors = {New, New}, .withoutErrors = {ReadyReleases, ReadySubmit}},
        {.before = Ready, .withErrors = {New, New}, .withoutErrors = {Ready, Ready}},
        {.before = Queued, .withErrors = {New, New}, .withoutErrors = {Queued, Queued}},
        {.before = ReadyReleases, .withErrors = {New, New}, .withoutErrors = {ReadySubmit, ReadyReleases}},
        {.before = QueuedReleases, .withErrors = {New, New}, .withoutErrors = {ReadySubmit, QueuedReleases}},
        {.before = ReadySubmit, .withErrors = {ReadyReleases, New}, .withoutErrors = {ReadyReleases, ReadySubmit}},
        {.before = Revise, .withErrors = {Revise, Revise}, .withoutErrors = {ReadyResubmit, ReadyResubmit}},
        {.before = ReadyResubmit, .withErrors = {Revise, Revise}, .withoutErrors = {ReadyResubmit, ReadyResubmit}},
        {.before = QueuedResubmit, .withErrors = {Revise, Revise}, .withoutErrors = {QueuedResubmit, QueuedResubmit}},
        {.before = QueuedSubmit, .withErrors = {New, New}, .withoutErrors = {QueuedSubmit, QueuedSubmit}},
        {.before = Submitted, .withErrors = {Submitted, Submitted}, .withoutErrors = {Submitted, Submitted}},
        {.before = Invalid, .withErrors = {Invalid, Invalid}, .withoutErrors = {Invalid, Invalid}},
    };
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) {
        f.KRTID = "1";
        f.Title = "Harbour";
        f.ShootCountry = Refs::UnitedStates();
        f.TermRefs.IDs = {1, 2, 3, 4, 5};
    });
    for (const Case& c : cases)
        for (const bool editsReleases : {true, false}) {
            SCOPED_TRACE(Enum<AssetStatus>::GetName(c.before).toUtf8().constData());
            const auto get = [&](const Result& result) {
                return editsReleases ? result.ofReleases : result.ofOtherFields;
            };
            asset->SetCoreStatus(c.before);
            EXPECT_EQ(asset->CalcStatusAfterEdit(editsReleases), get(c.withoutErrors));
            asset->SetTitle("");
            EXPECT_EQ(asset->CalcStatusAfterEdit(editsReleases), get(c.withErrors));
            asset->SetTitle("Harbour");
        }

    // An interrupted upload must be finished before the asset can be submitted.
    asset->SetPartlyUploaded(true);
    asset->SetCoreStatus(New);
    EXPECT_EQ(asset->CalcStatusAfterEdit(true), Ready);

    asset->SetKRTID("");
    EXPECT_TRUE(asset->AllowMoveToQueue());
    EXPECT_TRUE(asset->UpdateStatusAfterEdit(true));
    EXPECT_EQ(asset->Status(), Ready);
    EXPECT_FALSE(asset->UpdateStatusAfterEdit(true));
    // A deleted asset keeps its status until it is restored.
    asset->SetCoreIsDeleted(true);
    asset->SetTitle("");
    EXPECT_FALSE(asset->UpdateStatusAfterEdit(false));
    asset->SetCoreIsDeleted(false);
    EXPECT_EQ(asset->Status(), Ready);
    EXPECT_FALSE(asset->AllowMoveToQueue());
}

TEST_F(AssetStatusTest, AMergeKeepsTheValuesOfBothRecords) {
    Asset mine;
    mine.SetTitle(" ");
    mine.SetLumbreID(5);
    mine.SetVideoFramerate(25);
    mine.SetRawUploadedAt(DateTime(2020, 1, 2));
    mine.SetIsDeleted(true);
    mine.Change([](AssetFields& f) { f.TermRefs.IDs = {1, 2, 3}; });

    Asset other;
    other.SetTitle("Harbour");
    other.SetDescription("At dawn");
    other.SetMasterID("77");
    other.SetLumbreID(7);
    other.SetVideoFramerate(29.97);
    other.SetRawUploadedAt(DateTime(2020, 1, 1));
    other.SetKRTPublishedAt(DateTime(2020, 1, 3));
    other.SetTPlusAccepted(true);
    other.SetSubmittedWithVL(true);
    other.Change([](AssetFields& f) {
        f.TermRefs.IDs = {9, 8, 7, 6};
        f.Keywords.Edit().Texts = QStringList{"sea", "dawn"};
        f.Keywords.Edit().AutoMatch = {{"sea", "fr"}};
    });

    mine.MergeToThis(other);
    EXPECT_EQ(mine.Title(), " ");
    EXPECT_EQ(mine.Description(), "At dawn");
    EXPECT_EQ(mine.MasterID(), "77");
    EXPECT_EQ(mine.LumbreID(), 5);
    EXPECT_EQ(mine.VideoFramerate(), 29.97);
    EXPECT_EQ(mine.RawUploadedAt(), DateTime(2020, 1, 2));
    EXPECT_EQ(mine.KRTPublishedAt(), DateTime(2020, 1, 3));
    EXPECT_FALSE(mine.IsDeleted());
    EXPECT_TRUE(mine.TPlusAccepted());
    EXPECT_FALSE(mine.SubmittedWithVL());
    EXPECT_EQ(mine.TermRefs().IDs, (std::vector{9, 8, 7, 6}));
    EXPECT_EQ(mine.Keywords().AutoMatch, (QHash<QString, QString>{{"sea", "fr"}, {"dawn", "en"}}));
}

TEST_F(AssetStatusTest, AMergeTakesAllFactsAboutAFileFromOneRecord) {
    const AssetRaster file{"/card/a.jpg", "digest", 7}, otherFile{"/card/b.jpg", "other digest", 9};
    // The portal knows only the name of a file.
    const AssetRaster nameOnly{"a.jpg", {}, 0};

    const struct {
        AssetRaster mine, other, expected;
    } cases[] = {
        {.mine = file, .other = otherFile, .expected = file},  {.mine = file, .other = nameOnly, .expected = file},
        {.mine = nameOnly, .other = file, .expected = file},   {.mine = {}, .other = nameOnly, .expected = nameOnly},
        {.mine = nameOnly, .other = {}, .expected = nameOnly},
    };

    for (const auto& [mine, other, expected] : cases) {
        const auto makeAsset = [](const AssetRaster& file) {
            Asset asset;
            asset.Change([&](AssetFields& f) {
                f.FileOrigPath = file.RasterOrigPath;
                f.FileHash = file.RasterHash;
                f.FileSize = file.RasterFileSize;
                f.Raster = file;
            });
            return asset;
        };
        Asset merged = makeAsset(mine);
        merged.MergeToThis(makeAsset(other));
        const AssetFields& f = merged.Data();
        EXPECT_EQ((AssetRaster{f.FileOrigPath, f.FileHash, f.FileSize}), expected) << mine.RasterOrigPath.toStdString();
        EXPECT_EQ(*f.Raster, expected) << mine.RasterOrigPath.toStdString();
    }
}

} // namespace

} // namespace Velmora
