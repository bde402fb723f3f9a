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

    /// Returns how often the program has sent fields of this asset.
    qsizetype CountWrites(const Asset& asset) const {
        return std::ranges::count(agency_.Requests(GetContributionPath(asset)), "PUT", &AgencyRequest::method);
    }

    /// Edits the description on the portal's web site. The portal calls this field "caption".
    void EditDescriptionOnWebSite(const Asset& asset, const QString& text) {
        EditOnWebSite(asset, {{"caption", text}});
    }

    QString GetDescriptionOnPortal(const Asset& asset) { return GetFromPortal(asset).fields["caption"].toString(); }

    /// Uploads an asset without submitting it. The portal refuses its title. The asset also has a city and a frame
    /// size, and a video has a shot speed. Not every account may send these fields.
    std::shared_ptr<Asset> AddUploadedAssetWithRefusedTitle(BatchType type) {
        GetPortal()->options.refusedText = "cheap";
        const auto asset =
            AddAsset(*AddBatch("Batch " + QString::number(++batchCount_), type), "A cheap harbor", "file");
        asset->SetCity("Bergen");
        asset->SetFrameSize("1920 x 1080");
        if (type == BatchType::Video)
            asset->SetShotSpeed(1);
        UploadWithoutSubmitting({asset});
        return asset;
    }

    /// Gives the asset a title that the portal accepts, and submits it.
    void CorrectTitleAndSubmit(const std::shared_ptr<Asset>& asset) {
        EditTitle(asset, "A harbor");
        Submit({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetTitleOnPortal(*asset), "A harbor");
    }

    /// Adds keywords as if the user had just typed them. The program hasn't looked them up in the agency's vocabulary
    /// yet.
    static void TypeKeywords(const std::shared_ptr<Asset>& photo, const QStringList& texts) {
        constexpr bool MustBeLookedUp = true;
        photo->Change([&](AssetFields& f) {
            for (const QString& text : texts)
                f.Keywords.Edit().Add(text, MustBeLookedUp);
        });
    }

    /// Adds a photo with four typed keywords. The agency's vocabulary has one meaning of "beach". It has several of
    /// "crane", and the user has chosen one of them. It also has several of "bark", but the user hasn't chosen. It has
    /// none of "qwzx". So "qwzx" and "bark" can't be submitted.
    static std::shared_ptr<Asset> AddPhotoWithUnclearKeywords() {
        const Lexicon::Meaning chosen = Lexicon::LookUp("crane", "en").at(1);
        const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
        TypeKeywords(photo, {"beach", "crane", "qwzx", "bark"});
        photo->Change([&](AssetFields& f) {
            f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(chosen.id, chosen.text))->ID());
        });
        return photo;
    }

    /// Adds a photo with five keywords: hot pink, forest, lake, tree and boat. The user has entered them in German, so
    /// the catalogue stores their German texts.
    static std::shared_ptr<Asset> AddPhotoWithGermanKeywords(const QString& batchName) {
        const auto photo = AddAsset(*AddBatch(batchName), "Harbor", batchName.toUtf8());
        photo->Change([](AssetFields& f) {
            f.TermRefs.IDs.clear();
            for (const auto& entry : SampleVocabulary::Entries())
                if (EnglishKeywords.contains(entry.english))
                    f.TermRefs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(entry.id, entry.german))->ID());
        });
        return photo;
    }

    /// Returns the keywords that the portal has got. Those that it doesn't know end with "?".
    QStringList GetKeywordsOnPortal(const Asset& asset) {
        QStringList texts;
        for (const QJsonValue keyword : GetFromPortal(asset).fields["keywords"].toArray())
            texts << keyword["term"].toString() + (keyword["valid"].toBool() ? "" : "?");
        return texts;
    }

    /// Installs the agency's vocabularies of these languages.
    static void InstallVocabularies(const QStringList& locales) {
        for (const QString& locale : locales) {
            const Language& language = Refs::Languages().GetForLocale(locale);
            WriteFile(Env::DataPathRuntime() + QStringLiteral("/tdata%1-1.data").arg(language.Index),
                      SampleVocabulary::MakeTermDataFile(SampleVocabulary::GetForLanguage(language), language));
        }
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }

    /// Chooses the language in which the user types keywords, and in which the portal gets them.
    static void SetKeywordLanguage(const QString& locale) {
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale(locale); });
    }

    /// The keywords of AddPhotoWithGermanKeywords, in two languages.
    inline static const QStringList EnglishKeywords{"hot pink", "forest", "lake", "tree", "boat"};
    inline static const QStringList GermanKeywords{"Pink", "Wald", "See", "Baum", "Boot"};

    /// The number of keywords that AddAsset gives to each asset.
    static constexpr int KeywordCount = 10;

    int batchCount_ = 0;
};

class OddQuarrinPortalTest : public OddPortalTest {
protected:
    OddQuarrinPortalTest() : OddPortalTest(AgencySite::Quarrin) {}
};

TEST_F(OddQuarrinPortalTest, AFieldThatTheUserEmptiesIsEmptiedOnThePortal) {
    // If a write leaves out a field, the portal keeps its old value. So the program must send an empty value for each
    // field that the user has emptied. It must not do so for fields that were always empty, because the portal would
    // lose their defaults.
    const auto photo = AddUploadedAsset("Harbor");
    const auto writesBefore = CountWrites(*photo);
    Edit(photo, [](Asset& a) {
        a.SetEventID("1234567");
        a.SetCity("Bergen");
        a.SetContentWarnings(AssetContentWarning::Blood);
    });
    SendEdits(photo);
    EXPECT_EQ(CountWrites(*photo), writesBefore + 1) << "the program sends the same edits more than once";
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
    // The user has never entered a credit line. The portal's default is the user's name.
    EXPECT_EQ(GetFromPortal(*photo).fields["credit_line"], "Jonas Lindqvist") << "the portal has lost its default";
}

TEST_F(OddQuarrinPortalTest, AFieldThatThePortalDoesNotEmptyGetsItsOldValueBack) {
    const auto photo = AddUploadedAsset("Harbor");
    Edit(photo, [](Asset& a) { a.SetCity("Bergen"); });
    SendEdits(photo);

    // The user deletes the city, but the portal ignores that: its answer to the write still contains the city. The
    // answer also lists a keyword, because one without keywords would count as a refusal.
    Edit(photo, [](Asset& a) { a.SetCity({}); });
    const QByteArray answerWithCity = R"({"id":")" + photo->KRTID().toUtf8()
                                      + R"(","city":"Bergen","status":"open","keywords":[{"term":"a","valid":false}]})";
    agency_.SetAnswer(GetContributionPath(*photo), AgencyAnswer::Json(answerWithCity));
    SendEdits(photo);
    EXPECT_FALSE(HasUnsentEdits(*photo)) << "the program would send the deletion again and again";

    // So the portal still has the city, and the next sync brings it back here.
    ASSERT_EQ(GetFromPortal(*photo).fields["city"], "Bergen");
    SyncBothWays();
    EXPECT_EQ(photo->City(), "Bergen");
}

TEST_F(OddPortalTest, APhotoWithATitleThatThePortalRefusesIsNotSubmittedUntilTheUserCorrectsIt) {
    // The portal refuses all titles that contain "cheap". After each attempt to send such a title, the history and an
    // alert must tell the user why.
    GetPortal()->options.refusedText = "cheap";
    const auto photo = AddUploadedAsset("A cheap harbor");
    const QString reason = "headline must not contain \"cheap\"";
    const auto expectReported = [&](const char* when) {
        EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr(reason.toStdString())) << when;
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1) << when;
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << when;
        EXPECT_TRUE(HasUnsentEdits(*photo)) << when;
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << when;
    };
    expectReported("after the upload");
    // Some refusals are only temporary, so the upload tries twice.
    EXPECT_EQ(CountWrites(*photo), 2) << "the upload gives up too early, or sends the title again and again";

    Submit({photo});
    expectReported("after the attempt to submit the photo");
    // A sync can also send edits without a submission.
    EXPECT_THAT(SendRefusedEdits(photo).toStdString(), HasSubstr(reason.toStdString()));
    Sync();
    EXPECT_EQ(photo->Title(), "A cheap harbor") << "a sync has deleted the refused title";

    EditTitle(photo, "A harbor");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "A harbor");
}

TEST_F(OddPortalTest, ADescriptionFromTheWebSiteIsSubmittedAfterThePortalHasRefusedATitle) {
    // When the portal reads an uploaded file, it may replace the program's texts with those in the file. So the program
    // sends its own texts again until the portal has them all. Only then does it accept edits from the web site. It
    // must not wait for a title that the portal refuses, or it would replace the new description.
    for (const BatchType type : {BatchType::Photo, BatchType::Video}) {
        SCOPED_TRACE(Batch::TypeAsStr(type).toStdString());
        const auto asset = AddUploadedAssetWithRefusedTitle(type);
        EditDescriptionOnWebSite(*asset, "Polished");
        CorrectTitleAndSubmit(asset);
        EXPECT_EQ(GetDescriptionOnPortal(*asset), "Polished") << "the edit on the web site is lost";
    }
}

TEST_F(OddPortalTest, ADescriptionFromTheWebSiteIsSubmittedThoughThePortalNeverGetsTheFrameSize) {
    // After an upload, the program sends its own texts until the portal has them all. Only then does it accept edits
    // from the web site. So it must not wait for fields that it never sends, or it would replace the new description.
    // This video has two of them. Only the agency's other site has frame sizes, although this one has a rule for them.
    // The shot speed is read-only.
    constexpr qint32 NoRestriction = 0;
    SetFieldRule(AssetAPIType::LumbreVideo, FieldDef::FrameSize, NoRestriction);
    SetFieldRule(AssetAPIType::LumbreVideo, FieldDef::ShotSpeed, FieldRestriction::ReadOnly);
    // Since the portal refuses the title, the program compares all other fields with those of the portal.
    const auto video = AddUploadedAssetWithRefusedTitle(BatchType::Video);
    EditDescriptionOnWebSite(*video, "Polished");
    CorrectTitleAndSubmit(video);
    EXPECT_EQ(GetDescriptionOnPortal(*video), "Polished") << "the edit on the web site is lost";
}

TEST_F(OddQuarrinPortalTest, ADescriptionFromTheWebSiteIsSubmittedThoughThePortalNeverGetsTheCity) {
    // After an upload, the program sends its own texts until the portal has them all. Only then does it accept edits
    // from the web site. So it must not wait for the photo's city, which is read-only here, or it would replace the new
    // description.
    SetFieldRule(AssetAPIType::QuarrinPhoto, FieldDef::City, FieldRestriction::ReadOnly);
    // Since the portal refuses the title, the program compares all other fields with those of the portal.
    const auto photo = AddUploadedAssetWithRefusedTitle(BatchType::Photo);
    EditDescriptionOnWebSite(*photo, "Polished");
    CorrectTitleAndSubmit(photo);
    EXPECT_EQ(GetDescriptionOnPortal(*photo), "Polished") << "the edit on the web site is lost";
}

TEST_F(OddPortalTest, AnIllustrationKeepsItsOldFilesOnThePortalUntilBothNewOnesCanBeSent) {
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    // An illustration has two files: a vector file and a raster file.
    drawing->Change([](AssetFields& f) { f.Raster = AssetRaster{"/gone/harbor.jpg", {{ComputeDigest("raster"), 6}}}; });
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
    // If the user has emptied a text, the upload waits until the portal has read the file: the portal may find such a
    // text there, and the program then has to delete it. Here, the user has withdrawn the nomination for the premium
    // collection. That isn't in any file, so the upload must not wait.
    GetPortal()->options.readDelaySeconds = 60;
    SetSubmitAfterUpload(false);
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetTPlusNominated(true);
    Edit(photo, [](Asset& a) { a.SetTPlusNominated(false); });
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The portal nominates the photo by itself. So the program must send that the user doesn't want this.
    GetPortal()->Contribution(photo->KRTID()).fields["nominate_for_tallisk_plus"] = true;
    FinishUpload();
    // While an upload waits for the portal, it asks every five seconds.
    constexpr qint64 PollPauseMs = 5'000;
    EXPECT_EQ(std::ranges::count(clock_.longPauses, PollPauseMs), 0)
        << "the upload waits until the portal has read the file";
    EXPECT_FALSE(HasUnsentEdits(*photo));
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).fields["nominate_for_tallisk_plus"], false) << "the photo is still nominated";
}

TEST_F(OddPortalTest, ARefusedTitleOfAPhotoWithAReleaseIsReported) {
    // The release is sent in a second step, after the photo. The refusal comes in the first step, and must not get
    // lost.
    GetPortal()->options.refusedText = "cheap";
    const auto photo = AddAsset(*AddBatch("One"), "A cheap harbor", "file");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    UploadWithoutSubmitting({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr("must not contain \"cheap\""));
    EXPECT_EQ(Platform().alerts.size(), 1) << "the user isn't told, or is told twice";
}

TEST_F(OddPortalTest, TypedKeywordsAreLookedUpBeforeTheSubmission) {
    // The portal accepts only terms of the agency's vocabulary. So before the submission, the program has to look up
    // the keyword that the user has typed.
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    TypeKeywords(photo, {"beach"});
    // The user may also propose a new term for the vocabulary. It must arrive, too, even if it has no letters.
    photo->Change([](AssetFields& f) { f.TermRefs.Add(Dbs::Terms().FindOrAddTerm("?")->ID()); });
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    QStringList sentKeywords;
    for (const QJsonValue keyword : GetFromPortal(*photo).fields["keywords"].toArray())
        sentKeywords << keyword["term"].toString();
    EXPECT_THAT(sentKeywords, testing::IsSupersetOf(QStringList{"beach", "?"}));
}

TEST_F(OddPortalTest, APhotoIsNotSubmittedIfATypedKeywordCannotBeLookedUp) {
    const auto photo = AddUploadedAsset("Quay");
    TypeKeywords(photo, {"lake"});
    FailAllRequests(ServiceFault::Unavailable, "portal/api/keywords/lookup");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_THAT(GetHistory().last().toStdString(),
                HasSubstr(Env::rsc(Phrase::KeywordNotLookedUp, "lake").toStdString()));
}

TEST_F(OddPortalTest, TheHistoryNamesTheKeywordsThatWereNotSubmitted) {
    // Of this photo's typed keywords, the agency doesn't know "qwzx". It knows several meanings of "bark", and the user
    // hasn't chosen one. So these two can't be submitted.
    const auto photo = AddPhotoWithUnclearKeywords();
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(GetHistory().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << GetHistoryText();
}

TEST_F(OddPortalTest, TheHistoryNamesTheSameKeywordsAfterTheUserHasChosenAnotherLanguage) {
    // Keywords keep the meaning that they had when the user typed them. Here, the user has typed them in English, and
    // then chooses German for new keywords. A photo with the old ones is uploaded after that.
    const auto photo = AddPhotoWithUnclearKeywords();
    Upload({photo});
    const auto later = AddAsset(*AddBatch("Two"), "Cranes", "other file");
    later->Change([&](AssetFields& f) {
        f.Keywords = photo->Keywords();
        f.TermRefs = photo->TermRefs();
    });
    SetKeywordLanguage("de");
    Upload({later});
    // As before, the agency doesn't know "qwzx", and "bark" has several meanings.
    EXPECT_TRUE(GetHistory().last().endsWith(" = OK, keywords not submitted: qwzx, bark")) << GetHistoryText();
}

TEST_F(OddPortalTest, KeywordsAreSubmittedInTheLanguageThatTheUserHasChosen) {
    // The user has entered five keywords in German, and may then choose another language. The program finds the words
    // of that language in the agency's vocabularies.
    InstallVocabularies({"en", "de"});
    const std::pair<const char*, QStringList> cases[] = {
        {"en", EnglishKeywords},
        {"de", GermanKeywords},
        // Dutch has no vocabulary here, so the portal answers in English.
        {"nl", EnglishKeywords},
    };
    for (const auto& [locale, expected] : cases) {
        SCOPED_TRACE(locale);
        const auto photo = AddPhotoWithGermanKeywords(locale);
        SetKeywordLanguage(locale);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetKeywordsOnPortal(*photo), expected);
    }
}

TEST_F(OddPortalTest, KeywordsKeepTheirMeaningsIfTheUserChoosesAnotherLanguageDuringTheUpload) {
    InstallVocabularies({"en", "de"});
    SetKeywordLanguage("de");
    const auto photo = AddPhotoWithGermanKeywords("Photos");
    Queue({photo});
    // The upload asks the portal for the IDs of the German words. The portal is busy, so the upload asks again. By
    // then, the user has chosen English.
    const QString lookup = "portal/api/keywords/lookup";
    agency_.SetAnswer(lookup, AgencyAnswer::Unavailable(), 1);
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(lookup) > 0; }));
    SetKeywordLanguage("en");
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetKeywordsOnPortal(*photo), EnglishKeywords);
}

TEST_F(OddPortalTest, AKeywordKeepsItsMeaningThoughAnotherLanguageHasTheSameWord) {
    // The German word for a boat is "Boot". The photo has this keyword, and also the English "boot", which means
    // something else. The vocabularies have no translation of that one. So the portal must get it unchanged in each
    // language, and with the ID of its English meaning.
    InstallVocabularies({"en", "de"});
    const Lexicon::Meaning boot = Lexicon::LookUp("boot", "en").front();
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(boot.id, boot.text));
    for (const QString locale : {"en", "de", "nl"}) {
        SCOPED_TRACE(locale.toStdString());
        const auto photo = AddPhotoWithGermanKeywords(locale);
        photo->Change([&](AssetFields& f) { f.TermRefs.Add(boot.id); });
        SetKeywordLanguage(locale);
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        const QStringList otherKeywords = locale == "de" ? GermanKeywords : EnglishKeywords;
        EXPECT_EQ(GetKeywordsOnPortal(*photo), otherKeywords + QStringList(boot.text));
        const QJsonArray keywords = GetFromPortal(*photo).fields["keywords"].toArray();
        EXPECT_EQ(keywords.last()["term_id"].toString(), QString::number(boot.id)) << "\"boot\" has another meaning";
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
    // keywords with its own. The program must not accept them, but send those of the user again.
    GetPortal()->options.overwritesVideoTexts = true;
    GetPortal()->options.readDelaySeconds = 60;
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    // The user cancels the upload just before the submission. Otherwise the program would wait until the portal has
    // read the video, and the texts would be right before a sync could find the wrong ones.
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([](const QString& action) {
        if (action.startsWith(Env::rsc(Phrase::Submitting)))
            Macros::UploadAssets().Cancel();
    });
    UploadQueue();
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();

    // Now the portal reads the video.
    WaitMinutes(2);
    Sync();
    EXPECT_EQ(video->Title(), "Waves") << "the sync has accepted the portal's title";
    SendEdits(video);
    EXPECT_FALSE(HasUnsentEdits(*video));
    EXPECT_EQ(GetTitleOnPortal(*video), "Waves") << "the program hasn't sent the user's title again";
}

TEST_F(OddPortalTest, AVideoIsSubmittedWithTheUsersTextsThoughThePortalDropsThoseOfTheFirstWrites) {
    // In each case, the portal loses texts that the program has just sent, because it ignores a write or replaces the
    // texts with those of the video file. The program must notice that, and send its title and keywords again before it
    // submits the video.
    const struct {
        const char* name;
        SimulatedPortal::ServiceOptions portalOptions;
    } cases[] = {
        {.name = "the portal ignores the keywords of the first write, and uses one of its own",
         .portalOptions = {.fillsEmptyVideoTexts = true, .dropsKeywordsOfFirstWrite = true}},
        {.name = "the portal reads the file right after the first write, and replaces all texts",
         .portalOptions = {.overwritesVideoTexts = true, .fillsEmptyVideoTexts = true, .readsDuringWrites = true}},
        {.name = "the portal ignores the first write, and replaces all texts right after the second one",
         .portalOptions = {.overwritesVideoTexts = true, .readsDuringWrites = true, .refusesFirstWrites = true}},
    };

    for (const auto& [name, portalOptions] : cases) {
        SCOPED_TRACE(name);
        GetPortal()->options = portalOptions;
        const int requestsBefore = CountFileRequests();
        const auto video = AddAsset(*AddBatch(name, BatchType::Video), "Waves", "film");
        Upload({video});
        EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetTitleOnPortal(*video), "Waves");
        EXPECT_EQ(GetFromPortal(*video).fields["keywords"].toArray().size(), KeywordCount)
            << "not all keywords of the video were submitted";
        EXPECT_EQ(CountFileRequests(), requestsBefore + 1) << "the file is sent more than once";
    }
}

TEST_F(OddPortalTest, AVideoWithARefusedTitleIsUploadedOnceAndKeepsEditsOfTheWebSite) {
    // This portal never has exactly the texts that the program has sent:
    GetPortal()->options = {
        // It replaces all texts with its own when it reads the video, which is right after the second write.
        .overwritesVideoTexts = true,
        .readsDuringWrites = true,
        // It refuses the title.
        .refusedText = "cheap",
        // It stores keywords that contain an "a" with other IDs than it got.
        .renumberedKeywordText = "a",
        // It ignores the first write.
        .refusesFirstWrites = true,
    };

    // The user can correct the title without sending the file again. So the upload must count as successful. If it
    // counted as failed, the file would have to be sent again.
    const auto video = AddUploadedAsset("A cheap harbor", BatchType::Video);
    ASSERT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    EXPECT_EQ(CountFileRequests(), 1) << "the file is sent more than once";

    // After an upload, the program sends its own texts until the portal has them all. Only then does it accept edits
    // from the web site. It must recognise that this portal has all that it will ever accept, or it would replace the
    // new description.
    EditDescriptionOnWebSite(*video, "Polished");
    CorrectTitleAndSubmit(video);
    EXPECT_EQ(GetDescriptionOnPortal(*video), "Polished") << "the edit on the web site is lost";
}

TEST_F(OddPortalTest, AllKeywordsAreSubmittedThoughThePortalDropsThoseOfTheFirstWrite) {
    // The photo has ten keywords, among them "harbor" and "boat". The portal ignores the ten that the program sends at
    // first. It only finds these two in the file. So the program must notice that the others are missing.
    GetPortal()->options.dropsKeywordsOfFirstWrite = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor",
                                MakeXmpPacket("dc:rights='Mara'><dc:subject><rdf:Bag><rdf:li>harbor</rdf:li>"
                                              "<rdf:li>boat</rdf:li></rdf:Bag></dc:subject>"));
    ASSERT_EQ(photo->TermCount(), KeywordCount);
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
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();

    // After that time, a sync must notice when the reviewers send the photo back.
    const auto sendBackAndSync = [&] {
        WaitSeconds(30);
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        ASSERT_EQ(photo->Status(), AssetStatus::Revise) << GetHistoryText();
    };
    sendBackAndSync();

    // The same applies to a resubmission: at first, a sync must not believe that the photo still has to be revised.
    // Later, it must notice when the reviewers send the photo back again.
    EditTitle(photo, "Quay");
    Submit({photo});
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    sendBackAndSync();
}

TEST_F(OddPortalTest, AnEditIsReportedAsTooLateEvenIfThePortalShowsTheSubmissionLate) {
    constexpr int DelaySeconds = 25;
    GetPortal()->options.submissionDelaySeconds = DelaySeconds;
    for (const bool isDeleted : {false, true}) {
        SCOPED_TRACE(isDeleted ? "the user adds a release and deletes the photo" : "the user adds a release");
        // The portal accepts the submission, but answers with an error, and still shows the photo as not submitted. So
        // the program will try again. But the user cancels the upload.
        const auto photo = AddUploadedAsset(isDeleted ? "Harbor" : "Quay");
        Queue({photo});
        agency_.InjectFault(1, ServiceFault::UnavailableAfterWork, GetContributionPath(*photo) + "/submit");
        upload_ = StartUpload();
        ASSERT_TRUE(RunUntil([&] { return GetFromPortal(*photo).timesSubmitted == 1 && !photo->SubmissionInDoubt(); }));
        Macros::UploadAssets().Cancel();
        FinishUpload();
        Sync();

        // The program lets the user edit the photo, because it doesn't know that the portal has the submission.
        LinkRelease({photo}, *AddRelease(photo->Title(), "signed"));
        photo->SetIsDeletedAndNotify(isDeleted);
        Sync();

        // Now the portal shows the submission, and the agency sells the photo without the release. A photo on sale
        // doesn't stay deleted.
        WaitSeconds(DelaySeconds);
        GetPortal()->Review(photo->KRTID(), Verdict::Accept);
        Sync();
        Sync();
        EXPECT_EQ(photo->Status(), AssetStatus::Active) << GetHistoryText();
        const QStringList reports = GetHistory().filter(Env::rsc(Phrase::EditCameAfterSubmission));
        EXPECT_EQ(reports.filter(photo->Title()).size(), 1) << GetHistoryText();
    }
}

TEST_F(OddPortalTest, ARevisedPhotoIsSubmittedThoughThePortalLeavesOutTheMillisecondsOfItsLastSubmission) {
    // If the portal reports a later submission than the one that the reviewers sent back, somebody has submitted the
    // photo elsewhere, and the program must not do it again. But this is the same submission.
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    GetPortal()->Contribution(photo->KRTID()).submittedAt = GetFromPortal(*photo).submittedAt.addMSecs(1);
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    GetPortal()->options.omitsMilliseconds = true;
    EditTitle(photo, "Quay");
    // The batch has changed, so the sync gets the photo again.
    EditDescriptionOnWebSite(*photo, "Polished");
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::ReadyResubmit) << "the sync has forgotten that the photo was revised";
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 2) << GetHistoryText();
}

TEST_F(OddPortalTest, AFileArrivesThoughTheStorageMarksItsETagsAsWeak) {
    // The storage confirms each part of a file with an ETag. The program passes these on to the portal, which knows
    // them only without the mark "W/" of a weak ETag.
    agency_.GetService<SimulatedObjectStorage>()->hasWeakETags = true;
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "file");
}

TEST_F(OddPortalTest, ASecondRequestToReviseIsNoticedThoughThePortalReportsTheTimeOfTheFirstSubmission) {
    // After a resubmission, the portal may still show for a while that the photo has to be revised. Usually the time of
    // the submission tells whether that is the old decision of the reviewers or a new one. But this portal always
    // reports the time of the first submission. So the program believes in a new decision only if it comes at least an
    // hour after the resubmission.
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    Upload({photo});
    const QDateTime firstSubmission = GetFromPortal(*photo).submittedAt;
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    EditTitle(photo, "Quay");
    Submit({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();

    const auto sendBackAgainAndSync = [&] {
        GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Resubmitted;
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        GetPortal()->Contribution(photo->KRTID()).submittedAt = firstSubmission;
        Sync();
    };
    sendBackAgainAndSync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted)
        << "so soon after the resubmission, the program can't know that this is a new decision";
    WaitMinutes(65);
    sendBackAgainAndSync();
    EXPECT_EQ(photo->Status(), AssetStatus::Revise) << "the sync doesn't notice the second request to revise";
}

TEST_F(OddPortalTest, AVideoThatIsSubmittedOnTheWebSiteDuringItsUploadIsNoFailure) {
    // The file of a video has arrived, and the upload asks the portal again and again whether it has read the file. At
    // this moment, somebody submits the video on the web site. The program must not take this for a failure: after a
    // failed upload, it deletes on the portal what it has sent.
    GetPortal()->options.pollsUntilExtracted = 2;
    SetSubmitAfterUpload(false);
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", "film");
    Queue({video});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // After the file, the program gets the video's fields from the portal, and then writes them. So its third request
    // is the first one that asks about the file. Hold the answer to that.
    constexpr int FirstQuestion = 3;
    HoldNthAnswer(FirstQuestion, GetContributionPath(*video));
    agency_.SendHeldAnswers();
    ASSERT_TRUE(WaitForHeldRequest());
    SubmitFromAnotherComputer(*video);
    FinishUpload();
    EXPECT_EQ(video->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
    for (const auto& request : agency_.Requests(GetContributionPath(*video)))
        EXPECT_NE(request.method, "DELETE") << "the program tries to delete the submitted video";
}

} // namespace
} // namespace Velmora
