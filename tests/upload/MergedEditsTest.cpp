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
class MergedEditsTest : public UploadTest {
protected:
    MergedEditsTest() : UploadTest(AgencySite::Quarrin) { SetSubmitAfterUpload(false); }

    /// Returns a file in which the portal finds the city Bergen.
    static QByteArray MakeFileWithCity() { return MakeXmpPacket("photoshop:City='Bergen'>"); }

    std::shared_ptr<Asset> AddToNewBatch(BatchType type, const QByteArray& file) {
        return AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "Harbor", file);
    }

    std::shared_ptr<Asset> AddPhoto(const QByteArray& file = "photo") { return AddToNewBatch(BatchType::Photo, file); }

    std::shared_ptr<Asset> UploadPhoto(const QByteArray& file = "photo") {
        const auto photo = AddPhoto(file);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
        return photo;
    }

    void Submit(const std::shared_ptr<Asset>& photo) {
        SetSubmitAfterUpload(true);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    }

    /// Uploads an asset and cancels the upload before the portal has read the file. The file and the user's texts have
    /// arrived by then.
    void StopWhileFileIsRead(const std::shared_ptr<Asset>& asset) {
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
        GetPortal()->RunDueTasks();
    }

    /// The portal carries out all further writes of a photo, but the program gets no proper answer. The first request
    /// isn't affected: it only asks for the portal's changes.
    void LoseAnswersToWrites(const Asset& photo) {
        agency_.InjectFault(2, ServiceFault::UnavailableAfterWork, GetContributionPath(photo), 100);
    }

    /// Submits an asset from another computer. The reviewers send it back at once.
    void SubmitElsewhere(const Asset& asset) {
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
    const QByteArray file =
        MakeXmpPacket("photoshop:City='Bergen'><dc:rights><rdf:Alt><rdf:li>© Jonas</rdf:li></rdf:Alt>"
                      "</dc:rights><dc:subject><rdf:Bag><rdf:li>whale</rdf:li></rdf:Bag></dc:subject>");
    const auto untouched = UploadPhoto(file);
    const QStringList keywords = GetKeywords(*untouched);

    const auto emptied = AddPhoto(file);
    emptied->SetCity("Bergen");
    EditField(emptied, FieldDef::City, "");
    Upload({emptied});

    for (const bool isReplaced : {false, true}) {
        SCOPED_TRACE(isReplaced ? "after another file was submitted" : "after the upload");
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*untouched, "city"), "Bergen");
        EXPECT_EQ(GetPortalValue(*untouched, "copyright"), "© Jonas");
        EXPECT_EQ(untouched->Copyright(), "© Jonas");
        EXPECT_THAT(GetKeywords(GetFromPortal(*untouched)), UnorderedElementsAreArray(keywords));
        EXPECT_TRUE(GetPortalValue(*emptied, "city").isUndefined());
        EXPECT_EQ(emptied->City(), "");
        EXPECT_EQ(GetPortalValue(*emptied, "copyright"), "© Jonas");
        if (isReplaced)
            break;
        // The portal finds the same texts in the new file.
        for (const auto& photo : {untouched, emptied}) {
            ReplaceFile(*photo, file + "again");
            Submit(photo);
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
        EditField(photo, FieldDef::Title, title);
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
    const auto batch = UploadPhoto()->Batch();
    EditOnWebSite(*batch, {{"note", "All from one morning"}, {"brief_id", "12"}});
    const auto copy = std::make_shared<Batch>(*batch);
    copy->Change([](BatchFields& f) { f.Name = "Quay"; });
    copy->TrackEdit(*batch);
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
    const auto photo = UploadPhoto();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}, {"content_warnings", QJsonArray{"drugs"}}});
    Submit(photo);
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor at dawn");
    EXPECT_EQ(GetPortalValue(*photo, "content_warnings"), QJsonArray{"drugs"});
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
}

TEST_F(MergedEditsTest, AWebSiteTitleAndACityEmptiedBeforeTheUploadSurviveALateReadingOfTheFile) {
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    EditField(photo, FieldDef::City, "");
    Upload({photo});
    WaitSeconds(20);
    GetPortal()->RunDueTasks();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    SyncBothWays();
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor at dawn");
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
}

TEST_F(MergedEditsTest, AFieldThatIsEmptiedBeforeThePortalReadsTheFileStaysEmpty) {
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});
    EditField(photo, FieldDef::City, "");
    SyncBothWays();
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, AWebSiteTitleAndACityEmptiedAfterTheUploadSurviveALateReadingOfTheFile) {
    GetPortal()->options.readDelaySeconds = 20;
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    Upload({photo});
    EditField(photo, FieldDef::City, "");
    SyncBothWays();
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor at dawn");
    WaitSeconds(20);
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Harbor at dawn");
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, TextsOfAReplacementFileDoNotCountAsEditsWhenTheAnswerToItsUploadIsLost) {
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        asset->SetCity("Bergen");
        EditField(asset, FieldDef::City, "");
        Upload({asset});
        ReplaceFile(*asset, MakeFileWithCity());
        SetSubmitAfterUpload(true);
        agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + asset->KRTID() + "/complete");
        Submit(asset);
        EXPECT_NE(agency_.GetFaultyRequest(), "");
        EXPECT_EQ(GetPortalValue(*asset, "headline"), "Harbor");
        EXPECT_TRUE(GetPortalValue(*asset, "city").isUndefined());
        SetSubmitAfterUpload(false);
    }
}

TEST_F(MergedEditsTest, ASyncThatStillWritesForTheOldFileDoesNotLetTheNewFileFillAnEmptiedField) {
    const auto photo = AddPhoto();
    photo->SetCity("Bergen");
    Upload({photo});
    EditField(photo, FieldDef::City, "");
    ReplaceFile(*photo, MakeFileWithCity());
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, true); });
    // Hold the answer to the sync's write. The first request only asks for the portal's changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    ASSERT_THAT(GetHeldRequest().toStdString(), testing::StartsWith("PUT"));

    SetSubmitAfterUpload(true);
    Queue({photo});
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions/" + photo->KRTID() + "/complete");
    upload_ = StartUpload();
    // Let the upload run for a second while the sync still waits.
    RunUntil([&] { return upload_->isReady(); }, 1);
    FinishUpload();
    ASSERT_TRUE(Finishes(sync));
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
}

TEST_F(MergedEditsTest, AfterAStoppedUploadASubmissionFromAnotherComputerKeepsItsTexts) {
    GetPortal()->options.overwritesVideoTexts = true;
    for (const bool isEdited : {false, true}) {
        SCOPED_TRACE(isEdited ? "with a city that is not sent yet" : "without unsent edits");
        const auto video = AddToNewBatch(BatchType::Video, "file");
        StopWhileFileIsRead(video);
        ChangeKeywords(video, "dolphin", "sky");
        SyncBothWays();
        ASSERT_THAT(GetKeywords(GetFromPortal(*video)), testing::Contains("dolphin"));
        if (isEdited)
            EditField(video, FieldDef::City, "Bergen");

        WaitUntilFileIsRead();
        EditOnWebSite(*video, {{"headline", "Harbor at dawn"}}, {.added = {"whale"}});
        SubmitElsewhere(*video);
        EditOnWebSite(*video, {{"caption", "Polished"}});
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*video, "headline"), "Harbor at dawn");
        EXPECT_EQ(GetPortalValue(*video, "caption"), "Polished");
        // The portal has replaced the other keywords when it read the video.
        EXPECT_THAT(GetKeywords(GetFromPortal(*video)), testing::ElementsAre("whale"));
        EXPECT_EQ(video->Title(), "Harbor at dawn");
        EXPECT_THAT(GetKeywords(*video), testing::ElementsAre("whale"));
        EXPECT_EQ(GetPortalValue(*video, "city").toString(), isEdited ? "Bergen" : "");
    }
}

TEST_F(MergedEditsTest, AFieldEmptiedHereGetsTheValueThatAnotherComputerHasSubmittedSince) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddToNewBatch(type, "file");
        asset->SetCity("Bergen");
        EditField(asset, FieldDef::City, "");
        StopWhileFileIsRead(asset);
        WaitUntilFileIsRead();
        EditOnWebSite(*asset, {{"city", "Oslo"}});
        SubmitElsewhere(*asset);
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*asset, "city"), "Oslo");
        EXPECT_EQ(asset->City(), "Oslo");
    }
}

TEST_F(MergedEditsTest, AFieldEmptiedOnTheWebSiteIsNotFilledFromAReplacementFile) {
    GetPortal()->options.overwritesVideoTexts = true;
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        SetSubmitAfterUpload(false);
        const auto asset = AddToNewBatch(type, "file");
        asset->SetCity("Bergen");
        Upload({asset});
        SyncBothWays();
        EditOnWebSite(*asset, {{"city", ""}});
        SyncBothWays();
        ASSERT_EQ(asset->City(), "");
        ReplaceFile(*asset, MakeFileWithCity());
        Submit(asset);
        EXPECT_TRUE(GetPortalValue(*asset, "city").isUndefined());
    }
}

TEST_F(MergedEditsTest, AWebSiteTitleAndAnEmptiedCitySurviveAStoppedUpload) {
    const auto photo = AddPhoto(MakeFileWithCity());
    photo->SetCity("Bergen");
    EditField(photo, FieldDef::City, "");
    StopWhileFileIsRead(photo);
    EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
    SyncBothWays();
    WaitUntilFileIsRead();
    Submit(photo);
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor at dawn");
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
}

TEST_F(MergedEditsTest, AnEmptiedFieldStaysEmptyWhenThePortalReadsTheFileDuringTheNextWrite) {
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered ? "the write is answered" : "the answer to the write is lost");
        GetPortal()->options = {.readDelaySeconds = 60};
        const auto photo = AddPhoto(MakeFileWithCity());
        photo->SetCity("Bergen");
        Upload({photo});
        EditField(photo, FieldDef::City, "");
        SyncBothWays();
        EditField(photo, FieldDef::Title, "Quay");
        GetPortal()->options.readsDuringWrites = true;
        if (!isAnswered)
            LoseAnswersToWrites(*photo);
        WaitFor(CatchFailure(AssetMetadataWriter::PushAsync(photo, {})));
        agency_.ClearAnswersAndFaults();
        SyncBothWays();
        SyncBothWays();
        EXPECT_EQ(photo->City(), "");
        EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
        EXPECT_EQ(GetPortalValue(*photo, "headline"), "Quay");
    }
}

TEST_F(MergedEditsTest, ABoxThatThePortalTicksInANewContributionIsUntickedByTheUpload) {
    const auto photo = AddPhoto();
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    GetPortal()->Contribution(photo->KRTID()).fields["exclusive_to_quarrin"] = true;
    FinishUpload();
    EXPECT_EQ(GetPortalValue(*photo, "exclusive_to_quarrin"), false);
    EXPECT_FALSE(photo->ExclusiveToQuarrin());
}

TEST_F(MergedEditsTest, AnEditSentJustBeforeAKillCanStillBeTakenBack) {
    const QUuid id = UploadPhoto()->ID();
    EditField(Dbs::Assets()[id], FieldDef::City, "Bergen");
    Save();
    SyncBothWays();
    RestartWithoutSaving();
    const auto photo = Dbs::Assets()[id];
    EditField(photo, FieldDef::City, "");
    SyncBothWays();
    EXPECT_EQ(photo->City(), "");
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
}

TEST_F(MergedEditsTest, AfterAnUndoThePortalHasTheOldValuesAndTheEditsOfItsWebSite) {
    enum Delivery { NotSent, SentWithoutAnswer, SentAndAnswered };

    for (const Delivery delivery : {NotSent, SentWithoutAnswer, SentAndAnswered}) {
        SCOPED_TRACE((std::array{"not sent", "sent without an answer", "sent and answered"}[delivery]));
        const auto photo = UploadPhoto();
        SyncBothWays();
        const QStringList keywords = GetKeywords(*photo);
        EditField(photo, FieldDef::Title, "Rash");
        ChangeKeywords(photo, "pier", "rope");
        if (delivery == SentWithoutAnswer)
            LoseAnswersToWrites(*photo);
        if (delivery != NotSent)
            SyncBothWays();
        agency_.ClearAnswersAndFaults();
        EXPECT_EQ(GetPortalValue(*photo, "headline"), delivery == NotSent ? "Harbor" : "Rash");
        Dbs::UndoHandler().Undo();
        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"caption", "Polished"}});
        SyncBothWays();
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
        EXPECT_EQ(photo->Title(), "Harbor");
        EXPECT_EQ(photo->Description(), "Polished");
        EditField(photo, FieldDef::City, "Bergen");
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor");
        EXPECT_EQ(GetPortalValue(*photo, "caption"), "Polished");
        EXPECT_EQ(GetPortalValue(*photo, "city"), "Bergen");
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(keywords));
    }
}

TEST_F(MergedEditsTest, AnUndoneEditDoesNotReplaceALaterEditOnTheWebSite) {
    for (const ServiceFault fault : {ServiceFault::Unavailable, ServiceFault::UnavailableAfterWork}) {
        SCOPED_TRACE(fault == ServiceFault::Unavailable ? "the edit never arrived" : "only the answer was lost");
        const auto photo = UploadPhoto();
        SyncBothWays();
        EditField(photo, FieldDef::Title, "Rash");
        // The first request only asks for the portal's changes.
        agency_.InjectFault(2, fault, GetContributionPath(*photo), 100);
        SyncBothWays();
        agency_.ClearAnswersAndFaults();
        Dbs::UndoHandler().Undo();
        EditOnWebSite(*photo, {{"headline", "Harbor at dawn"}});
        SyncBothWays();
        EXPECT_EQ(GetPortalValue(*photo, "headline"), "Harbor at dawn");
        EXPECT_EQ(photo->Title(), "Harbor at dawn");
    }
}

TEST_F(MergedEditsTest, AShootDateKeepsItsTimeThoughThePortalStoresOnlyTheDay) {
    const auto edited = AddPhoto(), photo = AddPhoto();
    const auto shootDate = photo->ShootDate();
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date()));
    EditField(edited, FieldDef::Title, "Quay");
    Upload({photo});
    Submit(photo);
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1)
        << "the day without a time counts as an edit of the web site, which clears the undo list";
    Sync();
    EXPECT_EQ(photo->ShootDate(), shootDate);
}

TEST_F(MergedEditsTest, AWebSiteEditThatASyncReadsDuringAWriteIsNotSentBackAsOurs) {
    const auto photo = UploadPhoto();
    EditField(photo, FieldDef::Title, "Quay");
    // Hold the answer to the write. The first request only asks for the portal's changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    auto push = AssetMetadataWriter::PushAsync(photo, {});
    ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().startsWith("PUT"); }));
    WaitSeconds(2);
    EditOnWebSite(*photo, {{"headline", "Polished"}});
    Sync();
    EditOnWebSite(*photo, {{"headline", "Polished again"}});
    agency_.SendHeldAnswers();
    WaitFor(std::move(push));
    SyncBothWays();
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Polished again");
    EXPECT_EQ(photo->Title(), "Polished again");
}

TEST_F(MergedEditsTest, AnEditThatCouldNotBeSentReplacesAnOlderEditOfTheWebSite) {
    const auto photo = UploadPhoto();
    EditOnWebSite(*photo, {{"headline", "Older"}});
    WaitSeconds(2);
    EditField(photo, FieldDef::Title, "Newer");
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    SyncBothWays();
    agency_.ClearAnswersAndFaults();
    WaitSeconds(2);
    EditOnWebSite(*photo, {{"caption", "Polished"}});
    SyncBothWays();
    EXPECT_EQ(photo->Title(), "Newer");
    EXPECT_EQ(GetPortalValue(*photo, "headline"), "Newer");
    EXPECT_EQ(photo->Description(), "Polished");
}

TEST_F(MergedEditsTest, AReleaseThatMissedTheSubmissionIsNoLongerUnsentOnceThePhotoIsOnSale) {
    const auto photo = UploadPhoto();
    SetSubmitAfterUpload(true);
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo) + "/submit"));
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    FinishUpload();
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(HasUnsentEdits(*photo));
    GetPortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Active);
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(MergedEditsTest, AnEmptyAnswerOfThePortalEmptiesNoField) {
    const auto photo = UploadPhoto();
    SyncBothWays();
    ChangeKeywords(photo, "pier", "rope");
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
    EditField(photo, FieldDef::City, "");
    ChangeKeywords(photo, "pier", "rope");
    const QStringList keywords = GetKeywords(*photo);
    GetPortal()->options.readsDuringWrites = true;
    SyncBothWays();
    EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(keywords));
    EXPECT_TRUE(GetPortalValue(*photo, "city").isUndefined());
}

TEST_F(MergedEditsTest, KeywordsAddedOrRemovedOnEitherSideChangeOnBoth) {
    for (const bool isSubmitted : {false, true}) {
        SCOPED_TRACE(isSubmitted ? "with a submission" : "with a sync");
        const auto photo = UploadPhoto();
        SyncBothWays();
        QStringList expected = GetKeywords(*photo);
        for (const char* removed : {"rope", "gull"})
            ASSERT_TRUE(expected.removeOne(removed));
        expected << "pier" << "whale";
        EditOnWebSite(*photo, {}, {.added = {"whale"}, .removed = {"gull"}});
        ChangeKeywords(photo, "pier", "rope");
        if (isSubmitted)
            Submit(photo);
        SyncBothWays();
        EXPECT_THAT(GetKeywords(GetFromPortal(*photo)), UnorderedElementsAreArray(expected));
        EXPECT_THAT(GetKeywords(*photo), UnorderedElementsAreArray(expected));
    }
}

TEST_F(MergedEditsTest, AnEditedDateCanBeUndoneAndRedoneThoughThePortalStoresOnlyTheDay) {
    const auto photo = UploadPhoto();
    SyncBothWays();
    const auto shootDate = photo->ShootDate();
    ASSERT_NE(shootDate, DateTime::FromDate(shootDate->Date()));
    const std::optional edited(DateTime(2020, 5, 17));
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{photo}, FieldDef::CameraShotDate, edited));
    SyncBothWays();
    ASSERT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");
    Dbs::UndoHandler().Undo();
    ASSERT_EQ(photo->ShootDate(), shootDate);
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    agency_.ClearAnswersAndFaults();
    EXPECT_NE(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");
    Dbs::UndoHandler().Redo();
    SyncBothWays();
    EXPECT_EQ(photo->ShootDate(), edited);
    EXPECT_EQ(GetPortalValue(*photo, "camera_shot_date"), "5/17/2020");
}

TEST_F(MergedEditsTest, AFieldEmptiedOnTheWebSiteBeforeTheFileIsReadCanBeFilledThereAgain) {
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

TEST_F(MergedEditsTest, UndoingAnEmptiedFieldReplacesTheDefaultThatThePortalHasSet) {
    const auto photo = AddPhoto();
    photo->SetCreditLine("J. Lindqvist");
    Upload({photo});
    SyncBothWays();
    EditField(photo, FieldDef::CreditLine, "");
    LoseAnswersToWrites(*photo);
    SyncBothWays();
    agency_.ClearAnswersAndFaults();
    ASSERT_EQ(GetPortalValue(*photo, "credit_line"), "Jonas Lindqvist");
    Dbs::UndoHandler().Undo();
    SyncBothWays();
    EXPECT_EQ(photo->CreditLine(), "J. Lindqvist");
    EXPECT_EQ(GetPortalValue(*photo, "credit_line"), "J. Lindqvist");
}

} // namespace
} // namespace Velmora
