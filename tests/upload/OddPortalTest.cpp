#include "StandIn/SampleVocabulary.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "runtime/Singleton.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

/// Tests a portal that accepts only a part of what it is sent, or answers late. In the end it must have everything, or
/// the user must be told what is missing.
class OddPortalTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    /// Edits an asset in the same way as the asset form.
    static void Edit(const std::shared_ptr<Asset>& asset, const std::function<void(Asset&)>& edit) {
        const auto copy = std::make_shared<Asset>(*asset);
        edit(*copy);
        copy->TrackEditForPortal(*asset);
        Dbs::Assets().AddOrUpdate(copy, true);
    }

    /// Sends the unsent edits of an asset to the portal. Throws if the portal refuses them.
    static void SendEdits(const std::shared_ptr<Asset>& asset) {
        WaitFor(AssetMetadataWriter::PushToPortalAsync(asset, {}));
    }

    /// Sends the unsent edits of an asset, which the portal refuses, and returns its reason.
    static QString SendRefusedEdits(const std::shared_ptr<Asset>& asset) {
        return GetMessage(WaitFor(CatchFailure(AssetMetadataWriter::PushToPortalAsync(asset, {}))));
    }

    /// Changes the agency's rule for a field. `flags` are those of FieldRestriction, such as ReadOnly.
    static void SetFieldRule(AssetAPIType type, FieldDef field, qint32 flags) {
        Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].Fields[field] = {flags}; });
    }

    /// Uploads an asset whose title the portal refuses, and then has its description edited on the web site. Once the
    /// user has corrected the title, the new description must be submitted with it. The asset also has a city and a
    /// frame size, which the portal may not accept.
    void ExpectWebSiteDescriptionAfterRefusedTitle(BatchType type) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        GetPortal()->options.refusedText = "cheap";
        const auto asset =
            AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "A cheap harbor", "file");
        asset->SetCity("Bergen");
        asset->SetFrameSize("1920 x 1080");
        if (type == BatchType::Video)
            asset->SetShotSpeed(1);
        UploadWithoutSubmitting({asset});
        EditOnWebSite(*asset, {{"caption", "Polished"}});
        EditTitle(asset, "A harbor");
        Submit({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetTitleOnPortal(*asset), "A harbor");
        EXPECT_EQ(GetFromPortal(*asset).fields["caption"].toString(), "Polished");
    }

    /// The number of keywords that AddAsset gives to each asset.
    static constexpr int KeywordCount = 10;

    int batchCount_ = 0;
};

class OddQuarrinPortalTest : public OddPortalTest {
protected:
    OddQuarrinPortalTest() : OddPortalTest(AgencySite::Quarrin) {}
};

TEST_F(OddQuarrinPortalTest, AFieldThatTheUserEmptiesIsEmptiedOnThePortal) {
    const auto photo = AddUploadedAsset("Harbor");
    const auto countWrites = [&] {
        return std::ranges::count(agency_.Requests(GetContributionPath(*photo)), "PUT", &AgencyRequest::method);
    };
    const auto writesBefore = countWrites();
    Edit(photo, [](Asset& a) {
        a.SetEventID("1234567");
        a.SetCity("Bergen");
        a.SetContentWarnings(AssetContentWarning::Blood);
    });
    SendEdits(photo);
    EXPECT_EQ(countWrites(), writesBefore + 1) << "the edit takes more than one write although it empties no field";
    EXPECT_EQ(GetFromPortal(*photo).fields["city"], "Bergen");

    Edit(photo, [](Asset& a) {
        a.SetEventID({});
        a.SetCity({});
        a.SetContentWarnings({});
        a.SetShootDate({});
    });
    SendEdits(photo);
    EXPECT_FALSE(HasUnsentEdits(*photo));
    for (const char* name : {"event_id", "city", "content_warnings", "camera_shot_date"})
        EXPECT_FALSE(GetFromPortal(*photo).fields.contains(name)) << name << " still has a value";
    EXPECT_EQ(GetFromPortal(*photo).fields["credit_line"], "Jonas Lindqvist")
        << "the portal loses the default of a field that the user has never edited";
}

TEST_F(OddQuarrinPortalTest, AFieldThatThePortalDoesNotEmptyGetsItsOldValueBack) {
    const auto photo = AddUploadedAsset("Harbor");
    Edit(photo, [](Asset& a) { a.SetCity("Bergen"); });
    SendEdits(photo);

    // The user deletes the city, but the portal ignores that. Its answer still contains the city.
    Edit(photo, [](Asset& a) { a.SetCity({}); });
    const QByteArray unchangedAnswer =
        R"({"id":")" + photo->KRTID().toUtf8()
        + R"(","city":"Bergen","status":"open","keywords":[{"term":"a","valid":false}]})";
    agency_.SetAnswer(GetContributionPath(*photo), AgencyAnswer::Json(unchangedAnswer));
    SendEdits(photo);
    EXPECT_FALSE(HasUnsentEdits(*photo)) << "the program would send the deletion again and again";
    EXPECT_EQ(GetFromPortal(*photo).fields["city"], "Bergen");
    SyncBothWays();
    EXPECT_EQ(photo->City(), "Bergen");
}

TEST_F(OddPortalTest, APhotoWithATitleThatThePortalRefusesIsNotSubmittedUntilTheUserCorrectsIt) {
    GetPortal()->options.refusedText = "cheap";
    const auto photo = AddUploadedAsset("A cheap harbor");
    // After each attempt, the history and an alert give the reason.
    const QString reason = "headline must not contain \"cheap\"";
    const auto expectReported = [&](const char* when) {
        EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr(reason.toStdString())) << when;
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1) << when;
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << when;
        EXPECT_TRUE(HasUnsentEdits(*photo)) << when;
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << when;
    };
    expectReported("after the upload");
    const auto isWrite = [](const AgencyRequest& request) { return request.method == "PUT"; };
    EXPECT_EQ(std::ranges::count_if(agency_.Requests(GetContributionPath(*photo)), isWrite), 2)
        << "after a second refusal, the title must not be sent again";

    Submit({photo});
    expectReported("after a submission");
    EXPECT_THAT(SendRefusedEdits(photo).toStdString(), HasSubstr(reason.toStdString()));
    Sync();
    EXPECT_EQ(photo->Title(), "A cheap harbor") << "a sync has deleted the refused title";

    EditTitle(photo, "A harbor");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "A harbor");
}

TEST_F(OddPortalTest, ADescriptionFromTheWebSiteIsSubmittedAfterThePortalHasRefusedATitle) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video})
        ExpectWebSiteDescriptionAfterRefusedTitle(type);
    // The agency's second brand has rules for these two fields of a video. But the program never sends them there, so
    // they always differ from the portal's. That must not count as unsent edits.
    SetFieldRule(AssetAPIType::LumbreVideo, FieldDef::FrameSize, 0);
    SetFieldRule(AssetAPIType::LumbreVideo, FieldDef::ShotSpeed, FieldRestriction::ReadOnly);
    ExpectWebSiteDescriptionAfterRefusedTitle(BatchType::Video);
}

TEST_F(OddQuarrinPortalTest, ADescriptionFromTheWebSiteIsSubmittedAlsoIfTheCityIsReadOnly) {
    // The photo has a city, but the portal doesn't accept it. That must not count as an unsent edit.
    SetFieldRule(AssetAPIType::QuarrinPhoto, FieldDef::City, FieldRestriction::ReadOnly);
    ExpectWebSiteDescriptionAfterRefusedTitle(BatchType::Photo);
}

TEST_F(OddPortalTest, AnIllustrationKeepsItsOldFilesOnThePortalUntilBothNewOnesCanBeSent) {
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    // An illustration has two files: a vector file and a raster file.
    drawing->Change([](AssetFields& f) { f.Raster = AssetRaster{"/gone/harbor.jpg", ComputeDigest("raster"), 6}; });
    WriteFile(drawing->LocalCopyRasterPath(), "raster");
    Upload({drawing});

    // The user replaces the vector file. The portal must then get both files again, but the raster file is gone.
    SendBackToRevise(*drawing);
    ReplaceFile(*drawing, "other vector");
    QFile::remove(drawing->LocalCopyRasterPath());
    EditTitle(drawing, "Quay");
    Submit({drawing});
    EXPECT_EQ(drawing->Status(), AssetStatus::ReadyResubmit) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*drawing), "vector") << "the portal's files don't belong together any more";
    EXPECT_EQ(GetFileOnPortal(*drawing, true), "raster");
}

TEST_F(OddPortalTest, AWithdrawnNominationIsSentWithoutWaitingForThePortalToReadTheFile) {
    GetPortal()->options.readDelaySeconds = 60;
    SetSubmitAfterUpload(false);
    // The user nominates the photo for the premium collection, and withdraws that before the upload.
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetTPlusNominated(true);
    Edit(photo, [](Asset& a) { a.SetTPlusNominated(false); });
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The portal nominates the photo by itself. So the upload must send the user's choice.
    GetPortal()->Contribution(photo->KRTID()).fields["nominate_for_tallisk_plus"] = true;
    FinishUpload();
    // While an upload waits for the portal, it asks every five seconds.
    constexpr qint64 PollPauseMs = 5'000;
    EXPECT_EQ(std::ranges::count(clock_.longPauses, PollPauseMs), 0)
        << "the upload waits until the portal has read the file";
    EXPECT_FALSE(HasUnsentEdits(*photo));
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).fields["nominate_for_tallisk_plus"], false);
}

TEST_F(OddPortalTest, ARefusedTitleIsReportedAlsoForAPhotoWithARelease) {
    GetPortal()->options.refusedText = "cheap";
    const auto photo = AddAsset(*AddBatch("One"), "A cheap harbor", "file");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    UploadWithoutSubmitting({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr("must not contain \"cheap\""));
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(OddPortalTest, TypedKeywordsAreLookedUpBeforeTheSubmission) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->Change([](AssetFields& f) {
        // The user has typed "beach", and the program has not looked it up in the agency's vocabulary yet.
        f.Keywords.Edit().Add("beach", true);
        // This keyword isn't in the vocabulary, but it must arrive, too.
        f.TermRefs.Add(Dbs::Terms().FindOrAddTerm("?")->ID());
    });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    QStringList sentKeywords;
    for (const QJsonValue keyword : GetFromPortal(*photo).fields["keywords"].toArray())
        sentKeywords << keyword["term"].toString();
    EXPECT_THAT(sentKeywords, testing::IsSupersetOf(QStringList{"beach", "?"}));
}

TEST_F(OddPortalTest, APhotoIsNotSubmittedIfATypedKeywordCannotBeLookedUp) {
    const auto photo = AddUploadedAsset("Quay");
    photo->Change([](AssetFields& f) { f.Keywords.Edit().Add("lake", true); });
    FailAllRequests(ServiceFault::Unavailable, "portal/api/keywords/lookup");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(),
                HasSubstr(Env::rsc(Phrase::KeywordNotLookedUp, "lake").toStdString()));
}

TEST_F(OddPortalTest, TheHistoryNamesTheKeywordsThatWereNotSubmitted) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    // "Crane" can mean a bird or a machine. The user has chosen one of them.
    const auto meanings = Lexicon::LookUp("crane", "en");
    ASSERT_GT(meanings.size(), 1U);
    photo->Change([&](AssetFields& f) {
        for (const char* text : {"beach", "crane", "qwzx", "bark"})
            f.Keywords.Edit().Add(text, true);
        f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(meanings[1].id, meanings[1].text))->ID());
    });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    // The agency doesn't know "qwzx". "Bark" has several meanings, and the user hasn't chosen one.
    EXPECT_TRUE(GetHistory().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << GetHistoryText();

    // The same keywords still have their English meanings after the user has chosen German for new ones.
    const auto later = AddAsset(*AddBatch("Two"), "Cranes", "other file");
    later->Change([&](AssetFields& f) {
        f.Keywords = photo->Keywords();
        f.TermRefs = photo->TermRefs();
    });
    Dbs::Options().Change([](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale("de"); });
    Upload({later});
    EXPECT_TRUE(GetHistory().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << GetHistoryText();
}

TEST_F(OddPortalTest, KeywordsKeepTheirMeaningWhenTheKeywordLanguageHasChanged) {
    // Install the vocabularies of two languages.
    const auto installVocabulary = [](const char* locale) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        WriteFile(Env::DataPathRuntime() + QStringLiteral("/tdata%1-1.data").arg(language.Index),
                  SampleVocabulary::MakeTermDataFile(SampleVocabulary::GetForLanguage(language), language));
    };
    installVocabulary("en");
    installVocabulary("de");
    Singleton<RuntimeItems>::Instance().ScanFolder();

    // The photo always has the same five keywords. The portal must get them in the chosen language.
    const QStringList english{"hot pink", "forest", "lake", "tree", "boat"};
    const std::pair<const char*, QStringList> cases[] = {
        {"en", english},
        {"de", {"Pink", "Wald", "See", "Baum", "Boot"}},
        // Dutch has no vocabulary here, so the portal answers in English.
        {"nl", english},
    };
    // The photo also has the English keyword "boot", which isn't in the vocabularies. In German, that word means a
    // boat. The portal must get it unchanged, with its English meaning.
    const Lexicon::Meaning boot = Lexicon::LookUp("boot", "en").front();
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(boot.id, boot.text));
    for (const auto& [locale, expected] : cases) {
        SCOPED_TRACE(locale);
        const auto photo = AddAsset(*AddBatch(locale), "Harbor", locale);
        photo->Change([&](AssetFields& f) {
            f.TermRefs.IDs.clear();
            for (const auto& entry : SampleVocabulary::Entries())
                if (english.contains(entry.english))
                    f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(entry.id, entry.german))->ID());
            f.TermRefs.Add(boot.id);
        });
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale(locale); });
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        QStringList arrived;
        // Mark keywords that the portal doesn't know with "?".
        const QJsonArray keywords = GetFromPortal(*photo).fields["keywords"].toArray();
        for (const QJsonValue keyword : keywords)
            arrived << keyword["term"].toString() + (keyword["valid"].toBool() ? "" : "?");
        EXPECT_EQ(arrived, expected + QStringList(boot.text));
        EXPECT_EQ(keywords.last()["term_id"].toString(), QString::number(boot.id));
    }
}

TEST_F(OddPortalTest, AKeywordWithoutATextIsReportedAndTheOthersArrive) {
    const auto photo = AddUploadedAsset("Harbor");
    const qsizetype countBefore = GetFromPortal(*photo).fields["keywords"].toArray().size();
    Edit(photo, [](Asset& a) {
        TermRefs terms = a.TermRefs();
        // Neither the program nor the portal knows a text for this ID.
        terms.Add(99'999'999);
        terms.Add(Dbs::Terms().FindOrAddTerm("herring")->ID());
        a.SetTermRefs(terms);
    });
    EXPECT_EQ(SendRefusedEdits(photo), Env::rsc(Phrase::KeywordWithoutTextNotSent));
    EXPECT_TRUE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetFromPortal(*photo).fields["keywords"].toArray().size(), countBefore + 1)
        << "the portal lacks the other new keyword";
}

TEST_F(OddPortalTest, AThumbnailThatArrivesDuringAWriteDoesNotCountAsAnEdit) {
    const auto photo = AddUploadedAsset("Harbor");
    Edit(photo, [](Asset& a) { a.SetTitle("Quay"); });
    auto push = AssetMetadataWriter::PushToPortalAsync(photo, {});
    // Before the portal answers, the program gets a thumbnail of the photo.
    const auto copy = std::make_shared<Asset>(*photo);
    copy->SetHasThumbWithoutWatermark(true);
    Dbs::Assets().AddOrUpdate(copy, true);
    WaitFor(std::move(push));
    EXPECT_FALSE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
}

TEST_F(OddPortalTest, AVideoKeepsItsTitleThoughThePortalReplacesItWhenItReadsTheFile) {
    // The portal reads the video a minute after the upload. Then it replaces the title, the description and the
    // keywords.
    GetPortal()->options.overwritesVideoTexts = true;
    GetPortal()->options.readDelaySeconds = 60;
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    // The user cancels the upload when the video is about to be submitted.
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([](const QString& action) {
        if (action.startsWith(Env::rsc(Phrase::Submitting)))
            Macros::UploadAssets().Cancel();
    });
    UploadQueue();
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();

    WaitMinutes(2);
    Sync();
    EXPECT_EQ(video->Title(), "Waves") << "the sync has taken over the title from the file";
    SendEdits(video);
    EXPECT_FALSE(HasUnsentEdits(*video));
    EXPECT_EQ(GetTitleOnPortal(*video), "Waves");
}

TEST_F(OddPortalTest, AVideoIsSubmittedWithTheUsersTextsThoughThePortalDropsThoseOfTheFirstWrites) {
    // The program must notice that its title or keywords are missing, and send them again before it submits the video.
    const std::pair<const char*, SimulatedPortal::ServiceOptions> cases[] = {
        {"the portal keeps its own keywords at first",
         {.fillsEmptyVideoTexts = true, .dropsKeywordsOfFirstWrite = true}},
        {"the portal reads the file during the first write",
         {.overwritesVideoTexts = true, .fillsEmptyVideoTexts = true, .readsDuringWrites = true}},
        {"the portal refuses the first write, and reads the file during the second",
         {.overwritesVideoTexts = true, .readsDuringWrites = true, .refusesFirstWrites = true}},
    };
    for (const auto& [name, options] : cases) {
        SCOPED_TRACE(name);
        GetPortal()->options = options;
        const int requestsBefore = CountFileRequests();
        const auto video = AddAsset(*AddBatch(name, BatchType::Video), "Waves", "film");
        Upload({video});
        EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetTitleOnPortal(*video), "Waves");
        EXPECT_EQ(GetFromPortal(*video).fields["keywords"].toArray().size(), KeywordCount);
        EXPECT_EQ(CountFileRequests(), requestsBefore + 1) << "the file is sent more than once";
    }
}

TEST_F(OddPortalTest, AVideoWithARefusedTitleIsUploadedOnceAndKeepsEditsOfTheWebSite) {
    // The portal ignores the first write, reads the file during the second one, and refuses the title. It also gives
    // some keywords other IDs.
    GetPortal()->options = {.overwritesVideoTexts = true,
                            .readsDuringWrites = true,
                            .refusedText = "cheap",
                            .renumberedKeywordText = "a",
                            .refusesFirstWrites = true};
    const auto video = AddUploadedAsset("A cheap harbor", BatchType::Video);
    EXPECT_EQ(CountFileRequests(), 1) << "the file is sent more than once";
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();

    EditOnWebSite(*video, {{"caption", "Polished"}});
    EditTitle(video, "A harbor");
    Submit({video});
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*video), "A harbor");
    EXPECT_EQ(GetFromPortal(*video).fields["caption"], "Polished");
}

TEST_F(OddPortalTest, AllKeywordsAreSubmittedThoughThePortalDropsThoseOfTheFirstWrite) {
    // After the first write, the portal has only the two keywords that it finds in the file.
    GetPortal()->options.dropsKeywordsOfFirstWrite = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor",
                                MakeXmpPacket("dc:rights='Mara'><dc:subject><rdf:Bag><rdf:li>harbor</rdf:li>"
                                              "<rdf:li>boat</rdf:li></rdf:Bag></dc:subject>"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).fields["keywords"].toArray().size(), KeywordCount);
}

TEST_F(OddPortalTest, AFileThatThePortalCannotReadCanBeReplaced) {
    // The portal finds out only a minute after the upload that it can't read the file.
    GetPortal()->options.unreadableFileCount = 1;
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = AddUploadedAsset("Harbor");
    ASSERT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    Submit({photo});
    EXPECT_TRUE(HistoryEndsWith(Phrase::PortalCannotUseUploadedFile)) << GetHistoryText();
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal() && photo->AllowReImport());
    EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath()))
        << "the copy is deleted although it may be the only file that is left";
    EXPECT_THAT(GetPortal()->Contributions(), IsEmpty());
    EXPECT_EQ(photo->Batch()->Data().AssetCount, 0)
        << "the deleted contribution still counts, so a full batch would stay full";

    ReplaceFile(*photo, "readable file");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "readable file");
}

TEST_F(OddPortalTest, ASubmissionThatThePortalShowsLateStillCountsAsSubmitted) {
    // For 25 seconds, the portal still reports a submitted photo as not submitted. A sync must not believe that.
    GetPortal()->options.submissionDelaySeconds = 25;
    agency_.GetService<SimulatedObjectStorage>()->hasWeakETags = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();

    // The same applies to a photo that the reviewers have sent back and that is submitted again.
    const auto sendBackAndSync = [&] {
        WaitSeconds(30);
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        ASSERT_EQ(photo->Status(), AssetStatus::Revise) << GetHistoryText();
    };
    sendBackAndSync();
    EditTitle(photo, "Quay");
    Submit({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    sendBackAndSync();
}

TEST_F(OddPortalTest, ASecondRequestToReviseIsNoticedThoughThePortalReportsTheTimeOfTheFirstSubmission) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    const QDateTime submittedAt = GetFromPortal(*photo).submittedAt;
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    EditTitle(photo, "Quay");
    Submit({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();

    // The reviewers send the photo back again, but the portal still reports the time of the first submission. Directly
    // after the resubmission, that may mean that the portal shows it late. After an hour, it can't mean that any more.
    for (const auto expected : {AssetStatus::Resubmitted, AssetStatus::Revise}) {
        GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Resubmitted;
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        GetPortal()->Contribution(photo->KRTID()).submittedAt = submittedAt;
        Sync();
        EXPECT_EQ(photo->Status(), expected);
        WaitMinutes(65);
    }
}

TEST_F(OddPortalTest, AVideoThatIsSubmittedOnTheWebSiteDuringItsUploadIsNoFailure) {
    SetSubmitAfterUpload(false);
    GetPortal()->options.pollsUntilExtracted = 2;
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // Hold a later request of the upload. Meanwhile, somebody submits the video on the web site.
    HoldNthAnswer(3, GetContributionPath(*video));
    agency_.SendHeldAnswers();
    ASSERT_TRUE(WaitForHeldRequest());
    {
        const auto portal = GetPortal();
        auto& contribution = portal->Contribution(video->KRTID());
        contribution.state = PortalContribution::State::AwaitingReview;
        contribution.submittedAt = QDateTime::currentDateTimeUtc();
    }
    FinishUpload();
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
    for (const auto& request : agency_.Requests(GetContributionPath(*video)))
        EXPECT_NE(request.method, "DELETE") << "the program tries to delete the submitted video";
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
}

} // namespace
} // namespace Velmora
