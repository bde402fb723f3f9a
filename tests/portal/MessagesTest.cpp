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

using testing::ElementsAre;
using MessagesTest = PortalTest;

/// Returns the asset after reading this JSON of a contribution into it.
Asset ReadContribution(const QByteArray& json, Asset asset = {}) {
    Json::Read<KRT_Contribution>(json).ReadAssetFromKRT(asset);
    return asset;
}

void AllowEveryField(AssetAPIType type) {
    Dbs::Admin().Change([&](AdminFields& f) {
        for (const auto& [field, name] : EnumMembers<FieldDef>)
            f.FieldRestrictions.ByType[type].Fields[field] = {};
    });
}

TEST_F(MessagesTest, EveryFieldThatIsSentCanBeReadBack) {
    using enum FieldDef;
    SetDomain("quarrin.example");
    AllowEveryField(AssetAPIType::QuarrinVideo);
    Asset sent(*AddBatch(BatchType::Video));
    std::vector<FieldDef> fields;
    const auto setFields = [&](std::initializer_list<FieldDef> group, const auto& makeValue) {
        for (const FieldDef field : group) {
            sent.SetField(field, makeValue(field));
            fields.push_back(field);
        }
    };
    setFields({Title, Description, EventID, FrameSize, OriginalFrameSize, CreditLine, Copyright, City, ProvinceState,
               ContentProviderName, AlternateId, SpecialInstructions, MasteredToCompression},
              [](FieldDef field) { return QString("港 \"Ø\" %1").arg(int(field)); });
    setFields({FrameComposition, FrameRate, MediaFormat, OriginalFrameComposition, OriginalFrameRate,
               OriginalMediaFormat, ContentProviderTitle, ParentSource, PreferredLicenseModel, ReleaseInformation,
               PulledReason, ClipType, Source, ShotSpeed, VisualColor, IptcCategory, SourceCode, RiskCategory,
               RawMediaType},
              [](FieldDef field) { return qint32(1 + int(field) % (ControlledValues::GetValues(field).size() - 1)); });
    setFields({EditorialUseOnly, ExclusiveToQuarrin, ReadyForSale, ExclusiveCoverage, TPlusNominated},
              [](FieldDef) { return true; });
    setFields({Rank}, [](FieldDef) { return 3; });
    setFields({ShootCountry}, [](FieldDef) { return Refs::UnitedStates(); });
    setFields({CameraShotDate}, [](FieldDef) { return std::optional(DateTime(2021, 3, 5)); });
    sent.SetContentWarnings(AssetContentWarning::Blood | AssetContentWarning::DrugUse);
    sent.SetSiteDestination({3, 1});
    sent.SetIptcSubjects({2});
    sent.SetCollectionCode("ZEN");

    sent.SetNeedsFullWrite(true);
    KRT_Contribution_PUT message(sent, {});
    EXPECT_EQ(message.value("camera_shot_date"), "3/5/2021");
    EXPECT_EQ(message.value("recorded_date"), "2021-3-5");
    EXPECT_EQ(message.value("content_warnings").dump(), R"(["blood","drugs"])");
    EXPECT_TRUE(message.value("keywords").is_null());
    // The portal's answers have another format for this date, and always a status.
    message["recorded_date"] = nullptr;
    message["status"] = "open";
    const Asset back = ReadContribution(Json::Write(message));
    for (const FieldDef field : fields)
        EXPECT_EQ(back.GetField(field), sent.GetField(field))
            << "another value came back for " << Enum<FieldDef>::GetName(field).toString().toStdString();
    EXPECT_EQ(back.ContentWarnings(), sent.ContentWarnings());
    EXPECT_THAT(back.SiteDestination(), ElementsAre(3, 1));
    EXPECT_THAT(back.IptcSubjects(), ElementsAre(2));
    EXPECT_EQ(back.CollectionCode(), "ZEN");
    EXPECT_THAT(Events(), testing::IsEmpty());
}

TEST_F(MessagesTest, OnlyFieldsThatTheSiteAndTheRulesAllowAreSent) {
    Asset asset(*AddBatch(BatchType::EditorialVideo));
    asset.SetNeedsFullWrite(true);
    asset.SetCity("Oslo");
    asset.SetCreditLine("Mine");
    asset.SetShootDate(DateTime(2021, 3, 5));
    Dbs::Admin().Change([](AdminFields& f) {
        f.FieldRestrictions.ByType[AssetAPIType::QuarrinEditorialVideo].Fields = {
            {FieldDef::City, {}},
            {FieldDef::CreditLine, {FieldRestriction::ReadOnly}},
            {FieldDef::CreatedDate, {}},
            {FieldDef::Copyright, {FieldRestriction::HasDefault, "Theirs"}},
            {FieldDef::SiteDestination, {FieldRestriction::HasDefault, R"(["Editorial"])"}},
        };
    });
    const QByteArray fieldsOfBothSites = R"({"id":"","headline":"","caption":"","created_date":"3/5/2021")";
    SetDomain("lumbre.example");
    EXPECT_EQ(Json::Write(KRT_Contribution_PUT(asset, {})), fieldsOfBothSites + '}');
    SetDomain("quarrin.example");
    constexpr qint32 DefaultVideoSubject = 167;
    EXPECT_EQ(Json::Write(KRT_Contribution_PUT(asset, {})),
              fieldsOfBothSites
                  + R"(,"copyright":"Theirs","city":"Oslo","site_destination":["Editorial"],"iptc_subjects":[")"
                  + ControlledValues::GetValue(FieldDef::IptcSubjects, DefaultVideoSubject).toUtf8() + "\"]}");
}

TEST_F(MessagesTest, EachStateOfAContributionGivesItsAssetAStatus) {
    using enum AssetStatus;
    const std::pair<QByteArray, AssetStatus> cases[] = {
        {R"("open")", New},
        {R"("open","submittable":true)", ReadySubmit},
        {R"("open","submittable":true,"submitted_at":"2021-03-05T10:00:00Z")", Submitted},
        {R"("submitted")", Submitted},
        {R"("queued")", Submitted},
        {R"("awaiting_review")", Submitted},
        {R"("accepted")", Active},
        {R"("published")", Active},
        {R"("revisable")", Revise},
        {R"("rejected")", Rejected},
        {R"("invalid")", Invalid},
        {R"("resubmitted")", Resubmitted},
        {R"("Open")", Unknown},
    };
    for (const auto& [state, status] : cases)
        EXPECT_EQ(ReadContribution(R"({"status":)" + state + '}').Status(), status)
            << "wrong asset status for the state " << state.data();
    EXPECT_THAT(Events(), ElementsAre(AppEvent::UnknownContributionStatus));
}

TEST_F(MessagesTest, ReadingAContributionKeepsTheLocalFileAndIgnoresFoldersInFileNames) {
    SetDomain("lumbre.example");
    Asset local;
    local.SetFileOrigPath("/photos/a.eps");
    local.SetImageWidth(600);
    local.SetTPlusNominated(false);
    const Asset read =
        ReadContribution(R"({"status":"published","file_name":"b.eps","raster_file_name":"/etc/..\\ssh/key",
        "image_height":400,"rank":null,"collection_cfw_name":"Tallisk","nominate_for_tallisk_plus":true,
        "camera_shot_date":"14/3/2021","created_date":"3/14/2021 1:05:09 PM","created_at":"2021-03-14T10:00:00+02:00"})",
                         local);
    EXPECT_EQ(read.FileOrigPath(), "/photos/a.eps");
    EXPECT_EQ(read.RasterOrigPath(), "key") << "the portal can name a file in any folder of this computer";
    EXPECT_EQ(QSize(read.ImageWidth(), read.ImageHeight()), QSize(600, 400));
    EXPECT_EQ(read.LumbreID(), -1);
    EXPECT_EQ(read.RawLumbreCollection(), AssetLumbreCollection::TalliskPlus);
    EXPECT_TRUE(read.TPlusAccepted() && !read.TPlusNominated());
    // The first date is invalid, since it has the day first.
    EXPECT_EQ(read.ShootDate(), DateTime(2021, 3, 14, 1, 5, 9));
    EXPECT_EQ(read.RawUploadedAt(), DateTime(2021, 3, 14, 8)) << "the time isn't in UTC";
    EXPECT_THAT(Events(), ElementsAre(AppEvent::PortalDateUnreadable));
}

TEST_F(MessagesTest, AKeywordWhoseIDIsNoNumberIsSkipped) {
    const auto terms = Json::Read<KRT_Contribution>(R"({"keywords":[{"term_id":"12a","term":"x","valid":true},
        {"term_id":"7","term":"sea","valid":true},{"term_id":"8","term":"my dog","valid":false}]})")
                           .Terms();
    ASSERT_EQ(terms.size(), 2u);
    EXPECT_EQ(terms[0]->ID(), 7);
    EXPECT_TRUE(terms[1]->IsCandidate());
}

TEST_F(MessagesTest, ATermKeepsItsNameWhenThePortalReturnsAnAmbiguousWord) {
    const struct {
        const char* label;
        const char* storedName;
        /// Keywords that the portal has already looked up. Each means this term, and maybe another one.
        QStringList keywords;
        bool isAmbiguous;
        QString returnedName;
        const char* expectedName;
        const char* language = "en";
    } cases[] = {
        {.label = "the returned word has two meanings",
         .storedName = "crane - lifting device",
         .keywords = {"crane", "cranes"},
         .isAmbiguous = true,
         .returnedName = "Crane",
         .expectedName = "crane - lifting device"},
        {.label = "the returned word is an ambiguous plural",
         .storedName = "crane - lifting device",
         .keywords = {"crane", "cranes"},
         .isAmbiguous = true,
         .returnedName = "cranes",
         .expectedName = "crane - lifting device"},
        {.label = "the accents are separate characters",
         .storedName = "résumé - CV",
         .keywords = {"résumé"},
         .isAmbiguous = true,
         .returnedName = u"re\u0301sume\u0301"_qs,
         .expectedName = "résumé - CV"},
        {.label = "the keyword language isn't English",
         .storedName = "jaguar - big cat",
         .keywords = {"jaguar"},
         .isAmbiguous = true,
         .returnedName = "jaguar",
         .expectedName = "jaguar - big cat",
         .language = "de"},
        {.label = "the agency has renamed the term",
         .storedName = "crane - lifting device",
         .keywords = {"crane"},
         .isAmbiguous = true,
         .returnedName = "derrick",
         .expectedName = "derrick"},
        {.label = "the returned word has one meaning",
         .storedName = "sneakers",
         .keywords = {"sneakers", "trainers"},
         .isAmbiguous = false,
         .returnedName = "trainers",
         .expectedName = "trainers"},
        {.label = "the stored name is in another language",
         .storedName = "strand",
         .keywords = {"beach"},
         .isAmbiguous = false,
         .returnedName = "beach",
         .expectedName = "beach"},
    };

    constexpr qint32 TermID = 7, OtherMeaningID = 8;
    for (const auto& c : cases) {
        Dbs::Terms().Clear();
        Dbs::Tags().Clear();
        TermRefs meanings;
        meanings.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(TermID, c.storedName))->ID());
        if (c.isAmbiguous)
            meanings.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(OtherMeaningID, "another"))->ID());
        for (const QString& keyword : c.keywords)
            Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(keyword, meanings));
        Dbs::Options().Change(
            [&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale(c.language); });
        KRT_Contribution contribution;
        contribution.keywords = {{.term_id = QString::number(TermID), .term = c.returnedName, .valid = true}};
        TermRefs().RegisterAndAddTerms(contribution.Terms());
        EXPECT_EQ(Dbs::Terms()[TermID]->EnglishText(), c.expectedName) << "wrong name if " << c.label;
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().DefaultLanguage(); });
    }
}

TEST_F(MessagesTest, EveryTypeOfBatchThatASiteAcceptsCanBeCreatedAndReadBack) {
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        SignIn(agency_, site);
        for (const auto& [type, name] : EnumMembers<BatchType>) {
            Batch sent;
            sent.Change([&](BatchFields& f) {
                f.Type = type;
                f.Name = name.toString();
                f.Note = "Ünïcode";
                f.EventType = BatchEventType::Sports;
            });
            // Lumbre has no editorial videos, and the agency's own site has no illustrations.
            const bool isAccepted =
                type != (site == AgencySite::Lumbre ? BatchType::EditorialVideo : BatchType::Illustration);
            ASSERT_EQ(Account().Roles.UserCanUpload(type), isAccepted);
            if (!isAccepted)
                continue;
            Batch back;
            ReadFromKRT(back, WaitFor(KRTCmd::CreateSubmissionBatchAsync(sent, {})));
            EXPECT_EQ(std::tuple(back.Type(), back.Name(), back.Note(), back.Status()),
                      std::tuple(type, sent.Name(), sent.Note(), BatchStatus::Active));
            EXPECT_EQ(back.EventType(), back.AllowEventType() ? BatchEventType::Sports : BatchEventType::None);
        }
    }
}

TEST_F(MessagesTest, UnsentChangesOfABatchAreKeptUntilThePortalClosesIt) {
    Batch batch;
    batch.Change([](BatchFields& f) { f.Name = "Mine"; });
    batch.SetStockDirtyAndFailCount(true);
    auto answer =
        Json::Read<KRT_SubmissionBatch>(R"({"status":"open","submission_type":"photo","submission_name":"Theirs",
        "contributions_count":null,"revisable_contributions_count":2})");
    ReadFromKRT(batch, answer);
    EXPECT_EQ(std::tuple(batch.Name(), batch.Status()), std::tuple("Mine", BatchStatus::ToRevise));
    answer.status = "closed";
    ReadFromKRT(batch, answer);
    EXPECT_EQ(std::tuple(batch.Name(), batch.Status(), batch.StockDirty()),
              std::tuple("Theirs", BatchStatus::Closed, false));
}

TEST_F(MessagesTest, OnlyAModelReleaseContainsPersonalData) {
    Release sent;
    sent.Change([](ReleaseFields& f) {
        f.Gender = ReleaseGender::PreferNotToSay;
        f.Enhanced = ReleaseEnhanced::Yes;
        f.BirthDate = DateTime(1985, 7, 4);
        f.Ethnicities = {Ethnicity::All()[3].DbsIdx};
    });
    const auto sendAndReadBack = [&] {
        Release back;
        ReadFromKRT(back, Json::Read<KRT_Release>(Json::Write(KRT_ReleaseCreate(Batch(), sent))));
        const ReleaseFields& f = back.Data();
        return std::tuple(f.Type, f.Gender, f.Enhanced, f.BirthDate, f.Ethnicities);
    };
    EXPECT_EQ(sendAndReadBack(), std::tuple(ReleaseType::Model, sent.Gender(), sent.Enhanced(), sent.BirthDate(),
                                            sent.Data().Ethnicities));
    sent.Change([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    EXPECT_EQ(sendAndReadBack(),
              std::tuple(ReleaseType::Property, ReleaseGender::NotGiven, ReleaseEnhanced::NotAnswered,
                         std::optional<DateTime>(), std::vector<qint32>()));
}

TEST_F(MessagesTest, AReviewIsLinkedToItsAssetsAndAReasonToItsReview) {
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
    EXPECT_EQ(std::tuple(reason.ReviewID(), reason.KRTID(), reason.Title()), std::tuple(review->ID(), "57", "Noise"));
}

TEST_F(MessagesTest, OnlyRolesOfTheAccountsSiteAllowUploads) {
    Roles roles;
    roles.ReadFromKRT({"lumbre_photo", "lumbre_exclusive_video", "quarrin_video"});

    struct Rights {
        bool canUpload, isExclusive;
        bool operator==(const Rights&) const = default;
    };

    const auto getRights = [&](BatchType type) {
        return Rights{.canUpload = roles.UserCanUpload(type), .isExclusive = roles.UserIsExclusive(type)};
    };
    SetDomain("lumbre.example");
    EXPECT_EQ(getRights(BatchType::Photo), (Rights{.canUpload = true, .isExclusive = false}));
    EXPECT_EQ(getRights(BatchType::Video), (Rights{.canUpload = false, .isExclusive = true}));
    EXPECT_EQ(getRights(BatchType::EditorialVideo), (Rights{.canUpload = false, .isExclusive = true}))
        << "the site has no editorial videos, so nobody can upload them";
    EXPECT_TRUE(roles.CanHaveQRNVideos() && !roles.CanHaveQRNImages());
    SetDomain("quarrin.example");
    EXPECT_EQ(getRights(BatchType::Photo), (Rights{.canUpload = false, .isExclusive = false}));
    EXPECT_EQ(getRights(BatchType::Video), (Rights{.canUpload = true, .isExclusive = false}));
    EXPECT_TRUE(roles.UserIsExclusiveForAssetType(AssetType::Video) && roles.CanHaveQRNImages());
}

TEST_F(MessagesTest, FieldRulesAreTakenFromThePortalExceptForAFewFields) {
    using enum FieldRestriction::Flag;
    const auto answer = Json::Read<KRT_FieldRestrictions>(R"({"max_batch_size":40,"body":{
        "HEADLINE":{"required_for_publish":true}, "no_such_field":{}, "rank":{"default_value":12},
        "site_destination":{"restriction":"read_only","default_value":["a","b"]}, "embargo":{"required_for_publish":true},
        "event_id":{"restriction":"hidden","default_value":null}, "pulled_reason":{}, "ready_for_sale":{},
        "clip_type":{}, "source_code":{}}})");
    std::map<FieldDef, FieldRestriction> expected = {
        {FieldDef::Title, {Required}},
        {FieldDef::Embargo, {Required}},
        {FieldDef::Rank, {HasDefault, "12"}},
        {FieldDef::SiteDestination, {ReadOnly | HasDefault, R"(["a","b"])"}},
        // The next three rules differ from the portal's.
        {FieldDef::EventID, {}},
        {FieldDef::PulledReason, {Hidden}},
        {FieldDef::ReadyForSale, {Hidden, "true"}},
        {FieldDef::ClipType, {}},
        {FieldDef::SourceCode, {}},
    };
    constexpr qint32 MaxBatchSize = 40;
    const auto rules = ReadFromKRT(answer, AssetAPIType::LumbreEditorialPhoto);
    EXPECT_EQ(rules, (FieldRestrictionsForType{MaxBatchSize, expected}));
    EXPECT_THAT(rules.DefsMissingUI(), ElementsAre(FieldDef::Embargo));

    // For editorial videos, the event ID stays hidden, and two fields get defaults that the portal lacks.
    constexpr qint32 DefaultSourceCode = 19;
    expected[FieldDef::EventID] = {Hidden};
    expected[FieldDef::ClipType] = {HasDefault, "News footage"};
    expected[FieldDef::SourceCode] = {HasDefault, ControlledValues::GetKey(FieldDef::SourceCode, DefaultSourceCode)};
    EXPECT_EQ(ReadFromKRT(answer, AssetAPIType::QuarrinEditorialVideo).Fields, expected);
}

} // namespace

} // namespace Velmora
