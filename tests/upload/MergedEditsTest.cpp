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

    /// Returns a file in which the portal also finds the copyright "© Jonas" and the keyword "whale".
    static QByteArray MakeFileWithCityCopyrightAndKeyword() {
        return MakeXmpPacket("photoshop:City='Bergen'><dc:rights><rdf:Alt><rdf:li>© Jonas</rdf:li></rdf:Alt>"
                             "</dc:rights><dc:subject><rdf:Bag><rdf:li>whale</rdf:li></rdf:Bag></dc:subject>");
    }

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

    /// Makes the program send only keywords of the agency's vocabulary, and adds a photo with one of them, "sunset".
    /// The photo also has the usual keywords, such as "rope". The portal never gets these, so its answers never list
    /// them.
    std::shared_ptr<Asset> AddPhotoWithUnlistedKeywords(const QByteArray& file = "photo") {
        constexpr qint32 SunsetID = 100;
        Dbs::Options().Set(Switch::OnlySendCVTerms, true);
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(SunsetID, "sunset"));
        const auto photo = AddPhoto(file);
        photo->Change([](AssetFields& f) { f.TermRefs.Add(SunsetID); });
        return photo;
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

    /// Runs two syncs. Each sync first sends the edits of this program, and then gets the portal's changes. If the
    /// first sync accepts a change by mistake, the second one sends it to the portal, where the test finds it.
    static void SyncTwice() {
        SyncBothWays();
        SyncBothWays();
    }

    void WaitUntilFileIsRead() {
        WaitMinutes(1);
        GetPortal()->ProcessDueFilesAndReviews();
    }

    /// Lets two seconds pass, so that the next edit is clearly later than all before it. The program compares some
    /// times only by their whole seconds.
    static void WaitBeforeLaterEdit() { WaitSeconds(2); }

    /// Holds back the answer to the next write of a photo. The request before it only asks for the portal's changes.
    void HoldAnswerToWrite(const Asset& photo) { HoldNthAnswer(2, GetContributionPath(photo)); }

    /// Gives this fault to all further writes of a photo. The request before them only asks for the portal's changes,
    /// and succeeds.
    void FailWrites(const Asset& photo, ServiceFault fault) {
        constexpr int FirstWrite = 2, Always = 100;
        agency_.InjectFault(FirstWrite, fault, GetContributionPath(photo), Always);
    }

    /// From now on, the portal stores all edits of a photo, but answers each write with an error. So the program
    /// doesn't know that the edits have arrived.
    void LoseAnswersToWrites(const Asset& photo) { FailWrites(photo, ServiceFault::UnavailableAfterWork); }

    /// The portal will receive the next file of an asset. But its answer is lost, so the program doesn't know that.
    void LoseAnswerToNextFile(const Asset& asset) {
        agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + asset.KRTID() + "/complete");
    }

    /// Submits an asset from another computer. The reviewers send it back at once, so it can be edited again.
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

TEST_F(MergedEditsTest, EmptyFieldsGetTheTextsThatThePortalFindsInTheFile) {
    // After an upload, the portal reads the texts in the photo's file, and fills empty fields with them. The program
    // must accept that. But this photo already has keywords, so the one in the file must not change them.
    const QByteArray file = MakeFileWithCityCopyrightAndKeyword();
    const auto photo = AddUploadedPhoto(file);
    const QStringList keywords = GetKeywords(*photo);
    const auto syncAndCheckTexts = [&] {
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*photo, "city"), "Bergen");
        EXPECT_EQ(GetPortalValue(*photo, "copyright"), "© Jonas");
        EXPECT_EQ(photo->Copyright(), "© Jonas");
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(keywords));
    };
    syncAndCheckTexts();

    // The user replaces the file. The portal finds the same texts in the new one.
    ReplaceFile(*photo, file + "again");
    SubmitOnce(photo);
    SCOPED_TRACE("after another file was submitted");
    syncAndCheckTexts();
}

TEST_F(MergedEditsTest, ACityThatIsDeletedBeforeTheUploadIsNotFilledFromTheFile) {
    // After an upload, the portal reads the texts in the photo's file, and fills empty fields with them. But the user
    // has deleted the city of this photo, so the program must delete it on the portal, too. The copyright was always
    // empty, so that of the file may stay.
    const QByteArray file = MakeFileWithCityCopyrightAndKeyword();
    const auto photo = AddWithDeletedCity(BatchType::Photo, file);
    Upload({photo});
    const auto syncAndCheckTexts = [&] {
        SyncBothWays();
        EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
        EXPECT_EQ(photo->City(), "");
        EXPECT_EQ(GetPortalValue(*photo, "copyright"), "© Jonas");
    };
    syncAndCheckTexts();

    // The user replaces the file. The portal finds the same texts in the new one.
    ReplaceFile(*photo, file + "again");
    SubmitOnce(photo);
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
    // The portal reads the file 20 seconds after it has received it, and fills the empty city with the one that it
    // finds there. But the user has deleted the city of this photo, so the program must delete it on the portal, too.
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddWithDeletedCity(BatchType::Photo, MakeFileWithCity());
    Upload({photo});
    WaitUntilFileIsRead();

    // After an edit on the web site, a sync gets all fields of the photo. If the portal still had the city, it would
    // come back here, too.
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncTwice();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn");
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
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
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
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
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, TextsOfANewFileDoNotCountAsEditsOnTheWebSiteIfTheAnswerToItsUploadIsLost) {
    // The user has deleted the city of an asset, and now submits a new file that contains one. The portal receives and
    // reads this file, and fills in the city. But its answer is lost, so the program doesn't know that. When it finds
    // the city on the portal, it must not take it for somebody's edit on the web site, which it would keep. The same
    // applies to the title of a video, which the portal replaces, too.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddWithDeletedCity(type, "file");
        const QString title = asset->Title();
        UploadWithoutSubmitting({asset});

        ReplaceFile(*asset, MakeFileWithCity());
        LoseAnswerToNextFile(*asset);
        SubmitOnce(asset);
        EXPECT_NE(agency_.GetRequestHitByInjectedFault(), "") << "no answer was lost";
        EXPECT_EQ(GetTitleOnPortal(*asset), title) << "the portal's title has replaced the user's";
        EXPECT_FALSE(PortalHasCity(*asset)) << "the city of the file counts as an edit on the web site";
    }
}

TEST_F(MergedEditsTest, ADeletedCityIsNotFilledFromANewFileThatIsSentDuringASync) {
    // Before the program sends a new file, it marks the photo. The mark says that the portal's texts may come from this
    // file, so the user's deletions win over them. The answer to an older write would remove the mark. So while a sync
    // waits for such an answer, an upload must not send the new file.
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    // The user deletes the city, and chooses a new file that contains one.
    DeleteCity(photo);
    ReplaceFile(*photo, MakeFileWithCity());

    // A sync sends the deletion to the portal, and waits for the answer.
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, true); });
    HoldAnswerToWrite(*photo);
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    ASSERT_THAT(GetHeldRequest().toStdString(), testing::StartsWith("PUT"));

    // Meanwhile, the user starts an upload.
    SetSubmitAfterUpload(true);
    Queue({photo});
    LoseAnswerToNextFile(*photo);
    const int requestsBefore = CountFileRequests();
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_));
    EXPECT_EQ(CountFileRequests(), requestsBefore) << "the upload sends the new file before the sync has its answer";

    // Now the sync gets its answer, and then the upload sends the file. The answer to that is lost. So only the mark
    // tells the program that the portal's city comes from this file.
    FinishUpload();
    ASSERT_TRUE(Finishes(sync));
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the new file";
}

TEST_F(MergedEditsTest, TextsOfASubmissionFromAnotherComputerReplaceThoseOfAnUploadThatWasCancelled) {
    // When the portal reads a new video, it replaces the title, the description and the keywords. Nobody has chosen
    // these texts, so the program would replace them with its own again. But here, somebody submits the video from
    // another computer, and so approves the portal's texts. Now they must replace those of this program, except for
    // edits that the portal doesn't have yet.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const QString unsentCity : {"", "Bergen"}) {
        SCOPED_TRACE(unsentCity.isEmpty() ? "without unsent edits"
                                          : "the user has entered a city that is not sent yet");
        // The program sends the video and its texts. But the upload is cancelled before the portal has read the video.
        const auto video = AddToNewBatch(BatchType::Video, "file");
        UploadAndCancelBeforeFileIsRead(video);
        ReplaceKeyword(video, "sky", "dolphin");
        SyncBothWays();
        ASSERT_THAT(GetKeywords(GetFromPortal(*video)), testing::Contains("dolphin"));
        if (!unsentCity.isEmpty())
            EditField(video, FieldDef::City, unsentCity);

        // Now the portal reads the video, and deletes all keywords. On the other computer, somebody enters a title and
        // a keyword, and submits the video. After the reviewers have sent it back, somebody edits the description, too.
        WaitUntilFileIsRead();
        EditOnWebSite(*video, {{"headline", "Harbor at dawn"}}, {.added = {"whale"}});
        SubmitElsewhereAndRequestRevision(*video);
        EditOnWebSite(*video, {{"caption", "Polished"}});

        // This sync is the first one since then, so the program gets all these changes together.
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*video), "Harbor at dawn") << "the sync has sent the title of the cancelled upload";
        EXPECT_EQ(GetPortalValue(*video, "caption"), "Polished");
        EXPECT_THAT(GetKeywords(GetFromPortal(*video)), testing::ElementsAre("whale"));
        EXPECT_EQ(video->Title(), "Harbor at dawn");
        EXPECT_THAT(GetKeywords(*video), testing::ElementsAre("whale"));
        EXPECT_EQ(GetPortalValue(*video, "city").toString(), unsentCity) << "the user's unsent edit is lost";
    }
}

TEST_F(MergedEditsTest, AVideoFromAnotherComputerIsNotSubmittedWithTheTextsOfItsCamera) {
    // Another computer has uploaded a video, and cancelled the upload before the portal had read the file. A sync
    // brings the video here. When the portal reads the file, it replaces the title, the description and the keywords.
    // Nobody has chosen these texts, so the program must submit those that the sync has found.
    GetPortal()->options.overwritesVideoTexts = true;
    GetPortal()->options.fillsEmptyVideoTexts = true;

    const struct {
        const char* name;
        bool isFileRead = true;
        bool changesKeyword = false;
        bool syncsAgain = false;
    } cases[] = {
        {.name = "the portal hasn't read the file yet", .isFileRead = false},
        {.name = "the portal has read the file"},
        {.name = "another sync follows", .syncsAgain = true},
        {.name = "the user replaces a keyword", .changesKeyword = true},
        {.name = "another sync sends the replaced keyword", .changesKeyword = true, .syncsAgain = true},
    };

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto uploaded = AddToNewBatch(BatchType::Video, "file");
        uploaded->SetCity("Bergen");
        UploadAndCancelBeforeFileIsRead(uploaded);
        // Forget the video, so that the sync adds it like one of another computer.
        Dbs::Assets().Remove(uploaded);
        Sync();
        const auto video = Dbs::Assets().GetForKRTID(uploaded->KRTID());
        ASSERT_TRUE(video);
        if (c.isFileRead) {
            WaitUntilFileIsRead();
            EditOnWebSite(*video, {{"city", "Oslo"}});
        }
        if (c.changesKeyword)
            ReplaceKeyword(video, "sky", "dolphin");
        const QStringList keywords = GetKeywords(*video);
        if (c.syncsAgain)
            SyncTwice();

        SubmitOnce(video);
        EXPECT_EQ(GetTitleOnPortal(*video), uploaded->Title());
        EXPECT_EQ(GetPortalValue(*video, "caption"), uploaded->Description());
        EXPECT_THAT(GetKeywords(GetFromPortal(*video)), UnorderedElementsAreArray(keywords));
        if (c.isFileRead)
            EXPECT_EQ(GetPortalValue(*video, "city"), "Oslo") << "the edit on the web site is lost";
    }
}

TEST_F(MergedEditsTest, AVideoWhoseDescriptionComesFromTheCameraIsSubmittedWithTheTitleOfTheUser) {
    // As above, but the user has kept the description that the program had found in the file. So the portal replaces
    // only the title and the keywords.
    GetPortal()->options.overwritesVideoTexts = true;
    const auto uploaded = AddToNewBatch(BatchType::Video, "file");
    uploaded->SetDescription("Recorded by the camera");
    UploadAndCancelBeforeFileIsRead(uploaded);
    Dbs::Assets().Remove(uploaded);
    Sync();
    const auto video = Dbs::Assets().GetForKRTID(uploaded->KRTID());
    ASSERT_TRUE(video);
    WaitUntilFileIsRead();
    Sync();
    SubmitOnce(video);
    EXPECT_EQ(GetTitleOnPortal(*video), uploaded->Title());
}

TEST_F(MergedEditsTest, TextsFromTheWebSiteReplaceThoseThatASyncHasFoundBeforeAVideoWasRead) {
    // A sync brings a video of another computer here while the portal still reads the file. Later, somebody edits the
    // texts on the web site. They differ from those here, but they don't come from the camera.
    GetPortal()->options.readDelaySeconds = 60;
    const auto uploaded = AddToNewBatch(BatchType::Video, "file");
    UploadAndCancelBeforeFileIsRead(uploaded);
    Dbs::Assets().Remove(uploaded);
    Sync();
    const auto video = Dbs::Assets().GetForKRTID(uploaded->KRTID());
    ASSERT_TRUE(video);
    WaitUntilFileIsRead();
    EditOnWebSite(*video, {{"headline", "Harbor at dawn"}, {"caption", "Polished"}});

    SyncTwice();
    EXPECT_EQ(video->Title(), "Harbor at dawn");
    SubmitOnce(video);
    EXPECT_EQ(GetTitleOnPortal(*video), "Harbor at dawn");
    EXPECT_EQ(GetPortalValue(*video, "caption"), "Polished");
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteIsSubmittedWithTheFirstKeywordsOfAVideo) {
    // A sync brings a video without keywords here while the portal still reads the file. Somebody edits the title on
    // the web site, and the user adds the first keywords here. The portal can't have these keywords yet, so their
    // absence doesn't mean that the title comes from the camera.
    const auto uploaded = AddToNewBatch(BatchType::Video, "file");
    UploadAndCancelBeforeFileIsRead(uploaded);
    EditOnWebSite(*uploaded, {}, {.removed = GetKeywords(*uploaded)});
    Dbs::Assets().Remove(uploaded);
    Sync();
    const auto video = Dbs::Assets().GetForKRTID(uploaded->KRTID());
    ASSERT_TRUE(video);
    ASSERT_THAT(GetKeywords(*video), testing::IsEmpty());
    WaitUntilFileIsRead();
    EditOnWebSite(*video, {{"headline", "Harbor at dawn"}});

    const UndoAssetTagTerms::Edit edit{.termsToAdd = uploaded->TermRefs().IDs};
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(Assets{video}, edit));
    SubmitOnce(video);
    EXPECT_EQ(GetTitleOnPortal(*video), "Harbor at dawn");
}

TEST_F(MergedEditsTest, ADeletedCityIsReplacedByTheOneThatAnotherComputerHasSubmittedSince) {
    // The portal may find a city in an asset's file. So if the user has deleted the city, the program deletes any city
    // that appears on the portal until it knows that the portal has read the file. But if somebody has submitted a city
    // from another computer, that is a person's choice, and newer than the deletion. Then the city must stay.
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddWithDeletedCity(type, "file without a city");
        // After this, the program doesn't know whether the portal has read the file.
        UploadAndCancelBeforeFileIsRead(asset);
        WaitUntilFileIsRead();
        EditOnWebSite(*asset, {{"city", "Oslo"}});
        SubmitElsewhereAndRequestRevision(*asset);
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*asset, "city"), "Oslo") << "the sync has deleted the submitted city";
        EXPECT_EQ(asset->City(), "Oslo");
    }
}

TEST_F(MergedEditsTest, ACityThatIsDeletedOnTheWebSiteIsNotFilledFromANewFile) {
    // When the portal reads a new file, it fills an empty city with the one in the file. But here, somebody has deleted
    // the city on the web site. The program must remember that, and delete the city of the new file on the portal.
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        asset->SetCity("Bergen");
        UploadWithoutSubmitting({asset});
        SyncBothWays();
        EditOnWebSite(*asset, {{"city", ""}});
        SyncBothWays();
        ASSERT_EQ(asset->City(), "") << "the program doesn't know of the deletion";

        ReplaceFile(*asset, MakeFileWithCity());
        SubmitOnce(asset);
        EXPECT_FALSE(PortalHasCity(*asset)) << "the portal still has the city of the new file";
    }
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteAndADeletedCitySurviveACancelledUpload) {
    // The user has deleted the city of a photo, but its file contains one. The upload is cancelled before the portal
    // reads the file and fills in this city.
    const auto photo = AddWithDeletedCity(BatchType::Photo, MakeFileWithCity());
    UploadAndCancelBeforeFileIsRead(photo);
    // Then somebody edits the title on the web site.
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();

    // Now the portal reads the file. So the program has to send the empty city again before it submits the photo. It
    // must not send its old title with it.
    WaitUntilFileIsRead();
    SubmitOnce(photo);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn") << "the edit on the web site is lost";
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
}

TEST_F(MergedEditsTest, ADeletedCityStaysEmptyThoughThePortalReadsTheFileWhileATitleIsSent) {
    // The user has deleted the city of a photo, but its file contains one. The portal reads the file just when the
    // program sends a new title. So the portal's answer suddenly contains a city. The program must not accept this
    // city, but delete it on the portal.
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered ? "the write is answered" : "the answer to the write is lost");
        // At first, the portal doesn't read the file.
        GetPortal()->options = {.readDelaySeconds = 60};
        const auto photo = AddPhoto(MakeFileWithCity());
        photo->SetCity("Bergen");
        Upload({photo});
        DeleteCity(photo);
        SyncBothWays();

        // Now the portal reads the file as soon as the program sends something.
        GetPortal()->options.readsDuringWrites = true;
        EditTitle(photo, "Quay");
        if (!isAnswered)
            LoseAnswersToWrites(*photo);
        WaitFor(CatchFailure(AssetMetadataWriter::PushToPortalAsync(photo, {})));
        StopFaults();

        SyncTwice();
        EXPECT_EQ(photo->City(), "");
        EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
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
    // The user edits the title and a keyword, and then undoes both edits. By then, the portal may have received the
    // edits. If its answer was lost, the program doesn't even know that. In each case, the portal must have the old
    // values in the end.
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

        // The user undoes both edits, and somebody edits the description on the web site.
        Dbs::UndoHandler().Undo();
        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"caption", "Polished"}});
        SyncBothWays();
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
        EXPECT_EQ(photo->Title(), "Harbor");
        EXPECT_EQ(photo->Description(), "Polished");

        // The user enters a city, and the next sync sends it. It must not send the undone edits with it.
        EditField(photo, FieldDef::City, "Bergen");
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor");
        EXPECT_EQ(GetPortalValue(*photo, "caption"), "Polished");
        EXPECT_EQ(GetPortalValue(*photo, "city"), "Bergen");
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(keywords));
    }
}

TEST_F(MergedEditsTest, AnUndoDoesNotReplaceALaterTitleFromTheWebSite) {
    // The program sends a title, but gets no proper answer. So it doesn't know whether the portal has this title when
    // the user undoes the edit. In both cases, a title that somebody enters on the web site afterwards must win.
    const struct {
        const char* name;
        ServiceFault fault;
    } cases[] = {{.name = "the title never arrived", .fault = ServiceFault::Unavailable},
                 {.name = "only the answer was lost", .fault = ServiceFault::UnavailableAfterWork}};

    for (const auto& [name, fault] : cases) {
        SCOPED_TRACE(name);
        const auto photo = AddUploadedPhoto();
        SyncBothWays();
        EditTitle(photo, "Rash");
        FailWrites(*photo, fault);
        SyncBothWays();
        StopFaults();

        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
        SyncBothWays();
        EXPECT_EQ(GetTitleOnPortal(*photo), "Harbor at dawn") << "the undo has replaced the title of the web site";
        EXPECT_EQ(photo->Title(), "Harbor at dawn");
    }
}

TEST_F(MergedEditsTest, AnUndoNeverReplacesATitleThatAnotherComputerHasSubmitted) {
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    EditTitle(photo, "Rash");
    SyncBothWays();
    // Somebody corrects this title on the web site, and another computer submits the photo.
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SubmitFromAnotherComputer(*photo);
    SyncBothWays();
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted);
    // A submitted photo can't be edited, so an undo can't change it either. But after a review, it can.
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    SyncBothWays();
    ASSERT_EQ(photo->Status(), AssetStatus::Revise);
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(photo->Title(), "Harbor at dawn")
        << "Ctrl+Z has brought back the title from before the user's own edit, although that edit is no longer there";
}

TEST_F(MergedEditsTest, AShootDateKeepsItsTimeThoughThePortalStoresOnlyTheDay) {
    // The portal returns only the day of the date that it got. The program must not take that for somebody's edit on
    // the web site. Otherwise it would delete the time here, and clear the undo list.
    const auto other = AddPhoto(), photo = AddPhoto();
    const auto shootDate = photo->ShootDate();
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date())) << "the date has no time";
    // Put an edit of another photo on the undo list. It must stay there.
    EditTitle(other, "Quay");
    Upload({photo});
    SubmitOnce(photo);
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the program has cleared the undo list";
    Sync();
    EXPECT_EQ(photo->ShootDate(), shootDate);
}

TEST_F(MergedEditsTest, ATitleFromTheWebSiteThatASyncReadsDuringAWriteIsNotSentBack) {
    // The program sends the title "Quay". Before it gets the answer, a sync finds "Polished" on the portal, which
    // somebody has entered on the web site. The program must not take "Polished" for a newer edit of its own user: it
    // would send it, and so replace titles that are entered on the web site later.
    const auto photo = AddUploadedPhoto();
    EditTitle(photo, "Quay");
    HoldAnswerToWrite(*photo);
    auto push = AssetMetadataWriter::PushToPortalAsync(photo, {});
    ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().startsWith("PUT"); }));

    WaitBeforeLaterEdit();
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
    WaitBeforeLaterEdit();
    EditTitle(photo, "Newer");
    // The portal isn't available, so this sync can't send the title.
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    SyncBothWays();
    StopFaults();
    // An edit of the description on the web site makes the portal's record newer than the title that the user entered.
    // But the title in this record is still the old one, and must not win.
    WaitBeforeLaterEdit();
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
    // The portal answers all requests about a photo with an empty JSON object. That must not empty the photo's fields.
    // It must not count as somebody's edit either, because the program would then clear the undo list.
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    // This edit is the only entry of the undo list. The next sync tries to send it.
    ReplaceKeyword(photo, "rope", "pier");
    FailAllRequests(ServiceFault::EmptyObject, GetContributionPath(*photo));
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the program has cleared the undo list";
}

TEST_F(MergedEditsTest, AKeywordThatThePortalNeverListsCanBeRemovedAndBroughtBack) {
    // The portal never lists some of this photo's keywords, such as "rope". The program remembers which ones. Otherwise
    // it would think that somebody has deleted them on the web site, and would delete them here, too.
    const auto photo = AddPhotoWithUnlistedKeywords();
    const QStringList keywords = GetKeywords(*photo);
    ASSERT_TRUE(keywords.contains("rope"));
    Upload({photo});

    // The user removes "rope", and undoes this. The program must still remember that the portal doesn't list it.
    ReplaceKeyword(photo, "rope", "pier");
    Dbs::UndoHandler().Undo();
    // After an edit on the web site, the next sync gets all fields of the photo, with the portal's list of keywords.
    EditOnWebSite(*photo, {{"caption", "Polished"}});
    SyncBothWays();
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords))
        << "the sync has deleted keywords that the portal doesn't list";
}

TEST_F(MergedEditsTest, KeywordsThatThePortalNeverListsStayWhenItReadsTheFileDuringAWrite) {
    // The portal never lists some of this photo's keywords, such as "rope". That must not count as their deletion, not
    // even if the program has to merge an answer in which the portal has changed another field.
    const auto photo = AddPhotoWithUnlistedKeywords(MakeFileWithCity());
    photo->SetCity("Bergen");
    // At first, the portal doesn't read the photo's file.
    GetPortal()->options.readDelaySeconds = 60;
    Upload({photo});

    // The user deletes the city, and also edits the keywords, so that the next sync sends both.
    DeleteCity(photo);
    ReplaceKeyword(photo, "rope", "pier");
    const QStringList keywords = GetKeywords(*photo);
    // During this write, the portal reads the file, and fills in the city again. So the program must merge the answer,
    // and delete the city once more.
    GetPortal()->options.readsDuringWrites = true;
    SyncBothWays();
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords))
        << "the sync has deleted keywords that the portal doesn't list";
    EXPECT_FALSE(PortalHasCity(*photo)) << "the portal still has the city of the file";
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
    // The portal stores only the day of a date, without the time. If the answer to a write is lost, the program later
    // finds this day on the portal. It must recognise the date that it has sent itself. If it took the day for
    // somebody's edit, it would clear the undo list, and the redo would do nothing.
    const auto photo = AddUploadedPhoto();
    SyncBothWays();
    const auto oldDate = photo->ShootDate();
    ASSERT_NE(oldDate, DateTime::FromDate(oldDate->Date())) << "the date has no time";
    const std::optional newDate(DateTime(2020, 5, 17));
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, FieldDef::CameraShotDate, newDate));
    SyncBothWays();
    ASSERT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");

    // The user undoes this edit. The portal gets the old date, but its answer is lost.
    Dbs::UndoHandler().Undo();
    ASSERT_EQ(photo->ShootDate(), oldDate);
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    StopFaults();
    EXPECT_NE(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020") << "the portal hasn't got the old date";

    Dbs::UndoHandler().Redo();
    SyncBothWays();
    EXPECT_EQ(photo->ShootDate(), newDate) << "the redo has done nothing";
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
    // If the program sends an empty credit line, the portal fills it with a default: the name of the account's owner.
    constexpr const char* UsersText = "J. Lindqvist";
    constexpr const char* PortalDefault = "Jonas Lindqvist";
    const auto photo = AddPhoto();
    photo->SetCreditLine(UsersText);
    Upload({photo});
    SyncBothWays();
    // The user empties the credit line. The portal's answer is lost, so the program doesn't know of the default.
    EditField(photo, FieldDef::CreditLine, "");
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    StopFaults();
    ASSERT_EQ(GetPortalValue(*photo, "credit_line"), PortalDefault);

    // The user undoes this edit. When the next sync finds the default on the portal, the program must not treat it as
    // somebody's edit. Otherwise, the default would replace the restored text.
    Dbs::UndoHandler().Undo();
    SyncBothWays();
    EXPECT_EQ(photo->CreditLine(), UsersText);
    EXPECT_EQ(GetPortalValue(*photo, "credit_line"), UsersText);
}

} // namespace
} // namespace Velmora
