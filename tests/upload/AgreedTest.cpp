/*
 * Runs uploads, syncs and undo steps against a simulated portal and checks which value of a field
 * or keyword survives on both sides. Edits here go through the undo handler, edits there go
 * straight to the portal, and a file can bring in values of its own once the portal reads it. The
 * tests differ mainly in the order of these events and in which request is stalled, cut off or
 * failed, so the order of the lines is what they test. After a sync or a submission they compare
 * the portal's fields with those of the asset. Submitting is off at the start of a test, and the
 * helpers that turn it on leave it on.
 */
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "undo/UndoAssetTagTerms.h"
#include "upload/AssetMetadata.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::UnorderedElementsAreArray;

/// A contribution is edited here and on the portal's web site, or on another computer, in any order. Neither side may
/// take back what the other has changed.
class AgreedTest : public UploadTest {
protected:
    // With the flag off, an upload ends at ReadySubmit, which UploadPhoto expects. Submit and
    // StopWhileItIsRead turn it on and don't restore it, so a test that uploads again without
    // submitting has to turn it off itself.
    AgreedTest() : UploadTest(AgencySite::Quarrin) { Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false); }

    // Each photo gets a batch of its own, so photos of one test don't share a batch or its name.
    std::shared_ptr<Asset> AddPhoto(const QByteArray& file = "photo") {
        return AddAsset(*AddBatch("Batch " + QString::number(++batches_)), "Harbor", file);
    }

    // Call this only while SubmitAfterUpload is off. Otherwise the photo would end as Submitted
    // and the check would fail.
    std::shared_ptr<Asset> UploadPhoto(const QByteArray& file = "photo") {
        const auto photo = AddPhoto(file);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << Told();
        return photo;
    }

    // Works only for the first submission of a photo, because it expects exactly one on the
    // portal. It uploads once more, so a file or an edit that is still waiting here takes part.
    void Submit(const std::shared_ptr<Asset>& photo) {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
        EXPECT_EQ(OnPortal(*photo).timesSubmitted, 1);
    }

    // The tests pass this path to Disturb to hit only the requests for one photo. It contains the
    // IDs of the batch and of the contribution, so the photo must have been uploaded before.
    static QString PathOf(const Asset& photo) {
        return QStringLiteral("portal/api/batches/%1/contributions/%2").arg(photo.Batch()->KRTID(), photo.KRTID());
    }

    /// Its file and its texts have arrived, and the upload ends before the portal has read the file.
    void StopWhileItIsRead(const std::shared_ptr<Asset>& asset) {
        // The 60 matches the two delays of 30'000 in WaitUntilItIsRead. If one of them changes,
        // the other has to follow.
        ThePortal()->habits.readsAfter = 60;
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Queue({asset});
        // The action changes to the submitting phrase only after the file and the texts were sent.
        // Cancelling at that moment leaves the photo uploaded but not submitted, which the status
        // check below confirms.
        const Connection onAction = Macros::UploadAssets().ActionChanged.connect([](const QString& action) {
            if (action.startsWith(Env::rsc(Phrase::Submitting)))
                Macros::UploadAssets().Cancel();
        });
        Await(Start());
        ASSERT_EQ(asset->Status(), AssetStatus::ReadySubmit) << Told();
    }

    // Together the delays cover the 60 that StopWhileItIsRead has set. CatchUp comes after them,
    // so that an edit made next on the portal is later than the reading of the file.
    void WaitUntilItIsRead() {
        Await(Delay(30'000));
        Await(Delay(30'000));
        ThePortal()->CatchUp();
    }

    /// From another computer, and it came back.
    void SubmitElsewhere(const Asset& asset) {
        // The submission and the review happen on the portal alone. The asset here is not touched,
        // so the program can learn of them only from its next sync.
        ThePortal()->TakeSubmission(ThePortal()->Contribution(asset.KRTID()));
        ThePortal()->Review(asset.KRTID(), Verdict::Revise);
    }

    /// Undefined for a field that is empty there.
    QJsonValue Held(const Asset& photo, const QString& name) { return OnPortal(photo).fields.value(name); }

    // The edit is a step in the undo history, as if the user had made it, so Undo can take it
    // back. Tests that call SetCity first and then Set with an empty text get a field that was
    // emptied, as opposed to one that never had a value.
    static void Set(const std::shared_ptr<Asset>& photo, FieldDef field, const QString& text) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, field, text));
    }

    // Mind the order: the added keyword comes first, the removed one second. Both changes are one
    // undo step, so a single Undo takes back both. A keyword that isn't known yet is created.
    static void ChangeKeywords(const std::shared_ptr<Asset>& photo, const QString& added, const QString& removed) {
        const auto idOf = [](const QString& text) { return Dbs::Terms().FindOrAddTerm(text)->ID(); };
        const UndoAssetTagTerms::Edit edit{.termsToRemove = {idOf(removed)}, .termsToAdd = {idOf(added)}};
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(Assets{photo}, edit));
    }

    static QStringList KeywordsOf(const Asset& asset) {
        QStringList texts;
        for (const qint32 id : asset.TermRefs().IDs)
            texts << Dbs::Terms()[id]->Text();
        return texts;
    }

    // A contribution without keywords gives an empty list, since toArray returns an empty array
    // for an undefined value.
    static QStringList KeywordsOf(const PortalContribution& contribution) {
        QStringList texts;
        for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
            texts << keyword["term"].toString();
        return texts;
    }

    // Starts at 0 in every test, because googletest creates a new fixture for each.
    int batches_ = 0;
};

TEST_F(AgreedTest, AnUploadKeepsWhatThePortalReadsInTheFileUnlessTheUserHasEmptiedIt) {
    const QByteArray file = Saying("photoshop:City='Bergen'><dc:rights><rdf:Alt><rdf:li>© Jonas</rdf:li></rdf:Alt>"
                                   "</dc:rights><dc:subject><rdf:Bag><rdf:li>whale</rdf:li></rdf:Bag></dc:subject>");
    const auto untouched = UploadPhoto(file);
    const QStringList keywords = KeywordsOf(*untouched);

    const auto emptied = AddPhoto(file);
    // The city is filled before it is emptied, so that the empty field is a change by the user. In
    // the other photo nobody has touched the city, and there the portal's reading has to stay.
    emptied->SetCity("Bergen");
    Set(emptied, FieldDef::City, "");
    Upload({emptied});

    // The first round checks the uploaded file, the second one the file that replaced it at the
    // end of the first.
    for (const bool isReplaced : {false, true}) {
        SCOPED_TRACE(isReplaced);
        Sync(true);
        EXPECT_EQ(Held(*untouched, "city"), "Bergen");
        EXPECT_EQ(Held(*untouched, "copyright"), "© Jonas");
        EXPECT_EQ(untouched->Copyright(), "© Jonas");
        EXPECT_THAT(KeywordsOf(OnPortal(*untouched)), UnorderedElementsAreArray(keywords));
        EXPECT_TRUE(Held(*emptied, "city").isUndefined());
        EXPECT_EQ(emptied->City(), "");
        EXPECT_EQ(Held(*emptied, "copyright"), "© Jonas");
        // Without the break, the photos would be submitted a second time, and Submit accepts only
        // one submission.
        if (isReplaced)
            break;
        // The portal reads the same in the other file.
        for (const auto& photo : {untouched, emptied}) {
            // The appended bytes make it a different file, while the metadata in it stays the
            // same.
            GiveAnotherFile(*photo, file + "again");
            Submit(photo);
        }
    }
}

TEST_F(AgreedTest, AnEditHereLeavesTheOtherFieldsAsTheyWereEditedElsewhere) {
    const auto photo = AddPhoto();
    // These two fields have values before the upload, so that the edits below replace one value
    // and empty another, besides filling fields that were empty.
    photo->SetProvinceState("Vestland");
    photo->SetSpecialInstructions("Handle with care");
    Upload({photo});
    Sync(true);
    const QJsonObject edits{{"caption", "Polished"},
                            {"city", "Bergen"},
                            {"province_state", "Rogaland"},
                            {"special_instructions", ""},
                            {"copyright", "© Jonas"},
                            {"credit_line", "J. Lindqvist"},
                            {"alternate_id", "A7"},
                            {"country_of_shoot", "Sweden"},
                            {"camera_shot_date", "5/17/2020"},
                            {"event_id", "1234567"},
                            {"content_warnings", QJsonArray{"blood", "drugs"}},
                            {"exclusive_to_quarrin", true},
                            {"editorial_use_only", true}};
    // Before the program has asked for any of it, and then for what it knows.
    for (const QString title : {"First", "Second"}) {
        // The edits are made only once. In the first round the program sends its title without
        // having seen them. In the second round it has read them, and must not send older values
        // along with the new title.
        if (title == "First")
            ThePortal()->Edit(photo->KRTID(), edits);
        Set(photo, FieldDef::Title, title);
        Sync(true);
        const QJsonObject held = OnPortal(*photo).fields;
        EXPECT_EQ(held["headline"], title);
        // The portal drops a field that is set to an empty text, so special_instructions is
        // expected to be undefined there.
        for (const QString& name : edits.keys())
            EXPECT_EQ(held[name], edits[name] == "" ? QJsonValue::Undefined : edits[name])
                << name.toStdString() << ' ' << title.toStdString();
    }
    EXPECT_EQ(photo->Title(), "Second");
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_EQ(photo->City(), "Bergen");
    EXPECT_EQ(photo->SpecialInstructions(), "");
    EXPECT_EQ(photo->ShootCountry()->Name, "Sweden");
    EXPECT_EQ(int(photo->ContentWarnings()), 10);
    EXPECT_TRUE(photo->ExclusiveToQuarrin());
    EXPECT_FALSE(photo->StockDirty());
}

TEST_F(AgreedTest, ARenamedBatchKeepsTheBriefAndTheNoteThatItGotThere) {
    const auto batch = UploadPhoto()->Batch();
    // No sync follows before the rename, so the program knows neither the note nor the brief when
    // it sends the new name.
    ThePortal()->Edit(batch->KRTID(), {{"note", "All from one morning"}, {"brief_id", "12"}});
    // The name is changed in a copy, so that NoteEdit can still be given the batch as it was
    // before the edit.
    const auto copy = std::make_shared<Batch>(*batch);
    copy->Change([](BatchFields& f) { f.Name = "Quay"; });
    copy->NoteEdit(*batch);
    Dbs::Batches().AddOrUpdate(copy);
    Macros::UpdateBatches().Request(batch->ID());
    // The request runs in the background. The sync may start only when it is done, or the checks
    // could see the portal before the rename.
    ASSERT_TRUE(RunUntil([] { return !Macros::UpdateBatches().Running(); }));
    Sync();
    const QJsonObject held = ThePortal()->Batch(batch->KRTID()).fields;
    EXPECT_EQ(held["submission_name"], "Quay");
    EXPECT_EQ(held["note"], "All from one morning");
    EXPECT_EQ(held["brief_id"], "12");
    EXPECT_EQ(batch->Note(), "All from one morning");
    EXPECT_EQ(batch->Data().BriefID, "12");
    EXPECT_FALSE(batch->StockDirty());
}

TEST_F(AgreedTest, ATitleThatWasPolishedOnTheWebSiteIsSubmitted) {
    const auto photo = UploadPhoto();
    // There is no sync between this edit and the submission. The upload itself must not overwrite
    // the title with "Harbor", which is all the program knows.
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Harbor at dawn"}, {"content_warnings", QJsonArray{"drugs"}}});
    Submit(photo);
    EXPECT_EQ(Held(*photo, "headline"), "Harbor at dawn");
    EXPECT_EQ(Held(*photo, "content_warnings"), QJsonArray{"drugs"});
    Sync(true);
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
}

TEST_F(AgreedTest, ATitleIsPolishedThereWhileAnEmptiedFieldIsHeldAgainstALateReading) {
    ThePortal()->habits.readsAfter = 20;
    const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
    photo->SetCity("Bergen");
    Set(photo, FieldDef::City, "");
    Upload({photo});
    // The delay matches readsAfter, so the file is read first and the title is edited afterwards.
    // The sync then finds both the title and the city that the file may have brought back, and may
    // accept only the title.
    Await(Delay(20'000));
    ThePortal()->CatchUp();
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Harbor at dawn"}});
    Sync(true);
    Sync(true);
    EXPECT_EQ(Held(*photo, "headline"), "Harbor at dawn");
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
}

TEST_F(AgreedTest, WhatIsEmptiedBeforeThePortalHasReadTheFileStaysEmpty) {
    ThePortal()->habits.readsAfter = 20;
    const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
    photo->SetCity("Bergen");
    Upload({photo});
    Set(photo, FieldDef::City, "");
    // This sync sends the empty city while the file is still unread. The reading after the delay
    // would bring "Bergen" back, and the second sync must not take that for an edit made there.
    Sync(true);
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
    Await(Delay(20'000));
    Sync(true);
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
    EXPECT_FALSE(photo->StockDirty());
}

TEST_F(AgreedTest, ATitleIsPolishedThereBetweenTheEmptyingOfAFieldAndTheReadingOfTheFile) {
    ThePortal()->habits.readsAfter = 20;
    const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
    photo->SetCity("Bergen");
    Upload({photo});
    Set(photo, FieldDef::City, "");
    Sync(true);
    // The title changes after the empty city was sent and before the file is read. So the
    // contribution has news that has nothing to do with the file, and accepting it must not end
    // the watch over the city.
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Harbor at dawn"}});
    Sync(true);
    EXPECT_EQ(Held(*photo, "headline"), "Harbor at dawn");
    Await(Delay(20'000));
    Sync(true);
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
    EXPECT_FALSE(photo->StockDirty());
}

TEST_F(AgreedTest, WhatThePortalReadsInAnotherFileIsNoEditThoughItsAnswerWasLost) {
    ThePortal()->habits.takesTextsOfVideos = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(int(type));
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batches_), type), "Harbor", "file");
        asset->SetCity("Bergen");
        Set(asset, FieldDef::City, "");
        Upload({asset});
        // The first file had no city, so "Bergen" can come only from the portal's reading of this
        // one.
        GiveAnotherFile(*asset, Saying("photoshop:City='Bergen'>"));
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        agency_.Disturb(1, Trouble::CutOff, "portal/api/contributions/" + asset->KRTID() + "/complete");
        Submit(asset);
        // Makes sure that a request was really disturbed. Otherwise the test would pass without
        // having lost an answer.
        EXPECT_NE(agency_.Disturbed(), "");
        EXPECT_EQ(Held(*asset, "headline"), "Harbor");
        EXPECT_TRUE(Held(*asset, "city").isUndefined());
        // Submit has left the flag on. The next round's first upload would submit the asset, and
        // the later submission would be one too many.
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    }
}

TEST_F(AgreedTest, WhatASyncIsWritingBesideTheOldFileTellsNothingOfTheNewOne) {
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    Set(photo, FieldDef::City, "");
    // From here on the program has an emptied city and a new file, while the portal still has the
    // old file and "Bergen".
    GiveAnotherFile(*photo, Saying("photoshop:City='Bergen'>"));
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, true); });
    agency_.Disturb(2, Trouble::Stall, PathOf(*photo));
    // The sync is started but not awaited, because the upload below has to run while the sync's
    // write is stalled. The check for PUT confirms that it is the write that hangs, not the
    // request before it.
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(RunUntil([&] { return !agency_.Disturbed().isEmpty(); }));
    ASSERT_THAT(agency_.Disturbed().toStdString(), testing::StartsWith("PUT"));

    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Queue({photo});
    agency_.Disturb(1, Trouble::CutOff, "portal/api/contributions/" + photo->KRTID() + "/complete");
    run_ = Start();
    // Gives the upload a short time to run beside the stalled write. The result is ignored, since
    // the upload may have to wait for that write.
    RunUntil([&] { return run_->isReady(); }, 1);
    Finish();
    ASSERT_TRUE(RunUntil([&] { return sync.isReady(); }));
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
}

TEST_F(AgreedTest, WhatWasSubmittedFromAnotherComputerSinceIsNotReplacedByWhatAnUploadLeftHere) {
    ThePortal()->habits.takesTextsOfVideos = true;
    for (const bool isEdited : {false, true}) {
        SCOPED_TRACE(isEdited);
        const auto video =
            AddAsset(*AddBatch("Batch " + QString::number(++batches_), BatchType::Video), "Harbor", "file");
        StopWhileItIsRead(video);
        // This change reaches the portal with the next sync, after the upload was stopped. So the
        // portal has keywords from here that are newer than the upload but older than the
        // submission from elsewhere.
        ChangeKeywords(video, "dolphin", "sky");
        Sync(true);
        ASSERT_THAT(KeywordsOf(OnPortal(*video)), testing::Contains("dolphin"));
        // Only in the second round is there an edit that was never sent. It must still arrive at
        // the end, although everything else from here gives way to what was submitted.
        if (isEdited)
            Set(video, FieldDef::City, "Bergen");

        WaitUntilItIsRead();
        ThePortal()->Edit(video->KRTID(), {{"headline", "Harbor at dawn"}}, {.added = {"whale"}});
        SubmitElsewhere(*video);
        ThePortal()->Edit(video->KRTID(), {{"caption", "Polished"}});
        Sync(true);
        EXPECT_EQ(Held(*video, "headline"), "Harbor at dawn");
        EXPECT_EQ(Held(*video, "caption"), "Polished");
        // "whale" is the only keyword expected: neither "dolphin" nor the keywords of the upload
        // may be sent again after the other computer's submission.
        EXPECT_THAT(KeywordsOf(OnPortal(*video)), testing::ElementsAre("whale"));
        EXPECT_EQ(video->Title(), "Harbor at dawn");
        EXPECT_THAT(KeywordsOf(*video), testing::ElementsAre("whale"));
        // An undefined field becomes an empty text by toString, so one comparison serves both
        // rounds.
        EXPECT_EQ(Held(*video, "city").toString(), isEdited ? "Bergen" : "");
    }
}

TEST_F(AgreedTest, WhatWasEmptiedHereIsAsSomebodyHasSubmittedItSince) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(int(type));
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batches_), type), "Harbor", "file");
        asset->SetCity("Bergen");
        Set(asset, FieldDef::City, "");
        StopWhileItIsRead(asset);
        WaitUntilItIsRead();
        // "Oslo" is entered after the file was read and is then submitted. So it is somebody's
        // decision, newer than the emptying here, and not a value from the file that has to be
        // removed.
        ThePortal()->Edit(asset->KRTID(), {{"city", "Oslo"}});
        SubmitElsewhere(*asset);
        Sync(true);
        EXPECT_EQ(Held(*asset, "city"), "Oslo");
        EXPECT_EQ(asset->City(), "Oslo");
    }
}

TEST_F(AgreedTest, WhatWasEmptiedOnTheWebSiteDoesNotComeBackFromAnotherFile) {
    ThePortal()->habits.takesTextsOfVideos = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(int(type));
        // The submission at the end of the previous round has left the flag on.
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batches_), type), "Harbor", "file");
        asset->SetCity("Bergen");
        Upload({asset});
        Sync(true);
        ThePortal()->Edit(asset->KRTID(), {{"city", ""}});
        Sync(true);
        // The program must have accepted the empty city before it gets the new file. Otherwise the
        // test would only show an ordinary upload of "Bergen".
        ASSERT_EQ(asset->City(), "");
        GiveAnotherFile(*asset, Saying("photoshop:City='Bergen'>"));
        Submit(asset);
        EXPECT_TRUE(Held(*asset, "city").isUndefined());
    }
}

TEST_F(AgreedTest, ATitleIsPolishedThereAfterTheUploadOfAPhotoWithAnEmptiedFieldWasStopped) {
    const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
    photo->SetCity("Bergen");
    Set(photo, FieldDef::City, "");
    StopWhileItIsRead(photo);
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Harbor at dawn"}});
    // The title is accepted while the file is still unread. The city has to be kept empty beyond
    // this sync, until the file is read and the photo submitted.
    Sync(true);
    WaitUntilItIsRead();
    Submit(photo);
    EXPECT_EQ(Held(*photo, "headline"), "Harbor at dawn");
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
}

TEST_F(AgreedTest, AnEmptiedFieldStaysEmptyThoughTheFileIsReadWhileALaterEditIsSent) {
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered);
        // Assigning the whole struct also resets readsDuringWrites, which the previous round has
        // turned on.
        ThePortal()->habits = {.readsAfter = 60};
        const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
        photo->SetCity("Bergen");
        Upload({photo});
        Set(photo, FieldDef::City, "");
        Sync(true);
        Set(photo, FieldDef::Title, "Quay");
        // Turned on only after the empty city was sent, so that the file is read during the write
        // of the title. The answer to that write may then already contain "Bergen".
        ThePortal()->habits.readsDuringWrites = true;
        // The first request asks for its news.
        if (!isAnswered)
            agency_.Disturb(2, Trouble::FailAfterwards, PathOf(*photo), 100);
        // In the round without an answer the push may fail. Its failure is awaited as a result, so
        // that both rounds continue.
        Await(FailureOf(AssetMetadata::PushAsync(photo, {})));
        agency_.Behave();
        Sync(true);
        Sync(true);
        EXPECT_EQ(photo->City(), "");
        EXPECT_TRUE(Held(*photo, "city").isUndefined());
        EXPECT_EQ(Held(*photo, "headline"), "Quay");
    }
}

TEST_F(AgreedTest, WhatThePortalTicksInANewContributionIsNoNews) {
    const auto photo = AddPhoto();
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, "storage/"));
    // The upload is stalled at the storage request, when the contribution already exists but its
    // texts are not final. The tick is put straight into the fields, without Edit, as something
    // that no user has done.
    ThePortal()->Contribution(photo->KRTID()).fields["exclusive_to_quarrin"] = true;
    Finish();
    // An undefined value doesn't equal false, so the upload must really have written false over
    // the tick.
    EXPECT_EQ(Held(*photo, "exclusive_to_quarrin"), false);
    EXPECT_FALSE(photo->ExclusiveToQuarrin());
}

TEST_F(AgreedTest, AnEditIsTakenBackAfterAKillThatCameOnceItWasSent) {
    // Keeps the ID instead of the pointer, because the photo has to be looked up again after the
    // restart.
    const QUuid id = UploadPhoto()->ID();
    Set(Dbs::Assets()[id], FieldDef::City, "Bergen");
    // Saved before the sync, so the restart returns to a state in which the edit exists but
    // nothing is known of its having been sent. Emptying the city then restores what was uploaded,
    // and the program must still notice that the portal has "Bergen".
    Save();
    Sync(true);
    Restart();
    const auto photo = Dbs::Assets()[id];
    Set(photo, FieldDef::City, "");
    Sync(true);
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
}

TEST_F(AgreedTest, AnEditThatWasTakenBackHidesAndDestroysNothing) {
    // The three rounds: the edit never leaves, it arrives but its answer is lost, or it arrives
    // and is answered. After the undo, the result must be the same in all of them.
    enum Sent { No, WithoutAnswer, Yes };

    for (const Sent sent : {No, WithoutAnswer, Yes}) {
        SCOPED_TRACE(sent);
        const auto photo = UploadPhoto();
        Sync(true);
        const QStringList keywords = KeywordsOf(*photo);
        Set(photo, FieldDef::Title, "Rash");
        ChangeKeywords(photo, "pier", "rope");
        // The first request asks for its news.
        if (sent == WithoutAnswer)
            agency_.Disturb(2, Trouble::FailAfterwards, PathOf(*photo), 100);
        if (sent != No)
            Sync(true);
        agency_.Behave();
        // Without an answer the portal has "Rash" all the same, so the program can't conclude from
        // the failure that nothing was changed.
        EXPECT_EQ(Held(*photo, "headline"), sent == No ? "Harbor" : "Rash");
        // Two steps were pushed, the title and the keywords, so two are undone.
        Dbs::UndoHandler().Undo();
        Dbs::UndoHandler().Undo();
        ThePortal()->Edit(photo->KRTID(), {{"caption", "Polished"}});
        Sync(true);
        EXPECT_THAT(KeywordsOf(*photo), UnorderedElementsAreArray(keywords));
        EXPECT_EQ(photo->Title(), "Harbor");
        EXPECT_EQ(photo->Description(), "Polished");
        // One more edit makes the program write again. This shows that no remainder of the undone
        // title or keywords is sent along with it.
        Set(photo, FieldDef::City, "Bergen");
        Sync(true);
        EXPECT_EQ(Held(*photo, "headline"), "Harbor");
        EXPECT_EQ(Held(*photo, "caption"), "Polished");
        EXPECT_EQ(Held(*photo, "city"), "Bergen");
        EXPECT_THAT(KeywordsOf(OnPortal(*photo)), UnorderedElementsAreArray(keywords));
    }
}

TEST_F(AgreedTest, AnEditThatWasTakenBackDoesNotReplaceWhatSomebodyElseHasMadeOfTheFieldSince) {
    for (const Trouble trouble : {Trouble::Fail, Trouble::FailAfterwards}) {
        SCOPED_TRACE(int(trouble));
        const auto photo = UploadPhoto();
        Sync(true);
        Set(photo, FieldDef::Title, "Rash");
        agency_.Disturb(2, trouble, PathOf(*photo), 100);
        Sync(true);
        agency_.Behave();
        Dbs::UndoHandler().Undo();
        // After the undo the program has "Harbor" again, while the portal may have received
        // "Rash". Restoring "Harbor" there would be right only if nobody had edited the title
        // since, as happens here.
        ThePortal()->Edit(photo->KRTID(), {{"headline", "Harbor at dawn"}});
        Sync(true);
        EXPECT_EQ(Held(*photo, "headline"), "Harbor at dawn");
        EXPECT_EQ(photo->Title(), "Harbor at dawn");
    }
}

TEST_F(AgreedTest, ThatThePortalKnowsOnlyTheDayOfAPictureIsNoNews) {
    const auto edited = AddPhoto(), photo = AddPhoto();
    const auto taken = photo->ShootDate();
    // The date must include a time of day. Otherwise a date cut to its day would look the same,
    // and the test would prove nothing.
    ASSERT_NE(taken, DateTime::FromDate(taken->Date()));
    Set(edited, FieldDef::Title, "Quay");
    Upload({photo});
    Submit(photo);
    // The one step belongs to the other photo, which isn't uploaded. It would be lost if the
    // shortened date counted as a change from outside and cleared the undo history.
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Sync();
    EXPECT_EQ(photo->ShootDate(), taken);
}

TEST_F(AgreedTest, WhatASyncReadsBeforeTheAnswerToAWriteIsNoEditOfOurs) {
    const auto photo = UploadPhoto();
    Set(photo, FieldDef::Title, "Quay");
    // The first request asks for its news.
    agency_.Disturb(2, Trouble::Stall, PathOf(*photo));
    auto push = AssetMetadata::PushAsync(photo, {});
    ASSERT_TRUE(RunUntil([&] { return agency_.Disturbed().startsWith("PUT"); }));
    Await(Delay(2'000));
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Polished"}});
    // Reads "Polished" while the write of "Quay" is still unanswered. If the program later took
    // this for its own edit, it would send it over "Polished again".
    Sync();
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Polished again"}});
    agency_.Release();
    Await(std::move(push));
    Sync(true);
    EXPECT_EQ(Held(*photo, "headline"), "Polished again");
    EXPECT_EQ(photo->Title(), "Polished again");
}

TEST_F(AgreedTest, AnEditThatCouldNotBeSentIsNewerThanWhatThePortalHas) {
    const auto photo = UploadPhoto();
    ThePortal()->Edit(photo->KRTID(), {{"headline", "Older"}});
    // The delays keep the times of the edits apart: "Older" on the portal, then "Newer" here, then
    // the caption on the portal.
    Await(Delay(2'000));
    Set(photo, FieldDef::Title, "Newer");
    agency_.Disturb(1, Trouble::Fail, "portal/api/batches/", 100);
    Sync(true);
    agency_.Behave();
    Await(Delay(2'000));
    // Now the contribution as a whole was changed later than the title here. A comparison of only
    // these two times would bring "Older" back, so the title has to be judged by itself.
    ThePortal()->Edit(photo->KRTID(), {{"caption", "Polished"}});
    Sync(true);
    EXPECT_EQ(photo->Title(), "Newer");
    EXPECT_EQ(Held(*photo, "headline"), "Newer");
    EXPECT_EQ(photo->Description(), "Polished");
}

TEST_F(AgreedTest, WhatCameTooLateForASubmissionWaitsNoLongerOnceThePhotoIsOnSale) {
    const auto photo = UploadPhoto();
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, PathOf(*photo) + "/submit"));
    // The release is linked while the submission is already waiting for its answer, so it can't be
    // part of it. That leaves the photo dirty until it becomes Active.
    Cover({photo}, *AddRelease("Quay", "signed"));
    Finish();
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(photo->StockDirty());
    ThePortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Active);
    EXPECT_FALSE(photo->StockDirty());
}

TEST_F(AgreedTest, AnEmptyAnswerEmptiesNothing) {
    const auto photo = UploadPhoto();
    Sync(true);
    ChangeKeywords(photo, "pier", "rope");
    // An answer without any fields must not be read as if each of them had been emptied. The undo
    // step for the keywords has to survive, too.
    agency_.Disturb(1, Trouble::EmptyObject, PathOf(*photo), 100);
    Sync(true);
    EXPECT_EQ(photo->Title(), "Harbor");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
}

TEST_F(AgreedTest, AKeywordThatThePortalNeverListsCanBeTakenOutAndBroughtBack) {
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    const auto photo = AddPhoto();
    // With OnlySendCVTerms on, the portal doesn't get this keyword. Its absence there must
    // therefore not count as a removal.
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    const QStringList keywords = KeywordsOf(*photo);
    Upload({photo});
    ChangeKeywords(photo, "pier", "rope");
    Dbs::UndoHandler().Undo();
    // Gives the sync something to fetch, so that the photo's keywords are really compared with the
    // portal's list.
    ThePortal()->Edit(photo->KRTID(), {{"caption", "Polished"}});
    Sync(true);
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_THAT(KeywordsOf(*photo), UnorderedElementsAreArray(keywords));
}

TEST_F(AgreedTest, AKeywordThatThePortalNeverListsStaysThoughTheFileIsReadWhileItIsSent) {
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    ThePortal()->habits.readsAfter = 60;
    const auto photo = AddPhoto(Saying("photoshop:City='Bergen'>"));
    photo->SetCity("Bergen");
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    Upload({photo});
    Set(photo, FieldDef::City, "");
    ChangeKeywords(photo, "pier", "rope");
    // Taken after the change, so the expected list has "sunset" and "pier" but not "rope".
    const QStringList keywords = KeywordsOf(*photo);
    ThePortal()->habits.readsDuringWrites = true;
    Sync(true);
    EXPECT_THAT(KeywordsOf(*photo), UnorderedElementsAreArray(keywords));
    EXPECT_TRUE(Held(*photo, "city").isUndefined());
}

TEST_F(AgreedTest, KeywordsThatEitherSideHasAddedOrRemovedAreSoOnBoth) {
    // The round that submits has to be the last one, because Submit leaves the flag on and
    // UploadPhoto needs it off.
    for (const bool isSubmitted : {false, true}) {
        SCOPED_TRACE(isSubmitted);
        const auto photo = UploadPhoto();
        Sync(true);
        QStringList expected = KeywordsOf(*photo);
        // Both keywords must exist at first, or their removal would prove nothing. The expected
        // list is the uploaded one without "rope" and "gull", with "pier" and "whale".
        for (const char* removed : {"rope", "gull"})
            ASSERT_TRUE(expected.removeOne(removed));
        expected << "pier" << "whale";
        // The program hasn't read this edit when it changes its own keywords. Sending its whole
        // list would drop "whale" and bring "gull" back.
        ThePortal()->Edit(photo->KRTID(), {}, {.added = {"whale"}, .removed = {"gull"}});
        ChangeKeywords(photo, "pier", "rope");
        if (isSubmitted)
            Submit(photo);
        Sync(true);
        EXPECT_THAT(KeywordsOf(OnPortal(*photo)), UnorderedElementsAreArray(expected));
        EXPECT_THAT(KeywordsOf(*photo), UnorderedElementsAreArray(expected));
    }
}

TEST_F(AgreedTest, AnEditedDateIsTakenBackThoughThePortalKnowsOnlyItsDay) {
    const auto photo = UploadPhoto();
    Sync(true);
    const auto taken = photo->ShootDate();
    ASSERT_NE(taken, DateTime::FromDate(taken->Date()));
    // A date without a time of day, so it stays equal when the portal returns only "5/17/2020".
    const std::optional edited(DateTime(2020, 5, 17));
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, FieldDef::CameraShotDate, edited));
    Sync(true);
    ASSERT_EQ(Held(*photo, "camera_shot_date"), "5/17/2020");
    Dbs::UndoHandler().Undo();
    ASSERT_EQ(photo->ShootDate(), taken);
    // The first request asks for its news.
    agency_.Disturb(2, Trouble::FailAfterwards, PathOf(*photo), 100);
    Sync(true);
    agency_.Behave();
    // The write of the original date has arrived although its answer was lost. The redo must then
    // be sent as a new change, even though the portal had the same date before.
    EXPECT_NE(Held(*photo, "camera_shot_date"), "5/17/2020");
    Dbs::UndoHandler().Redo();
    Sync(true);
    EXPECT_EQ(photo->ShootDate(), edited);
    EXPECT_EQ(Held(*photo, "camera_shot_date"), "5/17/2020");
}

TEST_F(AgreedTest, WhatIsEmptiedThereBeforeTheFileIsReadCanBeFilledThereAgain) {
    ThePortal()->habits.readsAfter = 60;
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    // Both edits are made there: first the city is emptied, then it is filled. The program must
    // not hold the empty value against the second edit as if "Oslo" came from the file.
    for (const QString city : {"", "Oslo"}) {
        ThePortal()->Edit(photo->KRTID(), {{"city", city}});
        Sync(true);
        EXPECT_EQ(Held(*photo, "city").toString(), city);
        EXPECT_EQ(photo->City(), city);
    }
}

TEST_F(AgreedTest, AnEmptiedFieldIsFilledAgainThoughThePortalHasPutItsDefaultThere) {
    const auto photo = AddPhoto();
    photo->SetCreditLine("J. Lindqvist");
    Upload({photo});
    Sync(true);
    Set(photo, FieldDef::CreditLine, "");
    // The first request asks for its news.
    agency_.Disturb(2, Trouble::FailAfterwards, PathOf(*photo), 100);
    Sync(true);
    agency_.Behave();
    // The portal has put its own default into the emptied field, and the program got no answer
    // that says so. After the undo, this default must not count as somebody's edit that outranks
    // the restored text.
    ASSERT_EQ(Held(*photo, "credit_line"), "Jonas Lindqvist");
    Dbs::UndoHandler().Undo();
    Sync(true);
    EXPECT_EQ(photo->CreditLine(), "J. Lindqvist");
    EXPECT_EQ(Held(*photo, "credit_line"), "J. Lindqvist");
}

} // namespace
} // namespace Velmora
