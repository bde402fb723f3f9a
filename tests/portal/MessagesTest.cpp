#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "portal/KRTCmd.h"
#include "portal/KRT_Contribution_PUT.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"
#include "settings/Options.h"
#include "submission/Ethnicity.h"
#include "submission/Reason.h"
#include "submission/Reviews.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using testing::ElementsAre, testing::IsEmpty;

/// Converts records of the catalogue into messages to the portal's API, and its answers into records. A contribution is
/// the portal's record of an uploaded asset.
class MessagesTest : public PortalTest {
protected:
    static constexpr const char* Lumbre = "lumbre.example";
    static constexpr const char* Quarrin = "quarrin.example";

    /// Returns the asset after reading this JSON of a contribution into it.
    static Asset ReadContribution(const QByteArray& json, Asset asset = {}) {
        Json::Read<KRT_Contribution>(json).ReadAssetFromKRT(asset);
        return asset;
    }

    struct FilledAsset {
        Asset asset;
        /// The fields that can be compared with Asset::GetField.
        std::vector<FieldDef> fields;
    };

    /// Returns a Quarrin video with a value in every field. The portal's rules allow all fields.
    static FilledAsset MakeVideoWithAllFields() {
        using enum FieldDef;
        SetDomain(Quarrin);
        Dbs::Admin().Change([&](AdminFields& f) {
            for (const auto& [field, name] : EnumMembers<FieldDef>)
                f.FieldRestrictions.ByType[AssetAPIType::QuarrinVideo].Fields[field] = {};
        });
        FilledAsset filled{.asset = Asset(*AddBatch(BatchType::Video)), .fields = {}};
        const auto setFields = [&](std::initializer_list<FieldDef> group, const auto& makeValue) {
            for (const FieldDef field : group) {
                filled.asset.SetField(field, makeValue(field));
                filled.fields.push_back(field);
            }
        };
        setFields({Title, Description, EventID, FrameSize, OriginalFrameSize, CreditLine, Copyright, City,
                   ProvinceState, ContentProviderName, AlternateId, SpecialInstructions, MasteredToCompression},
                  [](FieldDef field) { return QString("港 \"Ø\" %1").arg(int(field)); });
        setFields(
            {FrameComposition, FrameRate, MediaFormat, OriginalFrameComposition, OriginalFrameRate, OriginalMediaFormat,
             ContentProviderTitle, ParentSource, PreferredLicenseModel, ReleaseInformation, PulledReason, ClipType,
             Source, ShotSpeed, VisualColor, IptcCategory, SourceCode, RiskCategory, RawMediaType},
            [](FieldDef field) { return qint32(1 + int(field) % (ControlledValues::GetValues(field).size() - 1)); });
        setFields({EditorialUseOnly, ExclusiveToQuarrin, ReadyForSale, ExclusiveCoverage, TPlusNominated},
                  [](FieldDef) { return true; });
        setFields({Rank}, [](FieldDef) { return 3; });
        setFields({ShootCountry}, [](FieldDef) { return Refs::UnitedStates(); });
        setFields({CameraShotDate}, [](FieldDef) { return std::optional(DateTime(2021, 3, 5)); });
        filled.asset.SetContentWarnings(AssetContentWarning::Blood | AssetContentWarning::DrugUse);
        filled.asset.SetSiteDestination({3, 1});
        filled.asset.SetIptcSubjects({2});
        filled.asset.SetCollectionCode("ZEN");
        SendUneditedFieldsToo(filled.asset);
        return filled;
    }

    /// Usually, a message contains only the fields that the user has edited. After this call, it contains all.
    static void SendUneditedFieldsToo(Asset& asset) { asset.SetNeedsFullWrite(true); }

    static void SetFieldRules(AssetAPIType type, const std::map<FieldDef, FieldRestriction>& rules) {
        Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].Fields = rules; });
    }

    static QStringList GetSentFields(const Asset& asset) {
        QStringList names;
        for (const auto& [name, value] : KRT_Contribution_PUT(asset, {}))
            names << name;
        return names;
    }

    /// A term of the vocabulary, as the portal returns it with a contribution.
    struct ReturnedTerm {
        const char* label;
        /// The term's name in the catalogue, before and after the program has read the portal's answer.
        QString storedName, expectedName;
        QString returnedName;
        /// Words that the catalogue knows as keywords for this term. The ambiguous ones also mean another term.
        QStringList ambiguousWords = {}, unambiguousWords = {};
        const char* keywordLanguage = "en";
    };

    /// Returns the term's name in the catalogue after the program has read the portal's answer.
    static QString GetNameAfterReading(const ReturnedTerm& returned) {
        constexpr qint32 TermID = 7, OtherTermID = 8;
        Dbs::Terms().Clear();
        Dbs::Tags().Clear();
        TermRefs oneMeaning;
        oneMeaning.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(TermID, returned.storedName))->ID());
        TermRefs twoMeanings = oneMeaning;
        twoMeanings.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(OtherTermID, "another"))->ID());
        for (const QString& word : returned.unambiguousWords)
            Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(word, oneMeaning));
        for (const QString& word : returned.ambiguousWords)
            Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(word, twoMeanings));
        const auto setLanguage = [](const Language& language) {
            Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
        };
        setLanguage(Refs::Languages().GetForLocale(returned.keywordLanguage));
        KRT_Contribution contribution;
        contribution.keywords = {{.term_id = QString::number(TermID), .term = returned.returnedName, .valid = true}};
        TermRefs().RegisterAndAddTerms(contribution.Terms());
        const QString name = Dbs::Terms()[TermID]->EnglishText();
        setLanguage(Refs::Languages().DefaultLanguage());
        return name;
    }

    /// Returns the program's rules for the fields of this type of asset, after reading the portal's rules.
    static std::map<FieldDef, FieldRestriction> ReadFieldRules(const QByteArray& json, AssetAPIType type) {
        return ReadFromKRT(Json::Read<KRT_FieldRestrictions>(json), type).Fields;
    }

    /// Converts a release into the message that creates it on the portal, and reads this message back.
    static ReleaseFields SendAndReadBack(const Release& release) {
        Release received;
        ReadFromKRT(received, Json::Read<KRT_Release>(Json::Write(KRT_ReleaseCreate(Batch(), release))));
        return received.Data();
    }

    /// Returns a release with the personal data of a model.
    static Release MakeReleaseWithPersonalData(ReleaseType type) {
        Release release;
        release.Change([&](ReleaseFields& f) {
            f.Type = type;
            f.Gender = ReleaseGender::PreferNotToSay;
            f.Enhanced = ReleaseEnhanced::Yes;
            f.BirthDate = DateTime(1985, 7, 4);
            f.Ethnicities = {Ethnicity::All()[3].DbsIdx};
        });
        return release;
    }
};

TEST_F(MessagesTest, AnAssetThatWasSentAndReadBackHasTheSameValues) {
    const auto [sent, fields] = MakeVideoWithAllFields();
    KRT_Contribution_PUT message(sent, {});
    // Turn the message into an answer of the portal, which has another format for this date, and always a status.
    message["recorded_date"] = nullptr;
    message["status"] = "open";
    const Asset received = ReadContribution(Json::Write(message));
    for (const FieldDef field : fields)
        EXPECT_EQ(received.GetField(field), sent.GetField(field))
            << "another value came back for " << Enum<FieldDef>::GetName(field).toString().toStdString();
    EXPECT_EQ(received.ContentWarnings(), sent.ContentWarnings());
    EXPECT_EQ(received.SiteDestination(), sent.SiteDestination());
    EXPECT_EQ(received.IptcSubjects(), sent.IptcSubjects());
    EXPECT_EQ(received.CollectionCode(), "ZEN");
    EXPECT_THAT(Events(), IsEmpty()) << "the program reported a value as unknown";
}

TEST_F(MessagesTest, DatesAndWarningsAreSentInThePortalsFormat) {
    Asset asset = MakeVideoWithAllFields().asset;
    asset.SetShootDate(DateTime(2021, 3, 5));
    asset.SetContentWarnings(AssetContentWarning::Blood | AssetContentWarning::DrugUse);
    KRT_Contribution_PUT message(asset, {});
    EXPECT_EQ(message.value("camera_shot_date"), "3/5/2021");
    EXPECT_EQ(message.value("recorded_date"), "2021-3-5");
    EXPECT_EQ(message.value("content_warnings").dump(), R"(["blood","drugs"])");
}

TEST_F(MessagesTest, AMessageThatIsCreatedWithoutKeywordsLeavesTheKeywordsOut) {
    // The portal then keeps its keywords. An empty list would delete them.
    const Asset asset = MakeVideoWithAllFields().asset;
    const std::nullopt_t withoutKeywords = std::nullopt;
    EXPECT_TRUE(KRT_Contribution_PUT(asset, withoutKeywords).value("keywords").is_null());
}

TEST_F(MessagesTest, OnlyFieldsThatTheSiteAndTheRulesAllowAreSent) {
    // The program sends a field only if the portal's rules for the type of asset allow it, and if the account's site
    // has it. The ID, the title ("headline") and the description ("caption") need no rule.
    Asset asset(*AddBatch(BatchType::EditorialVideo));
    SendUneditedFieldsToo(asset);
    asset.SetCity("Oslo");
    asset.SetCreditLine("Mine");
    asset.SetShootDate(DateTime(2021, 3, 5));
    const FieldRestriction writable = {}, readOnly = {FieldRestriction::ReadOnly};
    // The portal has only one type for editorial videos. In spite of its name, it serves both sites.
    SetFieldRules(AssetAPIType::QuarrinEditorialVideo,
                  {{FieldDef::City, writable}, {FieldDef::CreditLine, readOnly}, {FieldDef::CreatedDate, writable}});
    // Lumbre has no field for the city.
    SetDomain(Lumbre);
    EXPECT_THAT(GetSentFields(asset), ElementsAre("id", "headline", "caption", "created_date"));
    // Quarrin requires a subject for each editorial video. So the program always sends one, here its default.
    SetDomain(Quarrin);
    EXPECT_THAT(GetSentFields(asset),
                ElementsAre("id", "headline", "caption", "created_date", "city", "iptc_subjects"));
}

TEST_F(MessagesTest, AnEmptyFieldIsSentWithTheDefaultOfItsRule) {
    SetDomain(Quarrin);
    Asset asset(*AddBatch(BatchType::EditorialVideo));
    SendUneditedFieldsToo(asset);
    SetFieldRules(AssetAPIType::QuarrinEditorialVideo,
                  {{FieldDef::Copyright, {FieldRestriction::HasDefault, "Theirs"}},
                   {FieldDef::SiteDestination, {FieldRestriction::HasDefault, R"(["Editorial"])"}}});
    KRT_Contribution_PUT message(asset, {});
    EXPECT_EQ(message.value("copyright"), "Theirs");
    EXPECT_EQ(message.value("site_destination").dump(), R"(["Editorial"])");
}

TEST_F(MessagesTest, AnEditorialVideoWithoutASubjectIsSentWithADefaultSubject) {
    // The portal requires a subject for these videos, but has no default.
    SetDomain(Quarrin);
    Asset asset(*AddBatch(BatchType::EditorialVideo));
    SendUneditedFieldsToo(asset);
    constexpr qint32 DefaultSubject = 167;
    const std::string subject = ControlledValues::GetValue(FieldDef::IptcSubjects, DefaultSubject).toStdString();
    EXPECT_EQ(KRT_Contribution_PUT(asset, {}).value("iptc_subjects").dump(), "[\"" + subject + "\"]");
}

TEST_F(MessagesTest, EachStateOfAContributionGivesItsAssetAStatus) {
    using enum AssetStatus;
    const std::pair<QByteArray, AssetStatus> cases[] = {
        {R"({"status":"open"})", New},
        {R"({"status":"open","submittable":true})", ReadySubmit},
        {R"({"status":"open","submittable":true,"submitted_at":"2021-03-05T10:00:00Z"})", Submitted},
        {R"({"status":"submitted"})", Submitted},
        {R"({"status":"queued"})", Submitted},
        {R"({"status":"awaiting_review"})", Submitted},
        {R"({"status":"accepted"})", Active},
        {R"({"status":"published"})", Active},
        {R"({"status":"revisable"})", Revise},
        {R"({"status":"rejected"})", Rejected},
        {R"({"status":"invalid"})", Invalid},
        {R"({"status":"resubmitted"})", Resubmitted},
    };
    for (const auto& [contribution, status] : cases)
        EXPECT_EQ(ReadContribution(contribution).Status(), status) << contribution.data();
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(MessagesTest, AnUnknownStateOfAContributionIsReported) {
    // The portal writes its states in lower case, so this is none of them.
    EXPECT_EQ(ReadContribution(R"({"status":"Open"})").Status(), AssetStatus::Unknown);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::UnknownContributionStatus));
}

TEST_F(MessagesTest, AnAssetKeepsThePathOfItsFileWhenThePortalReturnsTheFilesName) {
    Asset asset;
    asset.SetFileOrigPath("/photos/a.eps");
    const Asset updated = ReadContribution(R"({"status":"published","file_name":"b.eps"})", asset);
    EXPECT_EQ(updated.FileOrigPath(), "/photos/a.eps");
}

TEST_F(MessagesTest, AFileNameFromThePortalLosesItsFolders) {
    const Asset asset = ReadContribution(R"({"status":"published","raster_file_name":"/etc/..\\ssh/key"})");
    EXPECT_EQ(asset.RasterOrigPath(), "key") << "the portal can name a file in any folder of this computer";
}

TEST_F(MessagesTest, AnAssetKeepsAWidthThatThePortalDoesNotKnow) {
    Asset asset;
    asset.SetImageWidth(600);
    const Asset updated = ReadContribution(R"({"status":"published","image_height":400})", asset);
    EXPECT_EQ(updated.ImageWidth(), 600);
    EXPECT_EQ(updated.ImageHeight(), 400);
}

TEST_F(MessagesTest, AMissingLumbreIDAndAnEmptyRankCanBeRead) {
    constexpr qint64 NoLumbreID = -1;
    EXPECT_EQ(ReadContribution(R"({"status":"published","rank":null})").LumbreID(), NoLumbreID);
}

TEST_F(MessagesTest, APublishedAssetWithANominationHasBeenAcceptedForTalliskPlus) {
    // The user can nominate an asset for the collection Tallisk Plus. After the review, the portal's field for the
    // nomination says whether the reviewers have agreed. The collection's name in the answer stays "Tallisk".
    SetDomain(Lumbre);
    const Asset asset =
        ReadContribution(R"({"status":"published","collection_cfw_name":"Tallisk","nominate_for_tallisk_plus":true})");
    EXPECT_EQ(asset.RawLumbreCollection(), AssetLumbreCollection::TalliskPlus);
    EXPECT_TRUE(asset.TPlusAccepted());
    EXPECT_FALSE(asset.TPlusNominated()) << "the asset counts as waiting for a decision";
}

TEST_F(MessagesTest, AnInvalidShootDateIsReportedAndReplacedByTheCreationDate) {
    // The portal writes the month first, so there is no 14/3.
    const Asset asset = ReadContribution(
        R"({"status":"published","camera_shot_date":"14/3/2021","created_date":"3/14/2021 1:05:09 PM"})");
    EXPECT_EQ(asset.ShootDate(), DateTime(2021, 3, 14, 1, 5, 9));
    EXPECT_THAT(Events(), ElementsAre(AppEvent::PortalDateUnreadable));
}

TEST_F(MessagesTest, TheTimeOfAnUploadIsConvertedToUtc) {
    const Asset asset = ReadContribution(R"({"status":"published","created_at":"2021-03-14T10:00:00+02:00"})");
    EXPECT_EQ(asset.RawUploadedAt(), DateTime(2021, 3, 14, 8));
}

TEST_F(MessagesTest, AKeywordWhoseIDIsNoNumberIsSkipped) {
    const auto terms = Json::Read<KRT_Contribution>(R"({"keywords":[{"term_id":"12a","term":"lake","valid":true},
        {"term_id":"7","term":"sea","valid":true}]})")
                           .Terms();
    ASSERT_EQ(terms.size(), 1u);
    EXPECT_EQ(terms[0]->ID(), 7);
}

TEST_F(MessagesTest, AKeywordThatIsNotInTheAgencysVocabularyIsReadAsACandidate) {
    // A candidate is a word that the user suggests for the vocabulary. The portal marks it as not valid.
    const auto terms =
        Json::Read<KRT_Contribution>(R"({"keywords":[{"term_id":"8","term":"my dog","valid":false}]})").Terms();
    ASSERT_EQ(terms.size(), 1u);
    EXPECT_TRUE(terms[0]->IsCandidate());
}

TEST_F(MessagesTest, ATermGetsTheNameThatThePortalReturnsUnlessThisNameIsAmbiguous) {
    // The portal returns the keywords of an asset as terms of the agency's vocabulary, and the catalogue stores their
    // new names. But an ambiguous word such as "crane" must not replace the name "crane - lifting device". Otherwise,
    // nobody could distinguish this term from the bird.
    const ReturnedTerm cases[] = {
        {.label = "the portal returns an ambiguous word",
         .storedName = "crane - lifting device",
         .expectedName = "crane - lifting device",
         .returnedName = "Crane",
         .ambiguousWords = {"crane", "cranes"}},
        {.label = "the portal returns the plural of an ambiguous word",
         .storedName = "crane - lifting device",
         .expectedName = "crane - lifting device",
         .returnedName = "cranes",
         .ambiguousWords = {"crane", "cranes"}},
        {.label = "the portal returns an ambiguous word whose accents are separate characters",
         .storedName = "résumé - CV",
         .expectedName = "résumé - CV",
         .returnedName = u"re\u0301sume\u0301"_qs,
         .ambiguousWords = {"résumé"}},
        {.label = "the portal returns an ambiguous word, and the keyword language isn't English",
         .storedName = "jaguar - big cat",
         .expectedName = "jaguar - big cat",
         .returnedName = "jaguar",
         .ambiguousWords = {"jaguar"},
         .keywordLanguage = "de"},
        {.label = "the agency has renamed the term",
         .storedName = "crane - lifting device",
         .expectedName = "derrick",
         .returnedName = "derrick",
         .ambiguousWords = {"crane"}},
        {.label = "the portal returns a keyword with only one meaning",
         .storedName = "sneakers",
         .expectedName = "trainers",
         .returnedName = "trainers",
         .unambiguousWords = {"sneakers", "trainers"}},
        {.label = "the stored name is in another language",
         .storedName = "strand",
         .expectedName = "beach",
         .returnedName = "beach",
         .unambiguousWords = {"beach"}},
    };
    for (const ReturnedTerm& test : cases)
        EXPECT_EQ(GetNameAfterReading(test), test.expectedName) << test.label;
}

TEST_F(MessagesTest, LumbreAcceptsNoEditorialVideosAndQuarrinNoIllustrations) {
    SignIn(agency_, AgencySite::Lumbre);
    for (const auto& [type, name] : EnumMembers<BatchType>)
        EXPECT_EQ(Account().Roles.UserCanUpload(type), type != BatchType::EditorialVideo)
            << "Lumbre, " << name.toString().toStdString();
    SignIn(agency_, AgencySite::Quarrin);
    for (const auto& [type, name] : EnumMembers<BatchType>)
        EXPECT_EQ(Account().Roles.UserCanUpload(type), type != BatchType::Illustration)
            << "Quarrin, " << name.toString().toStdString();
}

TEST_F(MessagesTest, ABatchOfAnyTypeIsTheSameAfterItWasCreatedOnThePortalAndReadBack) {
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        SignIn(agency_, site);
        for (const auto& [type, name] : EnumMembers<BatchType>) {
            if (!Account().Roles.UserCanUpload(type))
                continue;
            SCOPED_TRACE(name.toString().toStdString());
            Batch sent;
            sent.Change([&](BatchFields& f) {
                f.Type = type;
                f.Name = name.toString();
                f.Note = "Ünïcode";
                f.EventType = BatchEventType::Sports;
            });
            Batch received;
            ReadFromKRT(received, WaitFor(KRTCmd::CreateSubmissionBatchAsync(sent, {})));
            EXPECT_EQ(received.Type(), type);
            EXPECT_EQ(received.Name(), sent.Name());
            EXPECT_EQ(received.Note(), sent.Note());
            EXPECT_EQ(received.Status(), BatchStatus::Active);
            // Only some types of batches have an event.
            EXPECT_EQ(received.EventType(), received.AllowEventType() ? BatchEventType::Sports : BatchEventType::None);
        }
    }
}

TEST_F(MessagesTest, AnUnsentNameOfABatchIsKeptUntilThePortalClosesTheBatch) {
    Batch batch;
    batch.Change([](BatchFields& f) { f.Name = "Mine"; });
    // This flag says that the portal doesn't have the user's changes yet.
    batch.SetStockDirtyAndFailCount(true);
    auto answer =
        Json::Read<KRT_SubmissionBatch>(R"({"status":"open","submission_type":"photo","submission_name":"Theirs"})");
    ReadFromKRT(batch, answer);
    EXPECT_EQ(batch.Name(), "Mine");

    // The portal accepts no more changes of a closed batch. So the program gives up the unsent name.
    answer.status = "closed";
    ReadFromKRT(batch, answer);
    EXPECT_EQ(batch.Name(), "Theirs");
    EXPECT_FALSE(batch.StockDirty());
    EXPECT_EQ(batch.Status(), BatchStatus::Closed);
}

TEST_F(MessagesTest, ABatchWithAssetsToReviseHasTheStatusToRevise) {
    Batch batch;
    ReadFromKRT(batch, Json::Read<KRT_SubmissionBatch>(R"({"status":"open","submission_type":"photo",
        "submission_name":"Coast","contributions_count":null,"revisable_contributions_count":2})"));
    EXPECT_EQ(batch.Status(), BatchStatus::ToRevise);
}

TEST_F(MessagesTest, AModelReleaseThatWasSentAndReadBackHasTheSamePersonalData) {
    const Release sent = MakeReleaseWithPersonalData(ReleaseType::Model);
    const ReleaseFields received = SendAndReadBack(sent);
    EXPECT_EQ(received.Type, ReleaseType::Model);
    EXPECT_EQ(received.Gender, sent.Gender());
    EXPECT_EQ(received.Enhanced, sent.Enhanced());
    EXPECT_EQ(received.BirthDate, sent.BirthDate());
    EXPECT_EQ(received.Ethnicities, sent.Data().Ethnicities);
}

TEST_F(MessagesTest, APropertyReleaseIsSentWithoutPersonalData) {
    // The user may have changed the type of the release after entering these data.
    const ReleaseFields received = SendAndReadBack(MakeReleaseWithPersonalData(ReleaseType::Property));
    EXPECT_EQ(received.Type, ReleaseType::Property);
    EXPECT_EQ(received.Gender, ReleaseGender::NotGiven);
    EXPECT_EQ(received.Enhanced, ReleaseEnhanced::NotAnswered);
    EXPECT_EQ(received.BirthDate, std::nullopt);
    EXPECT_THAT(received.Ethnicities, IsEmpty());
}

TEST_F(MessagesTest, AReviewIsLinkedToItsAssetsAndAReasonToItsReview) {
    // The catalogue has only the second of the two reviewed assets.
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.KRTID = "8"; });
    const auto answer = Json::Read<KRT_Review>(R"({"id":"3","status":"to_revise","contribution_ids":["9","8"],
        "review_revision_reasons":[{"id":57,"contribution_review_id":3,"title":"Noise"}]})");
    const auto review = std::make_shared<Review>();
    ReadFromKRT(*review, answer);
    Dbs::Reviews().AddOrUpdate(review);
    EXPECT_EQ(review->Status(), ReviewStatus::ToRevise);
    EXPECT_THAT(review->AssetIDs(), ElementsAre(asset->ID()));

    Reason reason;
    ReadFromKRT(reason, answer.review_revision_reasons->at(0));
    EXPECT_EQ(reason.ReviewID(), review->ID());
    EXPECT_EQ(reason.KRTID(), "57");
    EXPECT_EQ(reason.Title(), "Noise");
}

TEST_F(MessagesTest, OnlyRolesForTheAccountsSiteAllowUploads) {
    // An exclusive role says that the user sells such work only through Lumbre. It doesn't allow uploads by itself. For
    // videos, the user would also need the role "lumbre_video".
    Roles roles;
    roles.ReadFromKRT({"lumbre_photo", "lumbre_exclusive_video", "quarrin_video"});
    SetDomain(Lumbre);
    EXPECT_TRUE(roles.UserCanUpload(BatchType::Photo));
    EXPECT_FALSE(roles.UserCanUpload(BatchType::Video)) << "the role for Quarrin allows uploads to Lumbre";
    EXPECT_FALSE(roles.UserCanUpload(BatchType::EditorialVideo)) << "Lumbre has no editorial videos";
    SetDomain(Quarrin);
    EXPECT_FALSE(roles.UserCanUpload(BatchType::Photo)) << "the role for Lumbre allows uploads to Quarrin";
    EXPECT_TRUE(roles.UserCanUpload(BatchType::Video));
}

TEST_F(MessagesTest, AnExclusiveRoleCountsForItsSiteAndTypeOfMedia) {
    // This user sells videos only through Lumbre. The two other roles are ordinary ones.
    Roles roles;
    roles.ReadFromKRT({"lumbre_exclusive_video", "lumbre_photo", "quarrin_video"});
    SetDomain(Lumbre);
    EXPECT_TRUE(roles.UserIsExclusive(BatchType::Video));
    EXPECT_FALSE(roles.UserIsExclusive(BatchType::Photo));
    SetDomain(Quarrin);
    EXPECT_FALSE(roles.UserIsExclusive(BatchType::Video)) << "the role for Lumbre counts for Quarrin";
    EXPECT_FALSE(roles.UserIsExclusive(BatchType::Photo));
    // Unlike UserIsExclusive, this function asks about both sites.
    EXPECT_TRUE(roles.UserIsExclusiveForAssetType(AssetType::Video));
}

TEST_F(MessagesTest, AUserCountsAsExclusiveForATypeThatTheSiteDoesNotAccept) {
    // A user counts as exclusive if no exclusive role is missing. Lumbre accepts no editorial videos, so it has no such
    // role that the user could lack.
    Roles roles;
    roles.ReadFromKRT({"lumbre_photo"});
    SetDomain(Lumbre);
    EXPECT_TRUE(roles.UserIsExclusive(BatchType::EditorialVideo));
}

TEST_F(MessagesTest, QuarrinSellsTheWorkOfItsOwnAccountsAndExclusiveWorkOfLumbre) {
    // The agency has two sites, Lumbre and Quarrin. Each account belongs to one of them. Quarrin sells all work of its
    // own accounts. Of Lumbre's accounts, it sells only what they sell exclusively through Lumbre, here the videos.
    Roles roles;
    roles.ReadFromKRT({"lumbre_photo", "lumbre_exclusive_video"});
    SetDomain(Lumbre);
    EXPECT_TRUE(roles.CanHaveQRNVideos());
    EXPECT_FALSE(roles.CanHaveQRNImages()) << "Quarrin sells photos that are not exclusive to Lumbre";
    SetDomain(Quarrin);
    EXPECT_TRUE(roles.CanHaveQRNImages()) << "Quarrin doesn't sell the photos of its own account";
}

TEST_F(MessagesTest, ThePortalsFieldRulesCanBeRead) {
    // The portal may write the name of a field in upper case. The program ignores fields that it doesn't know. It has
    // no control for the field "embargo".
    using enum FieldRestriction::Flag;
    const auto answer = Json::Read<KRT_FieldRestrictions>(R"({"max_batch_size":40,"body":{
        "HEADLINE":{"required_for_publish":true}, "no_such_field":{}, "rank":{"default_value":12},
        "site_destination":{"restriction":"read_only","default_value":["a","b"]},
        "embargo":{"required_for_publish":true}}})");
    const std::map<FieldDef, FieldRestriction> expected = {
        {FieldDef::Title, {Required}},
        {FieldDef::Embargo, {Required}},
        {FieldDef::Rank, {HasDefault, "12"}},
        {FieldDef::SiteDestination, {ReadOnly | HasDefault, R"(["a","b"])"}},
    };
    const auto rules = ReadFromKRT(answer, AssetAPIType::LumbreEditorialPhoto);
    EXPECT_EQ(rules.Fields, expected);
    EXPECT_EQ(rules.MaxBatchSize, 40);
    EXPECT_THAT(rules.DefsMissingUI(), ElementsAre(FieldDef::Embargo))
        << "these are not the required fields that the user can't edit";
}

TEST_F(MessagesTest, TheEventIDOfLumbresEditorialPhotosIsShownAlthoughThePortalHidesIt) {
    // The portal's rules say which fields the program hides. For the event ID, the program makes one exception:
    // it shows this field for editorial photos of the site Lumbre.
    const auto isEventIDHidden = [](AssetAPIType type) {
        return ReadFieldRules(R"({"body":{"event_id":{"restriction":"hidden"}}})", type)
            .at(FieldDef::EventID)
            .Is(FieldRestriction::Hidden);
    };
    EXPECT_FALSE(isEventIDHidden(AssetAPIType::LumbreEditorialPhoto));
    EXPECT_TRUE(isEventIDHidden(AssetAPIType::QuarrinEditorialVideo)) << "the exception counts for other types, too";
}

TEST_F(MessagesTest, TwoFieldsAboutTheSaleAreHiddenIfThePortalRequiresNoValue) {
    // In these rules, the portal shows the fields "Pulled reason" and "Ready for sale", but requires no value. The
    // program then hides both fields, and makes each new asset ready for sale.
    using enum FieldRestriction::Flag;
    const QByteArray visibleAndOptional = R"({"body":{"pulled_reason":{},"ready_for_sale":{}}})";
    const QString readyForSaleInNewAssets = "true";
    const std::map<FieldDef, FieldRestriction> expected = {
        {FieldDef::PulledReason, {Hidden}},
        {FieldDef::ReadyForSale, {Hidden, readyForSaleInNewAssets}},
    };
    EXPECT_EQ(ReadFieldRules(visibleAndOptional, AssetAPIType::LumbreEditorialPhoto), expected);
    EXPECT_EQ(ReadFieldRules(visibleAndOptional, AssetAPIType::QuarrinEditorialVideo), expected);
}

TEST_F(MessagesTest, EditorialVideosGetTheProgramsDefaultsForTwoFieldsIfThePortalHasNone) {
    // The portal can name a default value for a field. Here it has none for the clip type and the source code. For
    // editorial videos, the program then adds its own defaults.
    using enum FieldRestriction::Flag;
    const QByteArray withoutDefaults = R"({"body":{"clip_type":{},"source_code":{}}})";
    constexpr qint32 PositionInListOfSourceCodes = 19;
    const QString defaultSourceCode = ControlledValues::GetKey(FieldDef::SourceCode, PositionInListOfSourceCodes);
    const std::map<FieldDef, FieldRestriction> rulesOfVideos = {
        {FieldDef::ClipType, {HasDefault, "News footage"}},
        {FieldDef::SourceCode, {HasDefault, defaultSourceCode}},
    };
    EXPECT_EQ(ReadFieldRules(withoutDefaults, AssetAPIType::QuarrinEditorialVideo), rulesOfVideos);
    const std::map<FieldDef, FieldRestriction> rulesOfPhotos = {{FieldDef::ClipType, {}}, {FieldDef::SourceCode, {}}};
    EXPECT_EQ(ReadFieldRules(withoutDefaults, AssetAPIType::LumbreEditorialPhoto), rulesOfPhotos);
}

} // namespace

} // namespace Velmora
