#include "StandIn/MadeVocabulary.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/ObjectStorage.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "runtime/Singleton.h"
#include "upload/AssetMetadata.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

/// The portal takes only a part of what it is sent, or answers late, and the user must get the whole or be told.
class OddPortalTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    std::shared_ptr<Asset> UploadOnly(const QString& title, BatchType type = BatchType::Photo) {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batches_), type), title, "file");
        Upload({asset});
        return asset;
    }

    /// As the form does.
    static void Edit(const std::shared_ptr<Asset>& asset, const std::function<void(Asset&)>& edit) {
        const auto copy = std::make_shared<Asset>(*asset);
        edit(*copy);
        copy->NoteEdit(*asset);
        Dbs::Assets().AddOrUpdate(copy, true);
    }

    static Failure Push(const std::shared_ptr<Asset>& asset) {
        return Await(FailureOf(AssetMetadata::PushAsync(asset, {})));
    }

    static QString PathOf(const Asset& asset) {
        return QStringLiteral("portal/api/batches/%1/contributions/%2").arg(asset.Batch()->KRTID(), asset.KRTID());
    }

    static void SetRule(AssetAPIType type, FieldDef field, qint32 flags) {
        Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].Fields[field] = {flags}; });
    }

    /// The asset also has what its file says, which the portal may not take.
    void ExpectWebSitesDescriptionBesideARefusedTitle(BatchType type) {
        SCOPED_TRACE(int(type));
        ThePortal()->habits.refusedText = "cheap";
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto asset = AddAsset(*AddBatch("Batch " + QString::number(++batches_), type), "A cheap harbor", "file");
        asset->SetCity("Bergen");
        asset->SetFrameSize("1920 x 1080");
        if (type == BatchType::Video)
            asset->SetShotSpeed(1);
        Upload({asset});
        ThePortal()->Edit(asset->KRTID(), {{"caption", "Polished"}});
        Retitle(asset, "A harbor");
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << Told();
        EXPECT_EQ(OnPortal(*asset).fields["headline"], "A harbor");
        EXPECT_EQ(OnPortal(*asset).fields["caption"].toString(), "Polished");
    }

    int batches_ = 0;
};

class OddQuarrinPortalTest : public OddPortalTest {
protected:
    OddQuarrinPortalTest() : OddPortalTest(AgencySite::Quarrin) {}
};

TEST_F(OddQuarrinPortalTest, WhatTheUserRemovesIsRemovedThereToo) {
    const auto photo = UploadOnly("Harbor");
    const auto countWrites = [&] {
        return std::ranges::count(agency_.Requests(PathOf(*photo)), "PUT", &AgencyRequest::method);
    };
    const auto writesOfAnUpload = countWrites();
    Edit(photo, [](Asset& a) {
        a.SetEventID("1234567");
        a.SetCity("Bergen");
        a.SetContentWarnings(AssetContentWarning(1));
    });
    EXPECT_FALSE(Push(photo));
    EXPECT_EQ(countWrites(), writesOfAnUpload + 1) << "there was nothing to remove";
    EXPECT_EQ(OnPortal(*photo).fields["city"], "Bergen");

    Edit(photo, [](Asset& a) {
        a.SetEventID({});
        a.SetCity({});
        a.SetContentWarnings({});
        a.SetShootDate({});
    });
    EXPECT_FALSE(Push(photo));
    EXPECT_FALSE(photo->StockDirty());
    for (const char* name : {"event_id", "city", "content_warnings", "camera_shot_date"})
        EXPECT_FALSE(OnPortal(*photo).fields.contains(name)) << name;
    EXPECT_EQ(OnPortal(*photo).fields["credit_line"], "Jonas Lindqvist") << "which is a default";

    // The portal may also insist. Then its value comes back with the next sync, and nothing is sent for good.
    Edit(photo, [](Asset& a) { a.SetCity("Bergen"); });
    EXPECT_FALSE(Push(photo));
    Edit(photo, [](Asset& a) { a.SetCity({}); });
    const QByteArray insisting = R"({"id":")" + photo->KRTID().toUtf8()
                                 + R"(","city":"Bergen","status":"open","keywords":[{"term":"a","valid":false}]})";
    agency_.Answer(PathOf(*photo), AgencyAnswer::Json(insisting));
    EXPECT_FALSE(Push(photo));
    EXPECT_FALSE(photo->StockDirty());
    EXPECT_EQ(OnPortal(*photo).fields["city"], "Bergen");
    Sync(true);
    EXPECT_EQ(photo->City(), "Bergen");
}

TEST_F(OddPortalTest, ATextThatThePortalRefusesIsNeitherSubmittedNorLost) {
    ThePortal()->habits.refusedText = "cheap";
    const auto photo = UploadOnly("A cheap harbor");
    const QString words = "headline must not contain \"cheap\"";
    const auto expectTold = [&](const char* when) {
        EXPECT_THAT(Jobs().last().toStdString(), HasSubstr(words.toStdString())) << when;
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1) << when;
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << when;
        EXPECT_TRUE(photo->StockDirty()) << when;
        EXPECT_EQ(OnPortal(*photo).timesSubmitted, 0) << when;
    };
    expectTold("after the upload");
    const auto isWrite = [](const AgencyRequest& request) { return request.method == "PUT"; };
    EXPECT_EQ(std::ranges::count_if(agency_.Requests(PathOf(*photo)), isWrite), 2) << "a second refusal is final";
    Upload({photo});
    expectTold("after a submission");
    EXPECT_THAT(MessageOf(Push(photo)).toStdString(), HasSubstr(words.toStdString()));
    Sync();
    EXPECT_EQ(photo->Title(), "A cheap harbor");

    Retitle(photo, "A harbor");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(OnPortal(*photo).fields["headline"], "A harbor");
}

TEST_F(OddPortalTest, AWebSitesDescriptionIsSubmittedWithATitleThatWasRefusedBefore) {
    for (const BatchType type : {BatchType::Photo, BatchType::Video})
        ExpectWebSitesDescriptionBesideARefusedTitle(type);
    // The second brand's site never gets it, whatever it has rules for.
    SetRule(AssetAPIType::LumbreVideo, FieldDef::FrameSize, 0);
    SetRule(AssetAPIType::LumbreVideo, FieldDef::ShotSpeed, FieldRestriction::ReadOnly);
    ExpectWebSitesDescriptionBesideARefusedTitle(BatchType::Video);
}

TEST_F(OddQuarrinPortalTest, AWebSitesDescriptionIsSubmittedAlsoWhereTheCityCantBeSet) {
    SetRule(AssetAPIType::QuarrinPhoto, FieldDef::City, FieldRestriction::ReadOnly);
    ExpectWebSitesDescriptionBesideARefusedTitle(BatchType::Photo);
}

TEST_F(OddPortalTest, AnIllustrationIsNotReplacedByHalf) {
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    drawing->Change([](AssetFields& f) { f.Raster = AssetRaster{"/gone/harbor.jpg", DigestOf("raster"), 6}; });
    WriteFile(drawing->LocalCopyRasterPath(), "raster");
    Upload({drawing});
    SendBackToRevise(*drawing);
    GiveAnotherFile(*drawing, "other vector");
    QFile::remove(drawing->LocalCopyRasterPath());
    Retitle(drawing, "Quay");
    Queue({drawing});
    Await(Start());
    EXPECT_EQ(drawing->Status(), AssetStatus::ReadyResubmit) << Told();
    EXPECT_EQ(ThePortal()->File(drawing->KRTID()), "vector");
    EXPECT_EQ(ThePortal()->File(drawing->KRTID(), true), "raster");
}

TEST_F(OddPortalTest, ANominationThatIsTakenBackKeepsNoPhotoWaitingForThePortal) {
    ThePortal()->habits.readsAfter = 60;
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetTPlusNominated(true);
    Edit(photo, [](Asset& a) { a.SetTPlusNominated(false); });
    Queue({photo});
    ASSERT_TRUE(StartAndStallAt(1, "storage/"));
    // The portal may think otherwise.
    ThePortal()->Contribution(photo->KRTID()).fields["nominate_for_tallisk_plus"] = true;
    Finish();
    EXPECT_EQ(std::ranges::count(clock_.pauses, 5'000), 0);
    EXPECT_FALSE(photo->StockDirty());
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(OnPortal(*photo).fields["nominate_for_tallisk_plus"], false);
}

TEST_F(OddPortalTest, ARefusalIsToldOfAPhotoWithAReleaseToo) {
    ThePortal()->habits.refusedText = "cheap";
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddAsset(*AddBatch("One"), "A cheap harbor", "file");
    Cover({photo}, *AddRelease("Quay", "signed"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(Jobs().last().toStdString(), HasSubstr("must not contain \"cheap\""));
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(OddPortalTest, TypedKeywordsAreSubmittedHoweverTheirLookUpWentBefore) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->Change([](AssetFields& f) {
        f.Keywords.Edit().Add("beach", true);
        f.TermRefs.Add(Dbs::Terms().FindOrAddTerm("?")->ID());
    });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    QStringList held;
    for (const QJsonValue keyword : OnPortal(*photo).fields["keywords"].toArray())
        held << keyword["term"].toString();
    EXPECT_THAT(held, testing::IsSupersetOf(QStringList{"beach", "?"}));

    const auto other = AddAsset(*photo->Batch(), "Quay", "other");
    other->Change([](AssetFields& f) { f.Keywords.Edit().Add("lake", true); });
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    Upload({other});
    agency_.Disturb(1, Trouble::Fail, "portal/api/keywords/lookup", 1000);
    Upload({other});
    EXPECT_EQ(other->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(Jobs().last().toStdString(), HasSubstr(Env::rsc(Phrase::KeywordNotLookedUp, "lake").toStdString()));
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
    EXPECT_TRUE(Jobs().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << Told();

    const auto later = AddAsset(*AddBatch("Two"), "Cranes", "other file");
    later->Change([&](AssetFields& f) {
        f.Keywords = photo->Keywords();
        f.TermRefs = photo->TermRefs();
    });
    Dbs::Options().Change([](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale("de"); });
    Upload({later});
    EXPECT_TRUE(Jobs().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << Told();
}

TEST_F(OddPortalTest, KeywordsArriveAsTheyWereMeantWhenTheirLanguageHasChanged) {
    const auto vocabulary = [](const char* locale) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        WriteFile(Env::DataPathRuntime() + QStringLiteral("/tdata%1-1.data").arg(language.Index),
                  MadeVocabulary::File(MadeVocabulary::In(language), language));
    };
    vocabulary("en");
    vocabulary("de");
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const QStringList english{"hot pink", "forest", "lake", "tree", "boat"};
    const std::pair<const char*, QStringList> cases[] = {
        {"en", english},
        {"de", {"Pink", "Wald", "See", "Baum", "Boot"}},
        // It has no vocabulary, and the portal answers in English.
        {"nl", english},
    };
    // The vocabularies lack it, and Germans call a boat so.
    const Lexicon::Meaning boot = Lexicon::LookUp("boot", "en").front();
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(boot.id, boot.text));
    for (const auto& [locale, expected] : cases) {
        SCOPED_TRACE(locale);
        const auto photo = AddAsset(*AddBatch(locale), "Harbor", locale);
        photo->Change([&](AssetFields& f) {
            f.TermRefs.IDs.clear();
            for (const auto& entry : MadeVocabulary::Entries())
                if (english.contains(entry.english))
                    f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(entry.id, entry.german))->ID());
            f.TermRefs.Add(boot.id);
        });
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale(locale); });
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
        QStringList arrived;
        const QJsonArray keywords = OnPortal(*photo).fields["keywords"].toArray();
        for (const QJsonValue keyword : keywords)
            arrived << keyword["term"].toString() + (keyword["valid"].toBool() ? "" : "?");
        EXPECT_EQ(arrived, expected + QStringList(boot.text));
        EXPECT_EQ(keywords.last()["term_id"].toString(), QString::number(boot.id));
    }
}

TEST_F(OddPortalTest, AKeywordWithoutATextIsToldAndTheOthersArrive) {
    const auto photo = UploadOnly("Harbor");
    const qsizetype before = OnPortal(*photo).fields["keywords"].toArray().size();
    Edit(photo, [](Asset& a) {
        TermRefs terms = a.TermRefs();
        terms.Add(99'999'999);
        terms.Add(Dbs::Terms().FindOrAddTerm("herring")->ID());
        a.SetTermRefs(terms);
    });
    EXPECT_EQ(MessageOf(Push(photo)), Env::rsc(Phrase::KeywordWithoutTextNotSent));
    EXPECT_TRUE(photo->StockDirty());
    EXPECT_EQ(OnPortal(*photo).fields["keywords"].toArray().size(), before + 1);
}

TEST_F(OddPortalTest, APictureThatArrivesDuringAWriteIsNoEdit) {
    const auto photo = UploadOnly("Harbor");
    Edit(photo, [](Asset& a) { a.SetTitle("Quay"); });
    auto push = AssetMetadata::PushAsync(photo, {});
    const auto copy = std::make_shared<Asset>(*photo);
    copy->SetHasThumbWithoutWatermark(true);
    Dbs::Assets().AddOrUpdate(copy, true);
    Await(std::move(push));
    EXPECT_FALSE(photo->StockDirty());
    EXPECT_EQ(OnPortal(*photo).fields["headline"], "Quay");
}

TEST_F(OddPortalTest, AVideoKeepsItsTextsWhileThePortalReadsIt) {
    ThePortal()->habits.takesTextsOfVideos = true;
    ThePortal()->habits.readsAfter = 60;
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    // It waits to be submitted when the user thinks again.
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([](const QString& action) {
        if (action.startsWith(Env::rsc(Phrase::Submitting)))
            Macros::UploadAssets().Cancel();
    });
    Await(Start());
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << Told();
    for (int i = 0; i < 3; ++i)
        Await(Delay(30'000));
    Sync();
    EXPECT_EQ(video->Title(), "Waves");
    EXPECT_FALSE(Push(video));
    EXPECT_FALSE(video->StockDirty());
    EXPECT_EQ(OnPortal(*video).fields["headline"], "Waves");
}

TEST_F(OddPortalTest, AVideoIsSubmittedAsItWasTypedHoweverItsFirstWritesGo) {
    const std::pair<const char*, Portal::Habits> cases[] = {
        {"the portal keeps its own keywords at first", {.describesVideos = true, .dropsFirstKeywords = true}},
        {"it reads the file during the first write",
         {.takesTextsOfVideos = true, .describesVideos = true, .readsDuringWrites = true}},
        {"it takes nothing at first, and reads the file during the second write",
         {.takesTextsOfVideos = true, .readsDuringWrites = true, .refusesFirstWrites = true}},
    };
    for (const auto& [name, habits] : cases) {
        SCOPED_TRACE(name);
        ThePortal()->habits = habits;
        const int sent = agency_.CountOf("storage/");
        const auto video = AddAsset(*AddBatch(name, BatchType::Video), "Waves", "film");
        Upload({video});
        EXPECT_EQ(video->Status(), AssetStatus::Submitted) << Told();
        EXPECT_EQ(OnPortal(*video).fields["headline"].toString(), "Waves");
        EXPECT_EQ(OnPortal(*video).fields["keywords"].toArray().size(), 10);
        EXPECT_EQ(agency_.CountOf("storage/"), sent + 1) << "The file need not go again";
    }
}

TEST_F(OddPortalTest, AVideoWhoseTitleIsRefusedIsSentOnceAndKeepsWhatSomebodyWritesThere) {
    ThePortal()->habits = {.takesTextsOfVideos = true,
                           .readsDuringWrites = true,
                           .refusedText = "cheap",
                           .renumberedText = "a",
                           .refusesFirstWrites = true};
    const auto video = UploadOnly("A cheap harbor", BatchType::Video);
    EXPECT_EQ(agency_.CountOf("storage/"), 1);
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << Told();
    ThePortal()->Edit(video->KRTID(), {{"caption", "Polished"}});
    Retitle(video, "A harbor");
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Upload({video});
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(OnPortal(*video).fields["headline"], "A harbor");
    EXPECT_EQ(OnPortal(*video).fields["caption"], "Polished");
}

TEST_F(OddPortalTest, AllKeywordsAreSubmittedThoughThePortalHasFoundSomeInTheFileAndDropsTheFirst) {
    ThePortal()->habits.dropsFirstKeywords = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor",
                                Saying("dc:rights='Mara'><dc:subject><rdf:Bag><rdf:li>harbor</rdf:li>"
                                       "<rdf:li>boat</rdf:li></rdf:Bag></dc:subject>"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(OnPortal(*photo).fields["keywords"].toArray().size(), 10);
}

TEST_F(OddPortalTest, AFileThatTurnsOutToBeUnreadableCanBeReplaced) {
    ThePortal()->habits.unreadableFiles = 1;
    ThePortal()->habits.readsAfter = 60;
    const auto photo = UploadOnly("Harbor");
    ASSERT_EQ(photo->Status(), AssetStatus::ReadySubmit) << Told();
    Upload({photo});
    EXPECT_THAT(Jobs().last().toStdString(), HasSubstr(Env::rsc(Phrase::PortalCannotUseUploadedFile).toStdString()));
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal() && photo->AllowReImport());
    EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath())) << "it may be the only one that is left";
    EXPECT_THAT(ThePortal()->Contributions(), IsEmpty());
    EXPECT_EQ(photo->Batch()->Data().AssetCount, 0) << "In a full batch it could not be queued again";

    GiveAnotherFile(*photo, "sound");
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(ThePortal()->File(photo->KRTID()), "sound");
}

TEST_F(OddPortalTest, ASubmissionThatThePortalShowsLateStaysOne) {
    ThePortal()->habits.showsSubmissionsAfter = 25;
    agency_.The<ObjectStorage>()->hasWeakETags = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << Told();

    const auto review = [&] {
        Await(Delay(30'000));
        ThePortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        ASSERT_EQ(photo->Status(), AssetStatus::Revise) << Told();
    };
    review();
    Retitle(photo, "Quay");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << Told();
    review();
}

TEST_F(OddPortalTest, ASecondRequestToReviseIsSeenThoughThePortalTellsOnlyOfTheFirstSubmission) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    const QDateTime submittedAt = OnPortal(*photo).submittedAt;
    ThePortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    Retitle(photo, "Quay");
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << Told();
    // At first it may be late to show the resubmission.
    for (const auto expected : {AssetStatus::Resubmitted, AssetStatus::Revise}) {
        ThePortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Resubmitted;
        ThePortal()->Review(photo->KRTID(), Verdict::Revise);
        ThePortal()->Contribution(photo->KRTID()).submittedAt = submittedAt;
        Sync();
        EXPECT_EQ(photo->Status(), expected);
        for (int halfMinute = 0; halfMinute < 130; ++halfMinute)
            Await(Delay(30'000));
    }
}

TEST_F(OddPortalTest, AVideoThatIsSubmittedOnTheWebSiteMeanwhileIsNoFailure) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    ThePortal()->habits.extractionLooks = 2;
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    ASSERT_TRUE(StartAndStallAt(1, "storage/"));
    agency_.Disturb(3, Trouble::Stall, PathOf(*video));
    agency_.Release();
    ASSERT_TRUE(RunUntil([&] { return !agency_.Disturbed().isEmpty(); }));
    {
        const auto portal = ThePortal();
        auto& contribution = portal->Contribution(video->KRTID());
        contribution.state = PortalContribution::State::AwaitingReview;
        contribution.submittedAt = QDateTime::currentDateTimeUtc();
    }
    Finish();
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << Told();
    for (const auto& request : agency_.Requests(PathOf(*video)))
        EXPECT_NE(request.method, "DELETE");
    EXPECT_THAT(Platform().alerts, IsEmpty()) << Told();
}

} // namespace
} // namespace Velmora
