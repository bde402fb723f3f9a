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

    /// Enters a city and deletes it again. The portal then must not fill this field with a city from the file.
    static void EnterAndDeleteCity(const std::shared_ptr<Asset>& asset) {
        asset->SetCity("Bergen");
        DeleteCity(asset);
    }

    static void DeleteCity(const std::shared_ptr<Asset>& asset) { EditField(asset, FieldDef::City, ""); }

    bool PortalHasCity(const Asset& asset) { return !GetPortalValue(asset, "city").isUndefined(); }

    std::shared_ptr<Asset> AddToNewBatch(BatchType type, const QByteArray& file) {
        return AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "Harbor", file);
    }

    std::shared_ptr<Asset> AddPhoto(const QByteArray& file = "photo") { return AddToNewBatch(BatchType::Photo, file); }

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
    void SubmitElsewhereAndSendBack(const Asset& asset) {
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

    static void ChangeKeywords(const std::shared_ptr<Asset>& photo, const QString& added, const QString& removed) {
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
    // The file contains a city, a copyright and a keyword.
    const QByteArray file =
        MakeXmpPacket("photoshop:City='Bergen'><dc:rights><rdf:Alt><rdf:li>© Jonas</rdf:li></rdf:Alt>"
                      "</dc:rights><dc:subject><rdf:Bag><rdf:li>whale</rdf:li></rdf:Bag></dc:subject>");
    const auto untouched = AddUploadedPhoto(file);
    const QStringList keywords = GetKeywords(*untouched);

    const auto emptied = AddPhoto(file);
    // The user has deleted the city of this photo.
    EnterAndDeleteCity(emptied);
    Upload({emptied});

    for (const bool isReplaced : {false, true}) {
        SCOPED_TRACE(isReplaced ? "after another file was submitted" : "after the upload");
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*untouched, "city"), "Bergen");
        EXPECT_EQ(GetPortalValue(*untouched, "copyright"), "© Jonas");
        EXPECT_EQ(untouched->Copyright(), "© Jonas");
        EXPECT_THAT(GetKeywords(GetFromPortal(*untouched)), UnorderedElementsAreArray(keywords));
        EXPECT_FALSE(PortalHasCity(*emptied)) << "the portal has filled the emptied field";
        EXPECT_EQ(emptied->City(), "");
        EXPECT_EQ(GetPortalValue(*emptied, "copyright"), "© Jonas");
        if (isReplaced)
            break;

        // The portal finds the same texts in the new file.
        for (const auto& photo : {untouched, emptied}) {
            ReplaceFile(*photo, file + "again");
            SubmitOnce(photo);
        }
    }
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
    // The portal reads the file 20 seconds after the upload, and finds a city there.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    EnterAndDeleteCity(photo);
    Upload({photo});
    WaitSeconds(20);
    GetPortal()->ProcessDueFilesAndReviews();

    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    SyncBothWays();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
}

TEST_F(MergedEditsTest, ACityThatIsDeletedAfterTheUploadIsNotFilledWhenThePortalReadsTheFileLate) {
    // The portal reads the file 20 seconds after the upload, and finds a city there.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});

    // The user deletes the city before that.
    DeleteCity(photo);
    SyncBothWays();
    EXPECT_FALSE(PortalHasCity(*photo));
    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->City(), "");
    EXPECT_FALSE(PortalHasCity(*photo));
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteAndADeletedCitySurviveWhenThePortalReadsTheFileLate) {
    // The portal reads the file 20 seconds after the upload, and finds a city there.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});

    // Before that, the user deletes the city, and somebody edits the title on the web site.
    DeleteCity(photo);
    SyncBothWays();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");

    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
    EXPECT_FALSE(PortalHasCity(*photo));
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, TextsOfANewFileDoNotCountAsEditsOnTheWebSiteIfTheAnswerToItsUploadIsLost) {
    // When the portal reads a video, it replaces the title, the description and the keywords.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        EnterAndDeleteCity(asset);
        Upload({asset});

        // The portal gets another file, and reads its texts. But the answer to this upload is lost.
        ReplaceFile(*asset, MakeFileWithCity());
        agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + asset->KRTID() + "/complete");
        SubmitOnce(asset);
        EXPECT_NE(agency_.GetRequestHitByInjectedFault(), "") << "no answer was lost";
        EXPECT_EQ(GetTitleOnPortal(*asset), "Harbor");
        EXPECT_FALSE(PortalHasCity(*asset)) << "the city of the file counts as an edit on the web site";
        SetSubmitAfterUpload(false);
    }
}

TEST_F(MergedEditsTest, ADeletedCityIsNotFilledFromANewFileThatIsSentDuringASync) {
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    // The user deletes the city, and chooses a new file that contains one.
    DeleteCity(photo);
    ReplaceFile(*photo, MakeFileWithCity());
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, true); });

    // A sync tells the portal that the city is empty. Hold the answer to that. The first request only asks for the
    // portal's changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    ASSERT_THAT(GetHeldRequest().toStdString(), testing::StartsWith("PUT"));

    // Meanwhile, an upload sends the new file, and the answer to that is lost.
    SetSubmitAfterUpload(true);
    Queue({photo});
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + photo->KRTID() + "/complete");
    upload_ = StartUpload();
    // Let the upload run for a second while the sync still waits.
    RunUntil([&] { return upload_->isReady(); }, 1);
    FinishUpload();
    ASSERT_TRUE(Finishes(sync));
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field from the new file";
}

TEST_F(MergedEditsTest, TextsOfASubmissionFromAnotherComputerReplaceThoseOfAnUploadThatWasCancelled) {
    // When the portal reads a video, it replaces the title, the description and the keywords.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const bool isEdited : {false, true}) {
        SCOPED_TRACE(isEdited ? "with a city that is not sent yet" : "without unsent edits");
        const auto video = AddToNewBatch(BatchType::Video, "file");
        UploadAndCancelBeforeFileIsRead(video);
        ChangeKeywords(video, "dolphin", "sky");
        SyncBothWays();
        ASSERT_THAT(GetKeywords(GetFromPortal(*video)), testing::Contains("dolphin"));
        if (isEdited)
            EditField(video, FieldDef::City, "Bergen");

        // After the portal has read the video, another computer edits and submits it.
        WaitUntilFileIsRead();
        EditOnWebSite(*video, {{"headline", "Harbor at dawn"}}, {.added = {"whale"}});
        SubmitElsewhereAndSendBack(*video);
        EditOnWebSite(*video, {{"caption", "Polished"}});
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*video), "Harbor at dawn");
        EXPECT_EQ(GetPortalValue(*video, "caption"), "Polished");
        // The portal has deleted the other keywords when it read the video.
        EXPECT_THAT(GetKeywords(GetFromPortal(*video)), testing::ElementsAre("whale"));
        EXPECT_EQ(video->Title(), "Harbor at dawn");
        EXPECT_THAT(GetKeywords(*video), testing::ElementsAre("whale"));
        EXPECT_EQ(GetPortalValue(*video, "city").toString(), isEdited ? "Bergen" : "");
    }
}

TEST_F(MergedEditsTest, ADeletedCityIsReplacedByTheOneThatAnotherComputerHasSubmittedSince) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        EnterAndDeleteCity(asset);
        UploadAndCancelBeforeFileIsRead(asset);
        WaitUntilFileIsRead();
        // Another computer enters a city and submits it. That is newer than the deletion here.
        EditOnWebSite(*asset, {{"city", "Oslo"}});
        SubmitElsewhereAndSendBack(*asset);
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*asset, "city"), "Oslo");
        EXPECT_EQ(asset->City(), "Oslo");
    }
}

TEST_F(MergedEditsTest, ACityThatIsDeletedOnTheWebSiteIsNotFilledFromANewFile) {
    // When the portal reads a video, it replaces the title, the description and the keywords.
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
        // The new file contains a city.
        ReplaceFile(*asset, MakeFileWithCity());
        SubmitOnce(asset);
        EXPECT_FALSE(PortalHasCity(*asset));
    }
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteAndADeletedCitySurviveACancelledUpload) {
    const auto photo = AddPhoto(MakeFileWithCity());
    EnterAndDeleteCity(photo);
    // The file contains a city, but the portal reads it only after the upload was cancelled.
    UploadAndCancelBeforeFileIsRead(photo);
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    WaitUntilFileIsRead();
    SubmitOnce(photo);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal has filled the emptied field";
}

TEST_F(MergedEditsTest, ADeletedCityStaysEmptyThoughThePortalReadsTheFileWhileATitleIsSent) {
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered ? "the write is answered" : "the answer to the write is lost");
        // The portal hasn't read the file yet when the user deletes the city.
        GetPortal()->options = {.readDelaySeconds = 60};
        const auto photo = AddPhoto(MakeFileWithCity());
        photo->SetCity("Bergen");
        Upload({photo});
        DeleteCity(photo);
        SyncBothWays();

        // The portal reads the file while the program sends a new title, and finds a city there.
        EditTitle(photo, "Quay");
        GetPortal()->options.readsDuringWrites = true;
        if (!isAnswered)
            LoseAnswersToWrites(*photo);
        WaitFor(CatchFailure(AssetMetadataWriter::PushToPortalAsync(photo, {})));
        StopFaults();

        SyncBothWays();
        SyncBothWays();
        EXPECT_EQ(photo->City(), "");
        EXPECT_FALSE(PortalHasCity(*photo));
        EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
    }
}

TEST_F(MergedEditsTest, AnUploadUnticksABoxThatThePortalHasTickedByItself) {
    const auto photo = AddPhoto();
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The portal ticks the box "exclusive" by itself. The user hasn't ticked it.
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
        ChangeKeywords(photo, "pier", "rope");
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
    const auto photo = AddUploadedPhoto();
    EditOnWebSite(*photo, {{"headline", "Older"}});
    WaitSeconds(2);
    EditTitle(photo, "Newer");
    // The portal isn't available, so this sync can't send the title.
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    SyncBothWays();
    StopFaults();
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

TEST_F(MergedEditsTest, AnEmptyAnswerOfThePortalEmptiesNoField) {
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    ChangeKeywords(photo, "pier", "rope");
    // The portal answers all requests about the photo with an empty JSON object.
    FailAllRequests(ServiceFault::EmptyObject, GetContributionPath(*photo));
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the empty answer counts as edits of the web site";
}

TEST_F(MergedEditsTest, AKeywordThatThePortalNeverListsCanBeRemovedAndBroughtBack) {
    // The portal only gets keywords of the vocabulary: "sunset", but not "rope".
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    const auto photo = AddPhoto();
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    const QStringList keywords = GetKeywords(*photo);
    Upload({photo});
    // The user removes "rope" and takes that back. Then a sync gets the list of the portal, which lacks this keyword.
    ChangeKeywords(photo, "pier", "rope");
    Dbs::UndoHandler().Undo();
    EditOnWebSite(*photo, {{"caption", "Polished"}});
    SyncBothWays();
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
}

TEST_F(MergedEditsTest, KeywordsThatThePortalNeverListsStayWhenItReadsTheFileDuringAWrite) {
    // The portal only gets keywords of the vocabulary: "sunset", but not "pier".
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(100, "sunset"));
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    photo->Change([](AssetFields& f) { f.TermRefs.Add(100); });
    Upload({photo});
    DeleteCity(photo);
    ChangeKeywords(photo, "pier", "rope");
    const QStringList keywords = GetKeywords(*photo);
    // The portal reads the file while a sync sends these edits.
    GetPortal()->options.readsDuringWrites = true;
    SyncBothWays();
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
    EXPECT_FALSE(PortalHasCity(*photo));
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
        ChangeKeywords(photo, "pier", "rope");
        if (isSubmitted)
            SubmitOnce(photo);
        SyncBothWays();
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(expected));
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(expected));
    }
}

TEST_F(MergedEditsTest, AnEditedDateCanBeUndoneAndRedoneThoughThePortalStoresOnlyTheDay) {
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    const auto shootDate = photo->ShootDate();
    // The old date has a time, and the new one doesn't.
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date()));
    const std::optional edited(DateTime(2020, 5, 17));
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, FieldDef::CameraShotDate, edited));
    SyncBothWays();
    ASSERT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");

    // The undo arrives on the portal, but the program gets no answer.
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
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    // Somebody deletes the city on the web site, and enters another one later.
    for (const QString city : {"", "Oslo"}) {
        EditOnWebSite(*photo, {{"city", city}});
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*photo, "city").toString(), city);
        EXPECT_EQ(photo->City(), city);
    }
}

TEST_F(MergedEditsTest, AnUndoReplacesTheDefaultWithWhichThePortalHasFilledAnEmptiedField) {
    const auto photo = AddPhoto();
    photo->SetCreditLine("J. Lindqvist");
    Upload({photo});
    SyncBothWays();
    EditField(photo, FieldDef::CreditLine, "");
    // The portal fills the emptied field with its default: the user's name. But the program doesn't get this answer.
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    StopFaults();
    ASSERT_EQ(GetPortalValue(*photo, "credit_line"), "Jonas Lindqvist");
    Dbs::UndoHandler().Undo();
    SyncBothWays();
    EXPECT_EQ(photo->CreditLine(), "J. Lindqvist");
    EXPECT_EQ(GetPortalValue(*photo, "credit_line"), "J. Lindqvist");
}

} // namespace
} // namespace Velmora
