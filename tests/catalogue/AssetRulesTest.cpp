#include "catalogue/AssetChanges.h"
#include "catalogue/AssetDigest.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Dateline.h"
#include "catalogue/FilterData.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

class AssetRules : public CatalogueTest {
protected:
    const std::shared_ptr<Batch> photos = AddBatch(BatchType::Photo);
    const std::shared_ptr<Batch> news = AddBatch(BatchType::EditorialPhoto);

    /// Sets the portal's rule for a field of photos on Quarrin.
    static void Require(FieldDef field, qint32 flags = FieldRestriction::Required) {
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field] = {flags, {}};
        });
    }

    /// An asset without errors.
    std::shared_ptr<Asset> AddValid(const std::shared_ptr<Batch>& batch) {
        return AddAsset(batch, [](AssetFields& f) {
            f.Title = "Harbour";
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
        });
    }
};

TEST_F(AssetRules, AnInvalidValueOfAFieldIsAnError) {
    SetDomain("quarrin.example");
    news->Change([](BatchFields& f) { f.EventID = "7654321"; });
    const auto photo = AddValid(photos);
    const auto report = AddValid(news);
    const DateTime now = DateTime::Now();

    const struct {
        const Asset& asset;
        FieldDef field;
        FieldValue value;
        const char* expectedError;
    } cases[] = {
        {*photo, FieldDef::Title, QString(), "Enter a title of 1 to 255 characters."},
        {*photo, FieldDef::Title, QString(255, 'x'), ""},
        {*photo, FieldDef::Title, QString(256, 'x'), "Enter a title of 1 to 255 characters."},
        {*photo, FieldDef::Description, QString(), ""},
        {*photo, FieldDef::Description, QString(2000, 'x'), ""},
        {*photo, FieldDef::Description, QString(2001, 'x'), "Enter a description of up to 2000 characters."},
        {*photo, FieldDef::CameraShotDate, std::optional<DateTime>(), ""},
        {*photo, FieldDef::CameraShotDate, std::optional(now.AddHours(23)), ""},
        {*photo, FieldDef::CameraShotDate, std::optional(now.AddHours(25)),
         "The date must not be in the future or before 1754."},
        {*photo, FieldDef::CameraShotDate, std::optional(DateTime(1754, 1, 1)), ""},
        {*photo, FieldDef::CameraShotDate, std::optional(DateTime(1753, 12, 31)),
         "The date must not be in the future or before 1754."},
        {*photo, FieldDef::ShootCountry, static_cast<const Country*>(nullptr),
         "Choose the country where the asset was created."},
        {*photo, FieldDef::EventID, QString(), ""},
        {*photo, FieldDef::EventID, QString("12345"), "This is not a valid brief ID."},
        {*photo, FieldDef::EventID, QString("123456"), ""},
        {*photo, FieldDef::EventID, QString("1234567890"), ""},
        {*photo, FieldDef::EventID, QString("12345678901"), "This is not a valid brief ID."},
        {*report, FieldDef::EventID, QString("7654321"), ""},
        {*report, FieldDef::EventID, QString("123456"), "Event ID does not match the ID of the batch."},
        {*photo, FieldDef::Keywords, 4, "Use 5 to 50 keywords (now 4)."},
        {*photo, FieldDef::Keywords, 50, ""},
        {*photo, FieldDef::Keywords, 51, "Use 5 to 50 keywords (now 51)."},
        {*photo, FieldDef::Releases, 2, "At least one release has errors."},
        {*photo, FieldDef::City, QString(), ""},
        {*photo, FieldDef::Audio, false, ""},
        {*photo, FieldDef::Exclusions, QString(), ""},
    };

    for (const auto& [asset, field, value, expectedError] : cases)
        EXPECT_EQ(asset.ErrorStrings(field, value).join('|'), expectedError)
            << Enum<FieldDef>::GetName(field).toString().toStdString();
    EXPECT_EQ(photo->ErrorCount(), 0);
    EXPECT_EQ(photo->ErrorStringHtml(), "<ul></ul>");
}

TEST_F(AssetRules, AnEmptyFieldIsAnErrorIfThePortalRequiresIt) {
    SetDomain("quarrin.example");
    const auto photo = AddValid(photos);
    const auto report = AddValid(news);
    Require(FieldDef::City);
    Require(FieldDef::Source, FieldRestriction::Required | FieldRestriction::HasDefault);
    Require(FieldDef::RecordedDate);
    Require(FieldDef::Description);
    Require(FieldDef::RawMediaType);
    EXPECT_EQ(photo->ErrorStrings(FieldDef::City), QStringList("City is required."));
    EXPECT_EQ(photo->ErrorStrings(FieldDef::City, QString(" ")), QStringList());
    EXPECT_EQ(photo->ErrorStrings(FieldDef::Source), QStringList()) << "the portal has a default for this field";
    EXPECT_EQ(photo->ErrorStrings(FieldDef::CameraShotDate).size(), 1)
        << "the portal requires one of its three dates, which are one date here";
    EXPECT_EQ(photo->ErrorStrings(FieldDef::RawMediaType), QStringList());
    EXPECT_EQ(photo->ErrorStrings(FieldDef::RawMediaType, 0).size(), 1);
    EXPECT_EQ(photo->ErrorCount(), 3);
    EXPECT_EQ(report->ErrorCount(), 1) << "the description is required as soon as any type of asset requires it";
}

TEST_F(AssetRules, ErrorsAreListedInOrderAndOnlyWhileTheAssetCanBeEdited) {
    const auto asset = AddAsset(photos);
    const QString html = asset->ErrorStringHtml();
    EXPECT_EQ(asset->ErrorCount(), 3);
    EXPECT_LT(html.indexOf("title"), html.indexOf("country"));
    EXPECT_LT(html.indexOf("country"), html.indexOf("keywords"));
    asset->SetStatus(AssetStatus::Active);
    EXPECT_FALSE(asset->HasErrors());
    EXPECT_EQ(asset->ErrorStringHtml(), "");
}

TEST_F(AssetRules, FieldsAreReadAndWrittenByTheirFieldDef) {
    Asset asset(*photos);
    asset.SetField(FieldDef::CreatedDate, std::optional(DateTime(2020, 1, 2)));
    EXPECT_EQ(std::get<std::optional<DateTime>>(asset.GetField(FieldDef::CameraShotDate)), DateTime(2020, 1, 2));
    asset.SetSiteDestination({3, 5});
    EXPECT_EQ(asset.GetField(FieldDef::SiteDestination), FieldValue(3));
    asset.SetField(FieldDef::SiteDestination, 7);
    EXPECT_EQ(asset.SiteDestination(), std::vector{7});
    constexpr qint32 PositionOfTPS = 78;
    asset.SetField(FieldDef::Collection, PositionOfTPS);
    EXPECT_EQ(asset.CollectionCode(), "TPS");
    asset.SetField(FieldDef::Collection, 0);
    EXPECT_EQ(asset.CollectionCode(), "");
    EXPECT_THROW(asset.SetField(FieldDef::Rank, true), std::bad_variant_access);
    EXPECT_THROW(asset.GetField(FieldDef::Keywords), Exception);
}

TEST_F(AssetRules, ADatelineGivesCountryDateAndCaption) {
    const ManualClock clock; // Today is 2021-01-01, so a date without a year means 2020.

    const struct {
        QString text;
        const char* country;
        std::optional<DateTime> date;
        QString caption;
    } cases[] = {
        {.text = "PARIS, FRANCE - JULY 14, 2019: Fireworks",
         .country = "France",
         .date = DateTime(2019, 7, 14),
         .caption = "Fireworks"},
        {.text = "New York, NY – 3rd March 2020 : A: b",
         .country = "United States",
         .date = DateTime(2020, 3, 3),
         .caption = "A: b"},
        {.text = "LEEDS, NORTH/NORWAY - Dec 24th: Snow",
         .country = "Norway",
         .date = DateTime(2020, 12, 24),
         .caption = "Snow"},
        {.text = "X-Town, Nowhere - June 1950: Old", .country = "", .date = DateTime(1950, 6, 1), .caption = "Old"},
    };

    for (const auto& [text, country, date, caption] : cases) {
        const auto dateline = Dateline::Parse(text);
        ASSERT_TRUE(dateline) << text.toStdString();
        EXPECT_EQ(dateline->Country ? dateline->Country->Name : QString(), country);
        EXPECT_EQ(dateline->Date, date) << text.toStdString();
        EXPECT_EQ(dateline->Caption, caption);
    }
    // Texts without a dateline, or with several.
    for (const char* text : {"Tea, coffee - my favourites: a list", "A photo of Paris, France", "",
                             "Sun, sand - 20 days: my summer", "PARIS, FRANCE - JULY 1: One. ROME, ITALY - JULY 2: Two",
                             "Seen in PARIS. PARIS, FRANCE - on the long way to July 14 2019: x"})
        EXPECT_FALSE(Dateline::Parse(text)) << text;
}

TEST_F(AssetRules, AnEditorialAssetGetsCountryAndDateFromItsDateline) {
    const auto asset = AddAsset(news, [](AssetFields& f) {
        f.Title = "Title";
        f.Description = "PARIS, FRANCE - JULY 14, 2019: Fireworks";
    });
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->Title(), "Title");
    EXPECT_EQ(asset->ShootCountryName(), "France");
    asset->SetTitle("ROME, ITALY - JULY 15, 2019: Fountain");
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->Title(), "Fountain");
    EXPECT_EQ(asset->ShootCountryName(), "France") << "a dateline replaced a country that was set before";
    EXPECT_EQ(asset->ShootDate(), DateTime(2019, 7, 15));
    asset->SetTitle("ROME, ITALY - 07/08/2019: Fountain");
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->ShootDate(), DateTime(2019, 7, 15))
        << "an uncertain date replaced a certain one: 07/08 may be in July or in August";
    EXPECT_EQ(Dbs::Admin().ShootCountry(), Refs::Countries().GetForIsoCode("FR"));

    const QString title = "Lyon, France - Covid-19: An empty square";
    const auto square = AddAsset(news, [&](AssetFields& f) { f.Title = title; });
    square->DetectAndHandleAsEditorial();
    EXPECT_EQ(square->Title(), title);
    EXPECT_EQ(square->ShootCountryName(), "France");
}

TEST_F(AssetRules, ASearchFindsTextsKeywordsFileNamesAndIDs) {
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(7, "Sea Gull"));
    const auto asset = AddAsset(photos, [](AssetFields& f) {
        f.Title = "Harbour";
        f.MasterID = "998877";
        f.FileOrigPath = "/home/ann/IMG_1.jpg";
        f.TermRefs.IDs = {7};
        f.Keywords.Edit().Texts = {"lighthouse"};
    });
    for (const char* text : {"", "gull harb", "img_1", "photo", "9988"})
        EXPECT_TRUE(asset->PassesFilter(FilterData(text))) << text;
    // All words must match. Folders and keywords without a term aren't searched.
    for (const char* text : {"gull boat", "home", "lighthouse"})
        EXPECT_FALSE(asset->PassesFilter(FilterData(text))) << text;
    FilterData filter;
    filter.ActiveBatch = news;
    EXPECT_FALSE(asset->PassesFilter(filter));

    const FilterData gull("gull");
    EXPECT_TRUE(asset->PassesFilter(gull));
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(7, "Tern"));
    EXPECT_FALSE(asset->PassesFilter(gull)) << "the filter still uses the former text of the term";
}

TEST_F(AssetRules, ASearchFindsAccentsAndTurkishLettersHoweverTheyAreWritten) {
    const QString title = "Café Łódź, Işık, İstanbul, Island, ガラス";
    const auto composed = AddAsset(photos, [&](AssetFields& f) { f.Title = title; });
    // A Mac stores accents as characters of their own.
    const auto decomposed =
        AddAsset(photos, [&](AssetFields& f) { f.Title = title.normalized(QString::NormalizationForm_D); });
    QLocale::setDefault(QLocale("tr"));
    for (const QString word : {"CAFÉ", "łódź", "ışık", "istanbul", "İSTANBUL", "island", "ガラス", "="})
        for (const auto& asset : {composed, decomposed})
            for (const QString& text : {word, word.normalized(QString::NormalizationForm_D)})
                EXPECT_TRUE(asset->PassesFilter(FilterData(text == "=" ? "=" + title.toUpper() : text)))
                    << text.toStdString();
    EXPECT_FALSE(composed->PassesFilter(FilterData("cafè")));
    QLocale::setDefault(QLocale::c());
    EXPECT_TRUE(composed->PassesFilter(FilterData("İstanbul")));
}

TEST_F(AssetRules, APosterTimecodeIsConvertedToMilliseconds) {
    Asset video;

    const struct {
        const char* timecode;
        double frameRate;
        std::optional<qint64> milliseconds;
    } cases[] = {
        {.timecode = "", .frameRate = 25, .milliseconds = {}},
        {.timecode = "00:00:05:12", .frameRate = 25, .milliseconds = 5480},
        {.timecode = "00:00:05:12", .frameRate = 0, .milliseconds = 5500},
        {.timecode = "01:02:03", .frameRate = 25, .milliseconds = 3723000},
        {.timecode = "garbage", .frameRate = 25, .milliseconds = {}},
        {.timecode = "0:0:x:1", .frameRate = 25, .milliseconds = {}},
    };

    for (const auto& [timecode, frameRate, milliseconds] : cases) {
        video.SetPosterTimecode(timecode);
        video.SetVideoFramerate(frameRate);
        EXPECT_EQ(video.PosterTimecodeAsSpan(), milliseconds) << timecode;
    }
    video.SetVideoFramerate(25);
    video.SetPosterTimecodeAsSpan(5480);
    EXPECT_EQ(video.PosterTimecode(), "00:00:05:12");
    video.SetClipLength(10 * DateTime::TicksPerSecond);
    video.SetVideoFramerate(0);
    video.SetDefaultPosterTimecode();
    EXPECT_EQ(video.PosterTimecodeAsSpan(), 7500) << "the default is three quarters of the video";
}

TEST_F(AssetRules, AssetChangesDescribesWhatASyncHasChanged) {
    const auto asset = AddValid(photos);
    EXPECT_EQ(AssetChanges(nullptr).WhatHasChanged(*asset), "New: " + asset->StatusStr());
    const AssetChanges changes(asset);
    EXPECT_EQ(changes.WhatHasChanged(*asset), "");
    asset->Change([](AssetFields& f) { f.Keywords.Edit().Texts << "new"; });
    EXPECT_EQ(changes.WhatHasChanged(*asset), "Updated");
    asset->SetTitle("harbour");
    asset->Change([](AssetFields& f) { f.TermRefs.Add(6); });
    EXPECT_EQ(changes.WhatHasChanged(*asset), "Title: Harbour → harbour, Keywords: 5 → 6");
}

} // namespace

} // namespace Velmora
