#include "catalogue/AssetMoves.h"
#include "submission/Releases.h"
#include "support/FullDisk.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using enum AssetStatus;

/// The program ends, the line drops or an answer is lost in the middle of an upload, and the user goes on later.
class InterruptedUploadTest : public UploadTest {
protected:
    /// The file that it was added from is still there.
    std::shared_ptr<Asset> AddWithOriginal(const QString& title) {
        const auto asset = AddAsset(*batch_, title, Noise(1000));
        WriteFile(Folder(title + ".jpg"), Noise(1000));
        asset->SetFileOrigPath(Folder(title + ".jpg"));
        return asset;
    }

    static std::shared_ptr<Release> AddModel(const QString& name, int birthYear) {
        const auto release = AddRelease(name, name.toUtf8());
        return Correct(*release, birthYear, ReleaseEnhanced::No);
    }

    static std::shared_ptr<Release> Correct(const Release& release, int birthYear, ReleaseEnhanced enhanced) {
        const auto copy = std::make_shared<Release>(release);
        copy->Change([&](ReleaseFields& f) {
            f.Type = ReleaseType::Model;
            f.Enhanced = enhanced;
            f.BirthDate = DateTime(birthYear, 3, 14);
        });
        return Dbs::Releases().AddOrUpdate(copy);
    }

    static void TakeOff(const std::shared_ptr<Asset>& asset, const Release& release) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(
            Assets{asset}, UndoAssetReleases::Edit{.releases = {release.ID()}, .add = false}));
    }

    QString SubmitPath(const Asset& asset) const {
        return QStringLiteral("portal/api/batches/%1/contributions/%2/submit").arg(batch_->KRTID(), asset.KRTID());
    }

    static void Pass(int minutes) {
        for (int pause = 0; pause < 2 * minutes; ++pause)
            Await(Delay(30'000));
    }

    /// Only what is on the disk is left, and nothing that the program does about its end reaches anybody.
    void Kill() {
        const QString dbs = Env::DataPathAccountDbs(), saved = Folder("saved");
        ASSERT_TRUE(QDir().rename(dbs, saved) && QDir().mkdir(dbs));
        agency_.Disturb(1, Trouble::Fail, {}, 10'000);
        Macros::CancelAll();
        Finish();
        agency_.Disturb(1, Trouble::Fail, {}, 0);
        QDir(dbs).removeRecursively();
        QDir().rename(saved, dbs);
        Restart();
    }

    /// Uploads photos until one is held at its submission.
    std::shared_ptr<Asset> StallAtSubmission() {
        for (int nth = 10;; ++nth) {
            const auto photo = AddWithOriginal("Boats");
            Queue({photo});
            Save();
            if (!StartAndStallAt(nth) || agency_.Disturbed().endsWith("/submit"))
                return photo;
            Finish();
        }
    }

    /// Uploads a photo, and then submits it until that has arrived there.
    std::shared_ptr<Asset> HoldAtSubmission(const QString& title) {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto photo = AddWithOriginal(title);
        Upload({photo});
        Queue({photo});
        EXPECT_TRUE(StartAndStallAt(1, SubmitPath(*photo)));
        return photo;
    }

    /// How often the history tells that an edit came too late.
    static qsizetype CountLateEdits() { return Jobs().filter(Env::rsc(Phrase::EditCameAfterSubmission)).size(); }

    /// The line dies with the answer to its submission, and nobody can ask what came of it.
    void LeaveInDoubt(const std::shared_ptr<Asset>& photo) {
        Queue({photo});
        ASSERT_TRUE(StartAndStallAt(1, SubmitPath(*photo)));
        agency_.Disturb(1, Trouble::Fail, {}, 1000);
        clock_.TimeOut();
        Finish();
        agency_.Behave();
    }

    /// Everything is on the portal and in the catalogue once, and was submitted so often.
    void ExpectOnce(const Asset& asset, int submissions = 1) {
        EXPECT_EQ(ThePortal()->Contributions().size(), size_t(Dbs::Assets().Count())) << Told();
        EXPECT_EQ(OnPortal(asset).timesSubmitted, submissions) << Told();
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Harbor");
};

TEST_F(InterruptedUploadTest, AfterAKillAtAnyRequestAllIsThereOnce) {
    const QUuid release = AddRelease("Quay", "signed")->ID();
    // The save of every second may have come just before the end, or not.
    for (const bool isSaved : {false, true}) {
        int nth = 1;
        for (; !HasFailure(); ++nth) {
            const QString name = QString::number(nth) + (isSaved ? " saved" : "");
            const auto photo = AddAsset(*AddBatch(name), "Boats " + name, Noise(1000));
            Cover({photo}, *Dbs::Releases()[release]);
            Queue({photo});
            Save();
            if (!StartAndStallAt(nth))
                break;
            SCOPED_TRACE((agency_.Disturbed() + (isSaved ? ", saved" : "")).toStdString());
            if (isSaved)
                Save();
            const QUuid id = photo->ID();
            Kill();
            const auto again = Dbs::Assets()[id];
            if (again->IsInQueue())
                Upload({again});
            Sync();
            EXPECT_EQ(again->Status(), Submitted) << Told();
            ExpectOnce(*again);
            EXPECT_EQ(OnPortal(*again).releaseIDs.size(), 1) << Told();
            EXPECT_FALSE(again->StockDirty());
            EXPECT_THAT(Platform().alerts, testing::IsEmpty()) << Told();
        }
        EXPECT_GT(nth, 12);
    }
}

TEST_F(InterruptedUploadTest, AfterAKillAFileThatThePortalCouldNotReadIsUploadedAnew) {
    ThePortal()->habits.readsAfter = 60;
    for (int nth = 1; !HasFailure(); ++nth) {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        ThePortal()->habits.unreadableFiles = 1;
        const auto photo = AddWithOriginal("Boats " + QString::number(nth));
        Upload({photo});
        ASSERT_EQ(photo->Status(), ReadySubmit) << Told();
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Queue({photo});
        Save();
        if (!StartAndStallAt(nth))
            break;
        SCOPED_TRACE(agency_.Disturbed().toStdString());
        const QUuid id = photo->ID();
        Kill();
        const auto again = Dbs::Assets()[id];
        for (int round = 0; round < 2 && again->Status() != Submitted; ++round)
            Upload({again});
        EXPECT_EQ(again->Status(), Submitted) << Told();
        ExpectOnce(*again);
    }
}

TEST_F(InterruptedUploadTest, AnEditAfterAKillIsNotTakenForSubmitted) {
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved);
        const QUuid id = StallAtSubmission()->ID();
        if (isSaved)
            Save();
        Kill();
        const auto again = Dbs::Assets()[id];
        Retitle(again, "Ships");
        Upload({again});
        EXPECT_EQ(again->Status(), Submitted) << Told();
        EXPECT_EQ(OnPortal(*again).timesSubmitted, 1);
        EXPECT_EQ(OnPortal(*again).fields["headline"], "Boats");
        EXPECT_TRUE(again->StockDirty());
        EXPECT_TRUE(Jobs().last().endsWith(Env::rsc(Phrase::EditCameAfterSubmission))) << Told();
    }
}

TEST_F(InterruptedUploadTest, ASyncLearnsOfASubmissionThatAKillHasHidden) {
    const QUuid id = StallAtSubmission()->ID();
    Kill();
    const auto again = Dbs::Assets()[id];
    again->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(again->Status(), Submitted) << Told();
    EXPECT_FALSE(again->StockDirty());

    // As the last save knows it, an edit was yet to be sent. It was, just before the submission.
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto edited = AddAsset(*again->Batch(), "Ships", Noise(100));
    const QUuid editedID = edited->ID();
    Upload({edited});
    Retitle(edited, "Large ships");
    Queue({edited});
    ASSERT_TRUE(StartAndStallAt(1, "portal/api/batches/" + edited->Batch()->KRTID() + "/contributions/"
                                       + edited->KRTID() + "/submit"));
    Kill();
    const auto after = Dbs::Assets()[editedID];
    after->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(after->Status(), Submitted) << Told();
    EXPECT_FALSE(after->StockDirty());
}

TEST_F(InterruptedUploadTest, ACancelledSubmissionLeavesNoCopyToSubmit) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddWithOriginal("Boats");
    Upload({photo});
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, SubmitPath(*photo)));
    Macros::UploadAssets().Cancel();
    Finish();
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    EXPECT_FALSE(photo->AllowMove());
}

TEST_F(InterruptedUploadTest, A404ThatIsNotThePortalsOwnMakesNoSecondContribution) {
    const QUuid id = StallAtSubmission()->ID();
    Kill();
    const auto again = Dbs::Assets()[id];
    agency_.Answer("portal/api/batches/" + again->Batch()->KRTID() + "/contributions/" + again->KRTID(),
                   AgencyAnswer{404, "Not found"}, 2);
    Upload({again});
    agency_.Behave();
    if (again->AllowEdit())
        Upload({again});
    ExpectOnce(*again);
}

TEST_F(InterruptedUploadTest, ALineThatDropsInTheMiddleOfAFileLeavesNothingBehind) {
    const auto photo = AddWithOriginal("Boats");
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, "storage"));
    agency_.Disturb(1, Trouble::Fail, {}, 1000);
    Finish();
    agency_.Behave();
    EXPECT_EQ(photo->Status(), Queued);
    Sync();
    EXPECT_EQ(photo->Status(), Queued);
    EXPECT_EQ(photo->Title(), "Boats");
    Upload({photo});
    Sync();
    ExpectOnce(*photo);
}

TEST_F(InterruptedUploadTest, WhatNobodyKnowsHasNoFileAndIsClearedAway) {
    // Its answer never comes, and another one is made.
    const auto photo = AddWithOriginal("Boats");
    agency_.Disturb(1, Trouble::CutOff, "portal/api/contributions");
    Upload({photo});
    EXPECT_EQ(ThePortal()->Contributions().size(), 1U);
    // Somebody else's is none of our business, and nothing to show.
    auto& batch = ThePortal()->Batch(batch_->KRTID());
    ThePortal()->Add(batch, PortalContribution{.fields = {{"file_name", "Others.jpg"}}});
    Sync();
    EXPECT_EQ(ThePortal()->Contributions().size(), 2U);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(InterruptedUploadTest, WhatAnotherComputerBeganBeforeIsNotTakenForLost) {
    ThePortal()->habits.utcOffset = 120;
    const auto other = AddBatch("Other");
    Upload({AddAsset(*batch_, "First", Noise(100)), AddAsset(*other, "Second", Noise(100))});
    const auto photo = AddWithOriginal("Boats");
    const auto beginElsewhere = [&](const Batch& batch) {
        const PortalContribution same{.fields = {{"file_name", "Boats.jpg"}}};
        return ThePortal()->Add(ThePortal()->Batch(batch.KRTID()), same).id;
    };
    const auto loseAllAnswers = [&] {
        agency_.Disturb(1, Trouble::CutOff, "portal/api/contributions", 1000);
        Upload({photo});
        agency_.Behave();
        EXPECT_EQ(photo->Status(), Ready) << Told();
    };
    const QString theirs = beginElsewhere(*batch_);
    Pass(1);
    loseAllAnswers();
    EXPECT_EQ(ThePortal()->Contributions().size(), 4U) << "the latest attempt's too";
    Sync();
    EXPECT_EQ(ThePortal()->Contributions().size(), 3U);
    EXPECT_NO_THROW(ThePortal()->Contribution(theirs));

    // Nothing was lost where it is moved to.
    loseAllAnswers();
    const QString theirsThere = beginElsewhere(*other);
    Pass(1);
    Await(MoveAsset(photo->ID(), other->ID()));
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    EXPECT_NO_THROW(ThePortal()->Contribution(theirs));
    EXPECT_NO_THROW(ThePortal()->Contribution(theirsThere));
}

TEST_F(InterruptedUploadTest, WhatAnotherComputerBeginsLaterIsNotTakenForLostEither) {
    Upload({AddAsset(*batch_, "First", Noise(100))});
    const auto photo = AddWithOriginal("Boats");
    // It has never got there.
    agency_.Disturb(1, Trouble::Fail, "portal/api/contributions", 1000);
    Upload({photo});
    agency_.Behave();
    ASSERT_TRUE(photo->PartlyUploaded()) << Told();
    Pass(3);
    const PortalContribution same{.fields = {{"file_name", "Boats.jpg"}}};
    const QString theirs = ThePortal()->Add(ThePortal()->Batch(batch_->KRTID()), same).id;
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    EXPECT_NO_THROW(ThePortal()->Contribution(theirs));
}

TEST_F(InterruptedUploadTest, WhatItsOwnUploadHasLostTakesNoPlaceInABatch) {
    ThePortal()->habits.wholeSeconds = true;
    Upload({AddAsset(*batch_, "First", Noise(100))});
    for (int taken = 1; taken < batch_->Slots() - 1; ++taken) {
        ThePortal()->Add(ThePortal()->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});
    }
    const auto photo = AddWithOriginal("Boats");
    const auto loseAnswer = [&] {
        agency_.Disturb(1, Trouble::CutOff, "portal/api/contributions", 1000);
        Upload({photo});
        agency_.Behave();
        ASSERT_EQ(int(ThePortal()->Contributions().size()), batch_->Slots()) << Told();
    };
    loseAnswer();
    Sync();
    EXPECT_EQ(batch_->Data().AssetCount, batch_->Slots() - 1);
    loseAnswer();
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << Told();
}

TEST_F(InterruptedUploadTest, HalfAnIllustrationIsNotWholeSinceAnotherPictureLiesHere) {
    const QString picture = Folder("harbor.jpg");
    WriteFile(picture, "raster");
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    drawing->Change([&](AssetFields& f) { f.Raster = AssetRaster{picture, DigestOf("raster"), 6}; });
    const QUuid id = drawing->ID();
    Queue({drawing});
    ASSERT_TRUE(StartAndStallAt(2, "storage/"));
    Kill();
    // The portal speaks of one file, and has one.
    auto& contribution = ThePortal()->Contribution(Dbs::Assets()[id]->KRTID());
    ASSERT_TRUE(contribution.hasFile);
    contribution.fields.remove("raster_file_name");
    WriteFile(picture, "another picture");
    Await(Start());
    EXPECT_EQ(Dbs::Assets()[id]->Status(), Ready) << Told();
}

TEST_F(InterruptedUploadTest, AnEmptyReleaseOfAnotherComputerIsAwaitedAndLeftAlone) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto release = AddRelease("Quay", "signed");
    const QString name = release->GetFilenameForKRT();
    const QUuid id = AddWithOriginal("Boats")->ID();
    Cover({Dbs::Assets()[id]}, *release);
    Upload({Dbs::Assets()[id]});
    Save();
    Restart();
    const auto photo = Dbs::Assets()[id];
    // Older versions linked photos to such a one.
    const QString ours = OnPortal(*photo).releaseIDs[0];
    const QString theirs =
        ThePortal()->Add(ThePortal()->BatchOf(ours), PortalRelease{.fields = {{"file_name", name}}}).id;
    ThePortal()->Remove(ours);
    ThePortal()->Contribution(photo->KRTID()).releaseIDs = {theirs};
    clock_.pauses.clear();
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    EXPECT_EQ(std::ranges::count(clock_.pauses, 5'000), 12);
    EXPECT_NO_THROW(ThePortal()->Release(theirs));
    ASSERT_EQ(OnPortal(*photo).releaseIDs.size(), 1);
    EXPECT_EQ(ThePortal()->File(OnPortal(*photo).releaseIDs[0]), "signed");

    // What was sent from here is whole, however late the portal says so.
    ThePortal()->habits.confirmsAfter = 1000;
    const auto next = AddWithOriginal("Ships");
    Cover({next}, *Dbs::Releases()[release->ID()]);
    clock_.pauses.clear();
    Upload({next});
    EXPECT_EQ(OnPortal(*next).releaseIDs, OnPortal(*photo).releaseIDs);
    EXPECT_EQ(std::ranges::count(clock_.pauses, 5'000), 0);
}

TEST_F(InterruptedUploadTest, AReleaseThatThePortalMakesThoughItIsBusyLeavesNoEmptyOne) {
    const auto photo = AddWithOriginal("Boats");
    Cover({photo}, *AddRelease("Quay", "signed"));
    agency_.Disturb(1, Trouble::FailAfterwards, "portal/api/releases", 2);
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    const auto releases = ThePortal()->Batch(batch_->KRTID()).releases;
    ASSERT_EQ(releases.size(), 1);
    EXPECT_EQ(ThePortal()->File(releases[0].id), "signed");
}

TEST_F(InterruptedUploadTest, ABatchWhoseCreationWasNotAnsweredIsFoundAgain) {
    for (const bool syncsFirst : {false, true}) {
        const auto batch = AddBatch(syncsFirst ? "Found by a sync" : "Found");
        const auto photo = AddAsset(*batch, "Boats", Noise(100));
        Dbs::Admin().SetActiveBatch(batch);
        Queue({photo});
        if (syncsFirst) {
            ASSERT_TRUE(StartAndStallAt(1, "portal/api/batches"));
            Sync();
            EXPECT_NE(Dbs::Batches().GetForKRTID(ThePortal()->Batches().rbegin()->first), nullptr);
            Finish();
        } else {
            agency_.Disturb(1, Trouble::CutOff, "portal/api/batches");
            Upload({});
            EXPECT_EQ(agency_.Disturbed(), "POST portal/api/batches");
        }
        EXPECT_EQ(photo->Status(), Submitted) << Told();
        EXPECT_EQ(Dbs::Batches().GetForKRTID(batch->KRTID()), batch);
        EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
    }
    EXPECT_EQ(ThePortal()->Batches().size(), 2U);
    EXPECT_EQ(std::ranges::count_if(Dbs::Batches(), &Batch::IsOnKRT), 2);
}

TEST_F(InterruptedUploadTest, ABatchThatIsFoundAgainIsAsTheUserHasItNow) {
    const auto photo = AddWithOriginal("Boats");
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, "portal/api/batches"));
    const auto copy = std::make_shared<Batch>(*batch_);
    copy->Change([](BatchFields& f) { f.Note = "Second thought"; });
    Dbs::Batches().AddOrUpdate(copy);
    clock_.TimeOut();
    Finish();
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << Told();
    EXPECT_EQ(batch_->Note(), "Second thought");
    EXPECT_EQ(ThePortal()->Batch(batch_->KRTID()).fields["note"], "Second thought");
}

TEST_F(InterruptedUploadTest, NothingIsSentWhileTheCatalogueCannotBeSaved) {
    const auto first = AddWithOriginal("First"), second = AddWithOriginal("Second");
    Upload({first});
    Queue({second});
    {
        const FullDisk full;
        EXPECT_TRUE(Await(Start()));
        EXPECT_EQ(second->Status(), Queued);
        EXPECT_EQ(Platform().alerts.size(), 1);
        EXPECT_TRUE(Platform().alerts[0].contains(Dbs::SaveTrouble())) << Platform().alerts[0].toStdString();
    }
    ASSERT_TRUE(StartAndStallAt(1, "portal/api/contributions"));
    {
        const FullDisk full;
        Finish();
    }
    EXPECT_EQ(Platform().alerts.size(), 2);
    EXPECT_EQ(agency_.CountOf("storage/"), 1) << "of the first";
    Upload({second});
    ExpectOnce(*second);
}

TEST_F(InterruptedUploadTest, ARevisionBringsTheReleasesThatTheAssetHasNow) {
    struct Case {
        const char* change;
        std::function<void(const std::shared_ptr<Asset>&, const Release&)> make;
        QJsonObject expected;
    };

    const Case cases[] = {
        {"birth date",
         [](auto, auto& release) { Correct(release, 1990, ReleaseEnhanced::No); },
         {{"model_date_of_birth", "1990-03-14"}, {"enhanced", false}}},
        {"enhanced",
         [](auto, auto& release) { Correct(release, 1909, ReleaseEnhanced::Yes); },
         {{"model_date_of_birth", "1909-03-14"}, {"enhanced", true}}},
        {"taken off", [](auto photo, auto& release) { TakeOff(photo, release); }, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.change);
        const auto release = AddModel("Anna", 1909);
        const QUuid id = AddAsset(*AddBatch(c.change), c.change, Noise(100))->ID();
        Cover({Dbs::Assets()[id]}, *release);
        Upload({Dbs::Assets()[id]});
        ThePortal()->Review(Dbs::Assets()[id]->KRTID(), Verdict::Revise);
        Sync();
        Save();
        Restart();
        const auto photo = Dbs::Assets()[id];
        ASSERT_EQ(photo->Status(), Revise);
        c.make(photo, *Dbs::Releases()[release->ID()]);
        Retitle(photo, "Revised");
        Upload({photo});
        ASSERT_EQ(photo->Status(), Resubmitted) << Told();
        const QStringList linked = OnPortal(*photo).releaseIDs;
        ASSERT_EQ(linked.size(), c.expected.isEmpty() ? 0 : 1) << Told();
        for (auto member = c.expected.begin(); member != c.expected.end(); ++member)
            EXPECT_EQ(ThePortal()->Release(linked[0]).fields[member.key()], *member);
    }
}

TEST_F(InterruptedUploadTest, WhatTheReviewSentBackMeanwhileIsNotSubmittedAgain) {
    for (const bool isRevision : {false, true})
        for (const bool syncsFirst : {false, true}) {
            SCOPED_TRACE(QStringLiteral("%1 %2").arg(isRevision).arg(syncsFirst).toStdString());
            const auto photo = AddWithOriginal(QStringLiteral("Boats %1%2").arg(isRevision).arg(syncsFirst));
            Dbs::Options().Set(MiscFlag::SubmitAfterUpload, isRevision);
            Upload({photo});
            if (isRevision) {
                ThePortal()->Review(photo->KRTID(), Verdict::Revise);
                Sync();
                Retitle(photo, "Revised");
            }
            LeaveInDoubt(photo);
            ThePortal()->Review(photo->KRTID(), Verdict::Revise);
            if (syncsFirst)
                Sync();
            else
                Upload({photo});
            EXPECT_EQ(photo->Status(), Revise) << Told();
            EXPECT_EQ(OnPortal(*photo).timesSubmitted, isRevision ? 2 : 1) << Told();
        }
}

TEST_F(InterruptedUploadTest, ARevisionThatWasRejectedMeanwhileDoesNotCountAsResubmitted) {
    const auto photo = AddWithOriginal("Boats");
    Upload({photo});
    ThePortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    Retitle(photo, "Revised");
    ThePortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Rejected;
    Upload({photo});
    EXPECT_EQ(photo->Status(), Rejected) << Told();
}

TEST_F(InterruptedUploadTest, ASubmissionThatFailsNeedsNoFurtherStepThanAnother) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddWithOriginal("Boats");
    const QUuid id = photo->ID();
    Cover({photo}, *AddRelease("Quay", "signed"));
    Upload({photo});
    Save();
    Restart();
    const auto again = Dbs::Assets()[id];
    agency_.Disturb(1, Trouble::Fail, "portal/api/batches", 1000);
    Upload({again});
    agency_.Behave();
    EXPECT_EQ(again->Status(), ReadySubmit) << Told();
    Upload({again});
    EXPECT_EQ(again->Status(), Submitted) << Told();
}

TEST_F(InterruptedUploadTest, AnAssetThatGetsErrorsWhileItWaitsIsNotSubmitted) {
    const auto first = AddWithOriginal("First"), second = AddWithOriginal("Second");
    Queue({first, second});
    ASSERT_TRUE(StartAndStallAt(2, "storage"));
    ASSERT_EQ(first->Status(), QueuedSubmit);
    const auto release = AddRelease("Anna", "signed");
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    Cover({first}, *release);
    EXPECT_EQ(first->Status(), New);
    Finish();
    EXPECT_EQ(OnPortal(*first).timesSubmitted, 0);
    EXPECT_EQ(OnPortal(*second).timesSubmitted, 1) << Told();
}

TEST_F(InterruptedUploadTest, WhatMayBeSubmittedStaysInItsBatch) {
    for (const bool syncs : {true, false}) {
        const auto photo = AddWithOriginal(syncs ? "Boats" : "House");
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        Upload({photo});
        EXPECT_TRUE(photo->AllowMove());
        LeaveInDoubt(photo);
        EXPECT_EQ(photo->Status(), QueuedSubmit) << Told();
        EXPECT_FALSE(photo->AllowMove());
        if (syncs)
            Sync();
        else
            Upload({photo});
        EXPECT_EQ(photo->Status(), Submitted) << Told();
        EXPECT_EQ(OnPortal(*photo).timesSubmitted, 1);
        EXPECT_FALSE(photo->SubmissionInDoubt());
    }
    // Unless the portal no longer has it: then the history advises to move it.
    const auto gone = AddWithOriginal("Gone");
    Upload({gone});
    LeaveInDoubt(gone);
    ThePortal()->Remove(gone->KRTID());
    Upload({gone});
    EXPECT_TRUE(Jobs().last().endsWith(Env::rsc(Phrase::AssetGoneFromPortal))) << Told();
    EXPECT_TRUE(gone->AllowMove());
}

TEST_F(InterruptedUploadTest, WhatCameTooLateForASubmissionIsToldOfAlsoAfterAKill) {
    for (const bool isRelease : {true, false}) {
        const auto photo = HoldAtSubmission(isRelease ? "Boats" : "House");
        const QUuid id = photo->ID();
        if (isRelease)
            Cover({photo}, *AddRelease("Quay", "signed"));
        else
            Retitle(photo, "Changed");
        const QString next = isRelease ? "storage" : SubmitPath(*photo).chopped(7);
        agency_.Disturb(1, Trouble::Stall, next);
        agency_.Release();
        ASSERT_TRUE(RunUntil([&] { return agency_.Disturbed().contains(next) && photo->Status() == Submitted; }));
        Sync();
        EXPECT_EQ(CountLateEdits(), 0) << "it may still arrive";
        Save();
        Kill();
        ThePortal()->Review(Dbs::Assets()[id]->KRTID(), Verdict::Accept);
        for (int i = 0; i < 2; ++i) {
            Sync();
            EXPECT_EQ(CountLateEdits(), 1) << Told();
        }
        Dbs::History().Clear();
    }
}

TEST_F(InterruptedUploadTest, WhatCameTooLateIsToldOfOnceHoweverTheSubmissionBecomesKnown) {
    // A sync learns of it first, since the edit takes the photo out of the queue.
    Retitle(HoldAtSubmission("Boats"), "");
    Sync();
    Finish();
    Sync();
    EXPECT_EQ(CountLateEdits(), 1) << Told();

    // By the time that anybody here learns of it, the photo is on sale.
    const QUuid id = HoldAtSubmission("House")->ID();
    Retitle(Dbs::Assets()[id], "Changed");
    Save();
    Kill();
    const auto photo = Dbs::Assets()[id];
    photo->RemoveFromUploadQueue();
    ThePortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Title(), "House");
    EXPECT_EQ(CountLateEdits(), 1) << Told();
}

TEST_F(InterruptedUploadTest, AnEditThatArrivedBehindItsSubmissionIsNotToldAsTooLateAfterAKill) {
    const auto photo = HoldAtSubmission("Boats");
    ThePortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;
    Retitle(photo, "Changed");
    // The first request asks for its news.
    agency_.Disturb(2, Trouble::Stall, SubmitPath(*photo).chopped(7));
    agency_.Release();
    ASSERT_TRUE(RunUntil([&] { return agency_.Disturbed().startsWith("PUT"); }));
    Save();
    const QUuid id = photo->ID();
    Kill();
    Sync();
    EXPECT_EQ(OnPortal(*Dbs::Assets()[id]).fields["headline"], "Changed");
    EXPECT_EQ(CountLateEdits(), 0) << Told();
}

TEST_F(InterruptedUploadTest, WhatChangesWhileNobodyKnowsOfTheSubmissionIsNotTakenForSubmitted) {
    const std::pair<const char*, std::function<void(const std::shared_ptr<Asset>&)>> changes[] = {
        {"title", [](auto photo) { Retitle(photo, "Changed"); }},
        {"release", [](auto photo) { Cover({photo}, *AddRelease("Quay", "signed")); }},
        {"file",
         [](auto photo) {
             const Asset before(*photo);
             GiveAnotherFile(*photo, "another");
             photo->NoteEdit(before);
         }},
    };
    for (const auto& [name, change] : changes)
        for (const bool syncs : {true, false}) {
            SCOPED_TRACE(QStringLiteral("%1 %2").arg(name).arg(syncs).toStdString());
            const auto photo = AddWithOriginal(QStringLiteral("%1 %2").arg(name).arg(syncs));
            Upload({photo});
            ThePortal()->Review(photo->KRTID(), Verdict::Revise);
            Sync();
            Retitle(photo, "Revised");
            LeaveInDoubt(photo);
            change(photo);
            Dbs::History().Clear();
            if (syncs)
                Sync(true);
            else
                Upload({photo});
            EXPECT_EQ(photo->Status(), Resubmitted) << Told();
            EXPECT_TRUE(photo->StockDirty());
            EXPECT_EQ(CountLateEdits(), 1) << Told();
            EXPECT_EQ(Macros::Sync().FirstFailure(), QString());
        }
}

} // namespace
} // namespace Velmora
