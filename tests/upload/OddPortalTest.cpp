#include "StandIn/SampleVocabulary.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/ObjectStorage.h"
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

    std::shared_ptr<Asset> UploadWithoutSubmitting(const QString& title, BatchType type = BatchType::Photo) {
        SetSubmitAfterUpload(false);
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), title, "file");
        Upload({asset});
        return asset;
    }

    /// Edits an asset in the same way as the asset form.
    static void Edit(const std::shared_ptr<Asset>& asset, const std::function<void(Asset&)>& edit) {
        const auto copy = std::make_shared<Asset>(*asset);
        edit(*copy);
        copy->TrackEdit(*asset);
        Dbs::Assets().AddOrUpdate(copy, true);
    }

    /// Sends the unsent edits of an asset, and returns the failure, if any.
    static Failure PushEdits(const std::shared_ptr<Asset>& asset) {
        return WaitFor(CatchFailure(AssetMetadataWriter::PushAsync(asset, {})));
    }

    static void SetRule(AssetAPIType type, FieldDef field, qint32 flags) {
        Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].Fields[field] = {flags}; });
    }

    /// Uploads an asset whose title the portal refuses, and then has its description edited on the web site. Once the
    /// user has corrected the title, the new description must be submitted with it. The asset also has a city and a
    /// frame size, which the portal may not accept.
    void ExpectWebSiteDescriptionAfterRefusedTitle(BatchType type) {
        SCOPED_TRACE(int(type));
        GetPortal()->options.refusedText = "cheap";
        SetSubmitAfterUpload(false);
        const auto asset =
            AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "A cheap harbor", "file");
        asset->SetCity("Bergen");
        asset->SetFrameSize("1920 x 1080");
        if (type == BatchType::Video)
            asset->SetShotSpeed(1);
        Upload({asset});
        EditOnWebSite(*asset, {{"caption", "Polished"}});
        EditTitle(asset, "A harbor");
        SetSubmitAfterUpload(true);
        Upload({asset});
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
    const auto photo = UploadWithoutSubmitting("Harbor");
    const auto countWrites = [&] {
        return std::ranges::count(agency_.Requests(GetContributionPath(*photo)), "PUT", &AgencyRequest::method);
    };
    const auto writesOfAnUpload = countWrites();
    Edit(photo, [](Asset& a) {
        a.SetEventID("1234567");
        a.SetCity("Bergen");
        a.SetContentWarnings(AssetContentWarning(1));
    });
    EXPECT_FALSE(PushEdits(photo));
    EXPECT_EQ(countWrites(), writesOfAnUpload + 1) << "the edit takes more than one write although it empties no field";
    EXPECT_EQ(GetFromPortal(*photo).fields["city"], "Bergen");

    Edit(photo, [](Asset& a) {
        a.SetEventID({});
        a.SetCity({});
        a.SetContentWarnings({});
        a.SetShootDate({});
    });
    EXPECT_FALSE(PushEdits(photo));
    EXPECT_FALSE(HasUnsentEdits(*photo));
    for (const char* name : {"event_id", "city", "content_warnings", "camera_shot_date"})
        EXPECT_FALSE(GetFromPortal(*photo).fields.contains(name)) << name;
    EXPECT_EQ(GetFromPortal(*photo).fields["credit_line"], "Jonas Lindqvist") << "the portal doesn't keep its default";

    // The portal may also keep the old value. Then the next sync brings it back, and the program doesn't send the edit
    // again.
    Edit(photo, [](Asset& a) { a.SetCity("Bergen"); });
    EXPECT_FALSE(PushEdits(photo));
    Edit(photo, [](Asset& a) { a.SetCity({}); });
    const QByteArray unchangedAnswer =
        R"({"id":")" + photo->KRTID().toUtf8()
        + R"(","city":"Bergen","status":"open","keywords":[{"term":"a","valid":false}]})";
    agency_.SetAnswer(GetContributionPath(*photo), AgencyAnswer::Json(unchangedAnswer));
    EXPECT_FALSE(PushEdits(photo));
    EXPECT_FALSE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetFromPortal(*photo).fields["city"], "Bergen");
    SyncBothWays();
    EXPECT_EQ(photo->City(), "Bergen");
}

TEST_F(OddPortalTest, APhotoWhoseTitleThePortalRefusesIsNotSubmittedAndKeepsIt) {
    GetPortal()->options.refusedText = "cheap";
    const auto photo = UploadWithoutSubmitting("A cheap harbor");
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
    Upload({photo});
    expectReported("after a submission");
    EXPECT_THAT(GetMessage(PushEdits(photo)).toStdString(), HasSubstr(reason.toStdString()));
    Sync();
    EXPECT_EQ(photo->Title(), "A cheap harbor");

    EditTitle(photo, "A harbor");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "A harbor");
}

TEST_F(OddPortalTest, ADescriptionFromTheWebSiteIsSubmittedAfterThePortalHasRefusedATitle) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video})
        ExpectWebSiteDescriptionAfterRefusedTitle(type);
    // The portal of the second brand has rules for these fields, but never gets them.
    SetRule(AssetAPIType::LumbreVideo, FieldDef::FrameSize, 0);
    SetRule(AssetAPIType::LumbreVideo, FieldDef::ShotSpeed, FieldRestriction::ReadOnly);
    ExpectWebSiteDescriptionAfterRefusedTitle(BatchType::Video);
}

TEST_F(OddQuarrinPortalTest, ADescriptionFromTheWebSiteIsSubmittedAlsoIfTheCityIsReadOnly) {
    SetRule(AssetAPIType::QuarrinPhoto, FieldDef::City, FieldRestriction::ReadOnly);
    ExpectWebSiteDescriptionAfterRefusedTitle(BatchType::Photo);
}

TEST_F(OddPortalTest, AnIllustrationKeepsItsOldFilesOnThePortalIfOneOfTheNewOnesIsMissing) {
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    drawing->Change([](AssetFields& f) { f.Raster = AssetRaster{"/gone/harbor.jpg", ComputeDigest("raster"), 6}; });
    WriteFile(drawing->LocalCopyRasterPath(), "raster");
    Upload({drawing});
    SendBackToRevise(*drawing);
    ReplaceFile(*drawing, "other vector");
    QFile::remove(drawing->LocalCopyRasterPath());
    EditTitle(drawing, "Quay");
    Queue({drawing});
    UploadQueue();
    EXPECT_EQ(drawing->Status(), AssetStatus::ReadyResubmit) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*drawing), "vector");
    EXPECT_EQ(GetFileOnPortal(*drawing, true), "raster");
}

TEST_F(OddPortalTest, AWithdrawnNominationIsSentWithoutWaitingForThePortalToReadTheFile) {
    GetPortal()->options.readDelaySeconds = 60;
    SetSubmitAfterUpload(false);
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetTPlusNominated(true);
    Edit(photo, [](Asset& a) { a.SetTPlusNominated(false); });
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The portal nominates the photo by itself.
    GetPortal()->Contribution(photo->KRTID()).fields["nominate_for_tallisk_plus"] = true;
    FinishUpload();
    constexpr qint64 PollPauseMs = 5'000;
    EXPECT_EQ(std::ranges::count(clock_.longPauses, PollPauseMs), 0)
        << "the upload waits until the portal has read the file";
    EXPECT_FALSE(HasUnsentEdits(*photo));
    SetSubmitAfterUpload(true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).fields["nominate_for_tallisk_plus"], false);
}

TEST_F(OddPortalTest, ARefusedTitleIsReportedAlsoForAPhotoWithARelease) {
    GetPortal()->options.refusedText = "cheap";
    SetSubmitAfterUpload(false);
    const auto photo = AddAsset(*AddBatch("One"), "A cheap harbor", "file");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr("must not contain \"cheap\""));
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(OddPortalTest, TypedKeywordsAreLookedUpBeforeTheSubmission) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->Change([](AssetFields& f) {
        f.Keywords.Edit().Add("beach", true);
        f.TermRefs.Add(Dbs::Terms().FindOrAddTerm("?")->ID());
    });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    QStringList sentKeywords;
    for (const QJsonValue keyword : GetFromPortal(*photo).fields["keywords"].toArray())
        sentKeywords << keyword["term"].toString();
    EXPECT_THAT(sentKeywords, testing::IsSupersetOf(QStringList{"beach", "?"}));

    const auto other = AddAsset(*photo->Batch(), "Quay", "other");
    other->Change([](AssetFields& f) { f.Keywords.Edit().Add("lake", true); });
    SetSubmitAfterUpload(false);
    Upload({other});
    FailAllRequests(ServiceFault::Unavailable, "portal/api/keywords/lookup");
    Upload({other});
    EXPECT_EQ(other->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(),
                HasSubstr(Env::rsc(Phrase::KeywordNotLookedUp, "lake").toStdString()));
}

TEST_F(OddPortalTest, TheHistoryNamesTheKeywordsThatWereNotSubmitted) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    const auto meanings = Lexicon::LookUp("crane", "en");
    ASSERT_GT(meanings.size(), 1U);
    photo->Change([&](AssetFields& f) {
        for (const char* text : {"beach", "crane", "qwzx", "bark"})
            f.Keywords.Edit().Add(text, true);
        f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(meanings[1].id, meanings[1].text))->ID());
    });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(GetHistory().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << GetHistoryText();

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
    const auto vocabulary = [](const char* locale) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        WriteFile(Env::DataPathRuntime() + QStringLiteral("/tdata%1-1.data").arg(language.Index),
                  SampleVocabulary::MakeTermDataFile(SampleVocabulary::GetForLanguage(language), language));
    };
    vocabulary("en");
    vocabulary("de");
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const QStringList english{"hot pink", "forest", "lake", "tree", "boat"};
    const std::pair<const char*, QStringList> cases[] = {
        {"en", english},
        {"de", {"Pink", "Wald", "See", "Baum", "Boot"}},
        // Dutch has no vocabulary here, so the portal answers in English.
        {"nl", english},
    };
    // The English keyword "boot" isn't in the vocabularies. In German, the same word means a boat.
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
        const QJsonArray keywords = GetFromPortal(*photo).fields["keywords"].toArray();
        for (const QJsonValue keyword : keywords)
            arrived << keyword["term"].toString() + (keyword["valid"].toBool() ? "" : "?");
        EXPECT_EQ(arrived, expected + QStringList(boot.text));
        EXPECT_EQ(keywords.last()["term_id"].toString(), QString::number(boot.id));
    }
}

TEST_F(OddPortalTest, AKeywordWithoutATextIsReportedAndTheOthersArrive) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const qsizetype before = GetFromPortal(*photo).fields["keywords"].toArray().size();
    Edit(photo, [](Asset& a) {
        TermRefs terms = a.TermRefs();
        terms.Add(99'999'999);
        terms.Add(Dbs::Terms().FindOrAddTerm("herring")->ID());
        a.SetTermRefs(terms);
    });
    EXPECT_EQ(GetMessage(PushEdits(photo)), Env::rsc(Phrase::KeywordWithoutTextNotSent));
    EXPECT_TRUE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetFromPortal(*photo).fields["keywords"].toArray().size(), before + 1);
}

TEST_F(OddPortalTest, AThumbnailThatArrivesDuringAWriteDoesNotCountAsAnEdit) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    Edit(photo, [](Asset& a) { a.SetTitle("Quay"); });
    auto push = AssetMetadataWriter::PushAsync(photo, {});
    const auto copy = std::make_shared<Asset>(*photo);
    copy->SetHasThumbWithoutWatermark(true);
    Dbs::Assets().AddOrUpdate(copy, true);
    WaitFor(std::move(push));
    EXPECT_FALSE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
}

TEST_F(OddPortalTest, AVideoKeepsItsTextsWhileThePortalReadsIt) {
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
    EXPECT_EQ(video->Title(), "Waves");
    EXPECT_FALSE(PushEdits(video));
    EXPECT_FALSE(HasUnsentEdits(*video));
    EXPECT_EQ(GetTitleOnPortal(*video), "Waves");
}

TEST_F(OddPortalTest, AVideoIsSubmittedWithTheUsersTextsThoughThePortalDropsThoseOfTheFirstWrites) {
    const std::pair<const char*, Portal::ServiceOptions> cases[] = {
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
    GetPortal()->options = {.overwritesVideoTexts = true,
                            .readsDuringWrites = true,
                            .refusedText = "cheap",
                            .renumberedKeywordText = "a",
                            .refusesFirstWrites = true};
    const auto video = UploadWithoutSubmitting("A cheap harbor", BatchType::Video);
    EXPECT_EQ(CountFileRequests(), 1);
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    EditOnWebSite(*video, {{"caption", "Polished"}});
    EditTitle(video, "A harbor");
    SetSubmitAfterUpload(true);
    Upload({video});
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*video), "A harbor");
    EXPECT_EQ(GetFromPortal(*video).fields["caption"], "Polished");
}

TEST_F(OddPortalTest, AllKeywordsAreSubmittedThoughThePortalDropsThoseOfTheFirstWrite) {
    GetPortal()->options.dropsKeywordsOfFirstWrite = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor",
                                MakeXmpPacket("dc:rights='Mara'><dc:subject><rdf:Bag><rdf:li>harbor</rdf:li>"
                                              "<rdf:li>boat</rdf:li></rdf:Bag></dc:subject>"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).fields["keywords"].toArray().size(), KeywordCount);
}

TEST_F(OddPortalTest, AFileThatThePortalCannotReadCanBeReplaced) {
    GetPortal()->options.unreadableFileCount = 1;
    GetPortal()->options.readDelaySeconds = 60;
    const auto photo = UploadWithoutSubmitting("Harbor");
    ASSERT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    Upload({photo});
    EXPECT_THAT(GetHistory().last().toStdString(),
                HasSubstr(Env::rsc(Phrase::PortalCannotUseUploadedFile).toStdString()));
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal() && photo->AllowReImport());
    EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath()))
        << "the copy is deleted although it may be the only file that is left";
    EXPECT_THAT(GetPortal()->Contributions(), IsEmpty());
    EXPECT_EQ(photo->Batch()->Data().AssetCount, 0)
        << "the deleted contribution still counts, so a full batch would stay full";

    ReplaceFile(*photo, "sound");
    SetSubmitAfterUpload(true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "sound");
}

TEST_F(OddPortalTest, ASubmissionThatThePortalShowsLateIsNotReset) {
    GetPortal()->options.submissionDelaySeconds = 25;
    agency_.GetService<ObjectStorage>()->hasWeakETags = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();

    const auto review = [&] {
        WaitSeconds(30);
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        ASSERT_EQ(photo->Status(), AssetStatus::Revise) << GetHistoryText();
    };
    review();
    EditTitle(photo, "Quay");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    review();
}

TEST_F(OddPortalTest, ASecondRequestToReviseIsNoticedThoughThePortalKeepsTheFirstSubmissionTime) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    const QDateTime submittedAt = GetFromPortal(*photo).submittedAt;
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    EditTitle(photo, "Quay");
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    // Directly after the resubmission, the old time may mean that the portal shows the resubmission late. After an
    // hour, it means that the portal never changes it.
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
    // Hold a later request about the video, and submit the video on the web site in the meantime.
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
        EXPECT_NE(request.method, "DELETE");
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
}

} // namespace
} // namespace Velmora
