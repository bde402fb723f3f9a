#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "undo/UndoAssetTagTerms.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::UnorderedElementsAreArray;

/// Tests assets that are edited both in the program and on the portal's web site or another computer. Neither side may
/// undo an edit of the other. Assets are not submitted automatically here.
///
/// There is a third source of values: after an upload, the portal reads the texts in the file, and fills empty fields
/// with them. A field that the user has emptied must stay empty.
class MergedEditsTest : public UploadTest {
protected:
    MergedEditsTest() : UploadTest(AgencySite::Quarrin) { SetSubmitAfterUpload(false); }

    /// Returns a file in which the portal finds the city Bergen.
    static QByteArray MakeFileWithCity() { return MakeXmpPacket("photoshop:City='Bergen'>"); }

    static void DeleteCity(const std::shared_ptr<Asset>& asset) { EditField(asset, FieldDef::City, ""); }

    bool PortalHasCity(const Asset& asset) { return !GetPortalValue(asset, "city").isUndefined(); }

    std::shared_ptr<Asset> AddToNewBatch(BatchType type, const QByteArray& file) {
        return AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "Harbor", file);
    }

    std::shared_ptr<Asset> AddPhoto(const QByteArray& file = "photo") { return AddToNewBatch(BatchType::Photo, file); }

    /// Adds an asset whose city the user has deleted. Only a field that once had a value counts as deleted. The portal
    /// may fill other empty fields.
    std::shared_ptr<Asset> AddWithDeletedCity(BatchType type, const QByteArray& file) {
        auto asset = AddToNewBatch(type, file);
        asset->SetCity("Bergen");
        DeleteCity(asset);
        return asset;
    }

    /// Adds and uploads a photo.
    std::shared_ptr<Asset> AddUploadedPhoto(const QByteArray& file = "photo") {
        const auto photo = AddPhoto(file);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
        return photo;
    }

    /// Submits a photo, and checks that this works at the first attempt.
    void SubmitOnce(const std::shared_ptr<Asset>& photo) {
        SetSubmitAfterUpload(true);
        Submit({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    }

    /// Uploads an asset, and cancels the upload before the portal has read the file. The file and the user's texts have
    /// arrived by then.
    void UploadAndCancelBeforeFileIsRead(const std::shared_ptr<Asset>& asset) {
        GetPortal()->options.readDelaySeconds = 60;
        SetSubmitAfterUpload(true);
        Queue({asset});
        const Connection onAction = Macros::UploadAssets().ActionChanged.connect([](const QString& action) {
            if (action.startsWith(Env::rsc(Phrase::Submitting)))
                Macros::UploadAssets().Cancel();
        });
        UploadQueue();
        ASSERT_EQ(asset->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    }

    /// Runs two syncs. Each one sends the edits of this program first, and gets the portal's changes afterwards. So the
    /// second one would send back whatever the first one has got by mistake.
    static void SyncTwice() {
        SyncBothWays();
        SyncBothWays();
    }

    void WaitUntilFileIsRead() {
        WaitMinutes(1);
        GetPortal()->ProcessDueFilesAndReviews();
    }

    /// The portal carries out all further writes of a photo, but the program gets no proper answer. The first request
    /// isn't affected: it only asks for the portal's changes.
    void LoseAnswersToWrites(const Asset& photo) {
        agency_.InjectFault(2, ServiceFault::UnavailableAfterWork, GetContributionPath(photo), 100);
    }

    /// Submits an asset from another computer. The reviewers send it back at once.
    void SubmitElsewhereAndRequestRevision(const Asset& asset) {
        SubmitFromAnotherComputer(asset);
        GetPortal()->Review(asset.KRTID(), Verdict::Revise);
    }

    /// Returns a field of the contribution, or undefined if the portal has no value for it.
    QJsonValue GetPortalValue(const Asset& photo, const QString& name) {
        return GetFromPortal(photo).fields.value(name);
    }

    static void EditField(const std::shared_ptr<Asset>& photo, FieldDef field, const QString& text) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, field, text));
    }

    /// Replaces one of the keywords that AddAsset gives to each asset: "rope", "gull", "sky" and others.
    static void ReplaceKeyword(const std::shared_ptr<Asset>& photo, const QString& removed, const QString& added) {
        const auto findID = [](const QString& text) { return Dbs::Terms().FindOrAddTerm(text)->ID(); };
        const UndoAssetTagTerms::Edit edit{.termsToRemove = {findID(removed)}, .termsToAdd = {findID(added)}};
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(Assets{photo}, edit));
    }

    static QStringList GetKeywords(const Asset& asset) {
        QStringList texts;
        for (const qint32 id : asset.TermRefs().IDs)
            texts << Dbs::Terms()[id]->Text();
        return texts;
    }

    static QStringList GetKeywords(const PortalContribution& contribution) {
        QStringList texts;
        for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
            texts << keyword["term"].toString();
        return texts;
    }

    int batchCount_ = 0;
};

TEST_F(MergedEditsTest, TextsThatThePortalReadsInAFileStayUnlessTheUserEmptiedTheirField) {
    // The portal fills empty fields with texts that it finds in a photo's file. They stay, except in a field that the
    // user has emptied. This file contains a city, a copyright and a keyword.
    const QByteArray file =
        MakeXmpPacket("photoshop:City='Bergen'><dc:rights><rdf:Alt><rdf:li>© Jonas</rdf:li></rdf:Alt>"
                      "</dc:rights><dc:subject><rdf:Bag><rdf:li>whale</rdf:li></rdf:Bag></dc:subject>");
    const auto untouched = AddUploadedPhoto(file);
    const QStringList keywords = GetKeywords(*untouched);
    const auto withDeletedCity = AddWithDeletedCity(BatchType::Photo, file);
    Upload({withDeletedCity});

    const auto syncAndCheckTexts = [&] {
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*untouched, "city"), "Bergen");
        EXPECT_EQ(GetPortalValue(*untouched, "copyright"), "© Jonas");
        EXPECT_EQ(untouched->Copyright(), "© Jonas");
        EXPECT_THAT(GetKeywords(GetFromPortal(*untouched)), UnorderedElementsAreArray(keywords))
            << "the photo had keywords, so the one in the file must not change them";
        EXPECT_FALSE(PortalHasCity(*withDeletedCity)) << "the portal has filled the emptied field";
        EXPECT_EQ(withDeletedCity->City(), "");
        EXPECT_EQ(GetPortalValue(*withDeletedCity, "copyright"), "© Jonas");
    };
    {
        SCOPED_TRACE("after the upload");
        syncAndCheckTexts();
    }
    // The portal finds the same texts in a new file.
    for (const auto& photo : {untouched, withDeletedCity}) {
        ReplaceFile(*photo, file + "again");
        SubmitOnce(photo);
    }
    SCOPED_TRACE("after another file was submitted");
    syncAndCheckTexts();
}

TEST_F(MergedEditsTest, SendingATitleKeepsTheFieldsThatWereEditedOnTheWebSite) {
    const auto photo = AddPhoto();
    photo->SetProvinceState("Vestland");
    photo->SetSpecialInstructions("Handle with care");
    Upload({photo});
    SyncBothWays();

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
    // The first title is sent before the program knows the edits of the web site, the second one afterwards.
    for (const QString title : {"First", "Second"}) {
        if (title == "First")
            EditOnWebSite(*photo, edits);
        EditTitle(photo, title);
        SyncBothWays();
        const QJsonObject fields = GetFromPortal(*photo).fields;
        EXPECT_EQ(fields["headline"], title);
        for (const QString& name : edits.keys())
            EXPECT_EQ(fields[name], edits[name] == "" ? QJsonValue::Undefined : edits[name])
                << name.toStdString() << " is wrong after the title \"" << title.toStdString() << '"';
    }
    EXPECT_EQ(photo->Title(), "Second");
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_EQ(photo->City(), "Bergen");
    EXPECT_EQ(photo->SpecialInstructions(), "");
    EXPECT_EQ(photo->ShootCountry()->Name, "Sweden");
    EXPECT_EQ(photo->ContentWarnings(), (AssetContentWarning::Blood | AssetContentWarning::DrugUse));
    EXPECT_TRUE(photo->ExclusiveToQuarrin());
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, ARenamedBatchKeepsTheBriefAndTheNoteThatWereSetOnTheWebSite) {
    const auto batch = AddUploadedPhoto()->Batch();
    EditOnWebSite(*batch, {{"note", "All from one morning"}, {"brief_id", "12"}});
    // The user renames the batch here, before a sync has read these edits.
    const auto copy = std::make_shared<Batch>(*batch);
    copy->Change([](BatchFields& f) { f.Name = "Quay"; });
    copy->TrackEditForPortal(*batch);
    Dbs::Batches().AddOrUpdate(copy);
    Macros::UpdateBatches().Request(batch->ID());
    ASSERT_TRUE(RunUntil([] { return !Macros::UpdateBatches().Running(); }));
    Sync();

    const QJsonObject fields = GetPortal()->Batch(batch->KRTID()).fields;
    EXPECT_EQ(fields["submission_name"], "Quay");
    EXPECT_EQ(fields["note"], "All from one morning");
    EXPECT_EQ(fields["brief_id"], "12");
    EXPECT_EQ(batch->Note(), "All from one morning");
    EXPECT_EQ(batch->Data().BriefID, "12");
    EXPECT_FALSE(HasUnsentEdits(*batch));
}

TEST_F(MergedEditsTest, ATitleThatWasEditedOnTheWebSiteIsSubmitted) {
    const auto photo = AddUploadedPhoto();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}, {"content_warnings", QJsonArray{"drugs"}}});
    // The program doesn't know these edits yet.
    SubmitOnce(photo);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_EQ(GetPortalValue(*photo, "content_warnings"), QJsonArray{"drugs"});
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
}

TEST_F(MergedEditsTest, ACityThatIsDeletedBeforeTheUploadIsNotFilledWhenThePortalReadsTheFileLate) {
    // The portal reads the file 20 seconds after the upload, and fills the empty city with the one that it finds there.
    // But the user has deleted the city of this photo. So the program must delete it on the portal again.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddWithDeletedCity(BatchType::Photo, MakeFileWithCity());
    Upload({photo});
    WaitUntilFileIsRead();

    // When somebody edits the title on the web site, the next sync gets all fields of the photo. The city must not come
    // back with them. The second sync would send back what the first one has got by mistake.
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncTwice();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
}

TEST_F(MergedEditsTest, ACityThatIsDeletedAfterTheUploadIsNotFilledWhenThePortalReadsTheFileLate) {
    // The portal reads the file 20 seconds after the upload, and fills an empty city with the one that it finds there.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});

    // The user deletes the city before that, and a sync sends the deletion.
    DeleteCity(photo);
    SyncBothWays();
    EXPECT_FALSE(PortalHasCity(*photo));

    // Now the portal reads the file and has a city again. The next sync must delete it there.
    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->City(), "");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteAndADeletedCitySurviveWhenThePortalReadsTheFileLate) {
    // The portal reads the file 20 seconds after the upload, and fills an empty city with the one that it finds there.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});

    // Before that, the user deletes the city here, and somebody edits the title on the web site.
    DeleteCity(photo);
    SyncBothWays();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");

    // Now the portal reads the file. The program must keep the title, which is somebody's edit. But it must delete the
    // city again, since that only comes from the file.
    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, TextsOfANewFileDoNotCountAsEditsOnTheWebSiteIfTheAnswerToItsUploadIsLost) {
    // The user has deleted the city of an asset, and now submits a new file that contains one. The portal reads the
    // file and fills in its texts. But the program doesn't learn that the file has arrived, because the answer is lost.
    // When it finds the new texts on the portal, it must not take them for somebody's edits and submit them. (In a
    // video, the portal also replaces the title, the description and the keywords.)
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddWithDeletedCity(type, "file");
        UploadWithoutSubmitting({asset});

        ReplaceFile(*asset, MakeFileWithCity());
        agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + asset->KRTID() + "/complete");
        SubmitOnce(asset);
        EXPECT_NE(agency_.GetRequestHitByInjectedFault(), "") << "no answer was lost";
        EXPECT_EQ(GetTitleOnPortal(*asset), "Harbor") << "the title of the file has replaced the user's";
        EXPECT_FALSE(PortalHasCity(*asset)) << "the city of the file counts as an edit on the web site";
    }
}

TEST_F(MergedEditsTest, ADeletedCityIsNotFilledFromANewFileThatIsSentDuringASync) {
    // When the program sends a new file, it marks the photo: the portal's texts may now come from the file, so the
    // user's deletions win. The answer to an earlier write would remove this mark. So while a sync waits for such an
    // answer, an upload must not send the new file yet.
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    // The user deletes the city, and chooses a new file that contains one.
    DeleteCity(photo);
    ReplaceFile(*photo, MakeFileWithCity());
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, true); });

    // A sync sends the deletion to the portal. Hold the answer to that. The first request only asks for the portal's
    // changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    ASSERT_THAT(GetHeldRequest().toStdString(), testing::StartsWith("PUT"));

    // Meanwhile, an upload begins. The portal's answer to the new file will be lost, so only the mark can tell the
    // program that the portal's city comes from this file.
    SetSubmitAfterUpload(true);
    Queue({photo});
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + photo->KRTID() + "/complete");
    upload_ = StartUpload();
    // For a second, the upload could send the file too early. Then the sync gets its answer.
    RunUntil([&] { return upload_->isReady(); }, 1);
    FinishUpload();
    ASSERT_TRUE(Finishes(sync));
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field from the new file";
}

TEST_F(MergedEditsTest, TextsOfASubmissionFromAnotherComputerReplaceThoseOfAnUploadThatWasCancelled) {
    // When the portal reads a new video, it replaces the title, the description and the keywords. So at first, the
    // program's texts win over those of the portal. But if somebody submits the video from another computer, that
    // person has approved the portal's texts. From then on, the portal's texts win.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const bool hasUnsentCity : {false, true}) {
        SCOPED_TRACE(hasUnsentCity ? "the user has entered a city that is not sent yet" : "without unsent edits");
        // The upload is cancelled before the portal has read the video, so the program's texts still win.
        const auto video = AddToNewBatch(BatchType::Video, "file");
        UploadAndCancelBeforeFileIsRead(video);
        ReplaceKeyword(video, "sky", "dolphin");
        SyncBothWays();
        ASSERT_THAT(GetKeywords(GetFromPortal(*video)), testing::Contains("dolphin"));
        if (hasUnsentCity)
            EditField(video, FieldDef::City, "Bergen");

        // The portal reads the video, which deletes all keywords there. Then another computer edits the title and the
        // keywords, and submits the video. After the reviewers have sent it back, somebody edits the description, too.
        WaitUntilFileIsRead();
        EditOnWebSite(*video, {{"headline", "Harbor at dawn"}}, {.added = {"whale"}});
        SubmitElsewhereAndRequestRevision(*video);
        EditOnWebSite(*video, {{"caption", "Polished"}});

        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*video), "Harbor at dawn") << "the sync has sent the title of the cancelled upload";
        EXPECT_EQ(GetPortalValue(*video, "caption"), "Polished");
        EXPECT_THAT(GetKeywords(GetFromPortal(*video)), testing::ElementsAre("whale"));
        EXPECT_EQ(video->Title(), "Harbor at dawn");
        EXPECT_THAT(GetKeywords(*video), testing::ElementsAre("whale"));
        EXPECT_EQ(GetPortalValue(*video, "city").toString(), hasUnsentCity ? "Bergen" : "")
            << "a city that the user has entered here must still be sent";
    }
}

TEST_F(MergedEditsTest, ADeletedCityIsReplacedByTheOneThatAnotherComputerHasSubmittedSince) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        // The user has deleted the city. Until the program learns that the portal has read the file, this deletion wins
        // over any city on the portal, which may come from the file. To keep that state, cancel the upload early.
        const auto asset = AddWithDeletedCity(type, "file without a city");
        UploadAndCancelBeforeFileIsRead(asset);
        WaitUntilFileIsRead();
        // Another computer enters a city and submits it. So this city is somebody's choice, and newer than the
        // deletion. It must win.
        EditOnWebSite(*asset, {{"city", "Oslo"}});
        SubmitElsewhereAndRequestRevision(*asset);
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*asset, "city"), "Oslo") << "the sync has deleted the submitted city";
        EXPECT_EQ(asset->City(), "Oslo");
    }
}

TEST_F(MergedEditsTest, ACityThatIsDeletedOnTheWebSiteIsNotFilledFromANewFile) {
    // The portal fills an empty city with the one in a new file. But if somebody has deleted the city on the web site,
    // it must stay empty, as after a deletion in the program. (In a video, the portal also replaces texts that aren't
    // empty.)
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        asset->SetCity("Bergen");
        UploadWithoutSubmitting({asset});
        SyncBothWays();
        EditOnWebSite(*asset, {{"city", ""}});
        SyncBothWays();
        ASSERT_EQ(asset->City(), "");

        ReplaceFile(*asset, MakeFileWithCity());
        SubmitOnce(asset);
        EXPECT_FALSE(PortalHasCity(*asset)) << "the portal has filled the emptied field from the new file";
    }
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteAndADeletedCitySurviveACancelledUpload) {
    // The user has deleted the city, but the file contains one. The upload is cancelled before the portal reads the
    // file and fills in this city.
    const auto photo = AddWithDeletedCity(BatchType::Photo, MakeFileWithCity());
    UploadAndCancelBeforeFileIsRead(photo);
    // Meanwhile, somebody edits the title on the web site.
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    WaitUntilFileIsRead();
    // The submission must keep the title, which is somebody's edit, and delete the city, which only comes from the
    // file.
    SubmitOnce(photo);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
}

TEST_F(MergedEditsTest, ADeletedCityStaysEmptyThoughThePortalReadsTheFileWhileATitleIsSent) {
    // The user deletes the city of a photo. Later, the portal finds a city in the file and fills the empty field with
    // it. That happens while the program sends a new title, so the portal's answer contains the city. The program must
    // not take it over, but delete it on the portal.
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered ? "the write is answered" : "the answer to the write is lost");
        GetPortal()->options = {.readDelaySeconds = 60};
        const auto photo = AddPhoto(MakeFileWithCity());
        photo->SetCity("Bergen");
        Upload({photo});
        DeleteCity(photo);
        SyncBothWays();

        // From now on, the portal reads the file as soon as it gets a write.
        GetPortal()->options.readsDuringWrites = true;
        EditTitle(photo, "Quay");
        if (!isAnswered)
            LoseAnswersToWrites(*photo);
        WaitFor(CatchFailure(AssetMetadataWriter::PushToPortalAsync(photo, {})));
        StopFaults();

        // The second sync would send back what the first one has got by mistake.
        SyncTwice();
        EXPECT_EQ(photo->City(), "");
        EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
        EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
    }
}

TEST_F(MergedEditsTest, AnUploadUnticksABoxThatThePortalHasTickedByItself) {
    const auto photo = AddPhoto();
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The portal ticks the box "exclusive" by itself. The user hasn't ticked it, so the upload must untick it again.
    GetPortal()->Contribution(photo->KRTID()).fields["exclusive_to_quarrin"] = true;
    FinishUpload();
    EXPECT_EQ(GetPortalValue(*photo, "exclusive_to_quarrin"), false);
    EXPECT_FALSE(photo->ExclusiveToQuarrin());
}

TEST_F(MergedEditsTest, ACityThatWasSentJustBeforeAKillCanStillBeDeleted) {
    auto photo = AddUploadedPhoto();
    EditField(photo, FieldDef::City, "Bergen");
    // The catalogue is saved before the sync, and not after it. So after the kill it doesn't say that the portal has
    // the city.
    Save();
    const QUuid id = photo->ID();
    SyncBothWays();
    RestartWithoutSaving();
    photo = Dbs::Assets()[id];
    DeleteCity(photo);
    SyncBothWays();
    EXPECT_EQ(photo->City(), "");
    EXPECT_FALSE(PortalHasCity(*photo));
}

TEST_F(MergedEditsTest, AfterAnUndoThePortalHasTheOldValuesAgainAndKeepsEditsOfItsWebSite) {
    enum Delivery { NotSent, SentWithoutAnswer, SentAndAnswered };

    for (const Delivery delivery : {NotSent, SentWithoutAnswer, SentAndAnswered}) {
        SCOPED_TRACE((std::array{"the edits were not sent", "the edits were sent, but the answer was lost",
                                 "the edits were sent and answered"}[delivery]));
        const auto photo = AddUploadedPhoto();
        SyncBothWays();
        const QStringList keywords = GetKeywords(*photo);
        EditTitle(photo, "Rash");
        ReplaceKeyword(photo, "rope", "pier");
        if (delivery == SentWithoutAnswer)
            LoseAnswersToWrites(*photo);
        if (delivery != NotSent)
            SyncBothWays();
        StopFaults();
        EXPECT_EQ(GetTitleOnPortal(*photo), delivery == NotSent ? "Harbor" : "Rash");

        // The user takes both edits back, and somebody edits the description on the web site.
        Dbs::UndoHandler().Undo();
        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"caption", "Polished"}});
        SyncBothWays();
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
        EXPECT_EQ(photo->Title(), "Harbor");
        EXPECT_EQ(photo->Description(), "Polished");

        // Another edit must not bring the old ones back.
        EditField(photo, FieldDef::City, "Bergen");
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor");
        EXPECT_EQ(GetPortalValue(*photo, "caption"), "Polished");
        EXPECT_EQ(GetPortalValue(*photo, "city"), "Bergen");
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(keywords));
    }
}

TEST_F(MergedEditsTest, AnUndoDoesNotReplaceALaterTitleFromTheWebSite) {
    for (const ServiceFault fault : {ServiceFault::Unavailable, ServiceFault::UnavailableAfterWork}) {
        SCOPED_TRACE(fault == ServiceFault::Unavailable ? "the edit never arrived" : "only the answer was lost");
        const auto photo = AddUploadedPhoto();
        SyncBothWays();
        EditTitle(photo, "Rash");
        // The second request sends the title. The first one only asks for the portal's changes.
        agency_.InjectFault(2, fault, GetContributionPath(*photo), 100);
        SyncBothWays();
        StopFaults();
        // The user takes the title back. Then somebody gives the photo another title on the web site.
        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
        EXPECT_EQ(photo->Title(), "Harbor at dawn");
    }
}

TEST_F(MergedEditsTest, AShootDateKeepsItsTimeThoughThePortalStoresOnlyTheDay) {
    const auto edited = AddPhoto(), photo = AddPhoto();
    const auto shootDate = photo->ShootDate();
    // The date has a time.
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date()));
    // This edit can be undone until a sync or an upload finds newer values on the portal.
    EditTitle(edited, "Quay");
    Upload({photo});
    SubmitOnce(photo);
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1)
        << "the day without a time counts as an edit of the web site, which clears the undo list";
    Sync();
    EXPECT_EQ(photo->ShootDate(), shootDate);
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteThatASyncReadsDuringAWriteIsNotSentBack) {
    const auto photo = AddUploadedPhoto();
    EditTitle(photo, "Quay");
    // Send the title, and hold the answer. The first request only asks for the portal's changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    auto push = AssetMetadataWriter::PushToPortalAsync(photo, {});
    ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().startsWith("PUT"); }));

    // Meanwhile, somebody edits the title twice on the web site. A sync reads only the first of these titles.
    WaitSeconds(2);
    EditOnWebSite(*photo, {{"headline", "Polished"}});
    Sync();
    EditOnWebSite(*photo, {{"headline", "Polished again"}});

    agency_.SendHeldAnswers();
    WaitFor(std::move(push));
    SyncBothWays();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Polished again") << "the sync has sent the older title back";
    EXPECT_EQ(photo->Title(), "Polished again");
}

TEST_F(MergedEditsTest, ATitleReplacesAnOlderOneFromTheWebSiteThoughItCouldNotBeSentAtOnce) {
    // Somebody edits the title on the web site. Later, the user enters another one here.
    const auto photo = AddUploadedPhoto();
    EditOnWebSite(*photo, {{"headline", "Older"}});
    WaitSeconds(2);
    EditTitle(photo, "Newer");
    // The portal isn't available, so this sync can't send the title.
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    SyncBothWays();
    StopFaults();
    // An edit of the description on the web site makes the portal's record newer than the title that the user entered.
    // But the title in this record is still the old one, and must not win.
    WaitSeconds(2);
    EditOnWebSite(*photo, {{"caption", "Polished"}});
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Newer");
    EXPECT_EQ(GetTitleOnPortal(*photo), "Newer");
    EXPECT_EQ(photo->Description(), "Polished");
}

TEST_F(MergedEditsTest, AReleaseThatMissedTheSubmissionIsNoLongerUnsentOnceThePhotoIsOnSale) {
    const auto photo = AddUploadedPhoto();
    SetSubmitAfterUpload(true);
    Queue({photo});
    // The user adds a release after the portal has got the submission.
    ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    FinishUpload();
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(HasUnsentEdits(*photo));
    // The agency accepts and publishes the photo, so nothing can be sent any more.
    GetPortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Active);
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, AnEmptyAnswerOfThePortalChangesNothingHere) {
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    ReplaceKeyword(photo, "rope", "pier");
    // The portal answers all requests about the photo with an empty JSON object.
    FailAllRequests(ServiceFault::EmptyObject, GetContributionPath(*photo));
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1)
        << "the empty answer counts as an edit on the web site, which clears the undo list";
}

TEST_F(MergedEditsTest, AKeywordThatThePortalNeverListsCanBeRemovedAndBroughtBack) {
    // With this option, the program sends only keywords of the agency's vocabulary. Of this photo's keywords, that is
    // only "sunset". So the portal never lists the others, such as "rope". That must not count as their deletion.
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    const auto photo = AddPhoto();
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    const QStringList keywords = GetKeywords(*photo);
    ASSERT_TRUE(keywords.contains("rope"));
    Upload({photo});

    // The user replaces "rope" with "pier", and takes that back.
    ReplaceKeyword(photo, "rope", "pier");
    Dbs::UndoHandler().Undo();
    // An edit on the web site makes the next sync get all fields of the photo, with the portal's list of keywords.
    EditOnWebSite(*photo, {{"caption", "Polished"}});
    SyncBothWays();
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords))
        << "the sync has deleted keywords that the portal doesn't list";
}

TEST_F(MergedEditsTest, KeywordsThatThePortalNeverListsStayWhenItReadsTheFileDuringAWrite) {
    // With this option, the program sends only keywords of the agency's vocabulary. Of this photo's keywords, that is
    // only "sunset". So the portal's answers never list the others. That must not count as their deletion.
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    Upload({photo});

    // The user deletes the city, and a sync sends that. The portal reads the file at the same moment, and finds a city
    // there. So the program must merge the portal's answer and write once more. Neither may cost a keyword.
    DeleteCity(photo);
    ReplaceKeyword(photo, "rope", "pier");
    const QStringList keywords = GetKeywords(*photo);
    GetPortal()->options.readsDuringWrites = true;
    SyncBothWays();
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords))
        << "the sync has deleted keywords that the portal doesn't list";
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
}

TEST_F(MergedEditsTest, KeywordsAddedOrRemovedOnEitherSideChangeOnBoth) {
    for (const bool isSubmitted : {false, true}) {
        SCOPED_TRACE(isSubmitted ? "with a submission" : "with a sync");
        const auto photo = AddUploadedPhoto();
        SyncBothWays();
        // Each side adds a keyword and removes another.
        QStringList expected = GetKeywords(*photo);
        for (const char* removed : {"rope", "gull"})
            ASSERT_TRUE(expected.removeOne(removed));
        expected << "pier" << "whale";
        EditOnWebSite(*photo, {}, {.added = {"whale"}, .removed = {"gull"}});
        ReplaceKeyword(photo, "rope", "pier");
        if (isSubmitted)
            SubmitOnce(photo);
        SyncBothWays();
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(expected));
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(expected));
    }
}

TEST_F(MergedEditsTest, AnUndoneDateCanBeRedoneThoughTheAnswerToTheUndoWasLost) {
    // The old date has a time, and the new one doesn't.
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    const auto shootDate = photo->ShootDate();
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date()));
    const std::optional edited(DateTime(2020, 5, 17));
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, FieldDef::CameraShotDate, edited));
    SyncBothWays();
    ASSERT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");

    // The undo arrives on the portal, but the program gets no answer. When a sync then finds the old date on the
    // portal, without its time, the program must recognise the date that it has sent itself. If it took it for
    // somebody's edit, it would clear the undo list, and the redo would do nothing.
    Dbs::UndoHandler().Undo();
    ASSERT_EQ(photo->ShootDate(), shootDate);
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    StopFaults();
    EXPECT_NE(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");

    Dbs::UndoHandler().Redo();
    SyncBothWays();
    EXPECT_EQ(photo->ShootDate(), edited);
    EXPECT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");
}

TEST_F(MergedEditsTest, ACityCanBeDeletedAndEnteredAgainOnTheWebSiteBeforeThePortalReadsTheFile) {
    // Until the portal has read the file, the program deletes any city that appears there if the user has deleted the
    // city here. A deletion on the web site must not have this effect: somebody may enter another city there.
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    for (const QString city : {"", "Oslo"}) {
        EditOnWebSite(*photo, {{"city", city}});
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*photo, "city").toString(), city);
        EXPECT_EQ(photo->City(), city);
    }
}

TEST_F(MergedEditsTest, AnUndoRestoresACreditLineThatThePortalHasReplacedWithItsDefault) {
    const auto photo = AddPhoto();
    photo->SetCreditLine("J. Lindqvist");
    Upload({photo});
    SyncBothWays();
    // The user empties the credit line. The portal then fills it with its default: the name of the account's owner. But
    // the program doesn't get this answer.
    EditField(photo, FieldDef::CreditLine, "");
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    StopFaults();
    ASSERT_EQ(GetPortalValue(*photo, "credit_line"), "Jonas Lindqvist");
    // The user takes the edit back. When the next sync finds the default on the portal, it must not take it for
    // somebody's edit, which would win over the undo.
    Dbs::UndoHandler().Undo();
    SyncBothWays();
    EXPECT_EQ(photo->CreditLine(), "J. Lindqvist");
    EXPECT_EQ(GetPortalValue(*photo, "credit_line"), "J. Lindqvist");
}

} // namespace
} // namespace Velmora
