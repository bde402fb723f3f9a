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
    /// The fields and rules of the tests are those of Quarrin, the agency's main site.
    AssetRules() { SetDomain("quarrin.example"); }

    const std::shared_ptr<Batch> photos = AddBatch(BatchType::Photo);
    const std::shared_ptr<Batch> news = AddBatch(BatchType::EditorialPhoto);

    /// Sets the portal's rule for a field of photos: the user must fill it in, unless the portal has a default value.
    static void RequireForPhotos(FieldDef field, qint32 flags = FieldRestriction::Required) {
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field] = {flags, {}};
        });
    }

    std::shared_ptr<Asset> AddAssetWithoutErrors(const std::shared_ptr<Batch>& batch) {
        return AddAsset(batch, [](AssetFields& f) {
            f.Title = "Harbour";
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
        });
    }

    std::shared_ptr<Asset> AddAssetWithTitle(const std::shared_ptr<Batch>& batch, const QString& title) {
        return AddAsset(batch, [&](AssetFields& f) { f.Title = title; });
    }

    /// Returns the errors that the asset would have with this value. Empty if the value is correct.
    static QString GetErrors(const std::shared_ptr<Asset>& asset, FieldDef field, const FieldValue& value) {
        return asset->ErrorStrings(field, value).join('|');
    }

    /// True if a list shows the asset while its search field contains this text.
    static bool IsFound(const std::shared_ptr<Asset>& asset, const QString& searchText) {
        return asset->PassesFilter(FilterData(searchText));
    }
};

TEST_F(AssetRules, ATitleHas1To255Characters) {
    const auto photo = AddAssetWithoutErrors(photos);
    const QString error = "Enter a title of 1 to 255 characters.";
    EXPECT_EQ(GetErrors(photo, FieldDef::Title, QString()), error);
    EXPECT_EQ(GetErrors(photo, FieldDef::Title, QString(255, 'x')), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::Title, QString(256, 'x')), error);
}

TEST_F(AssetRules, ADescriptionHasUpTo2000Characters) {
    const auto photo = AddAssetWithoutErrors(photos);
    EXPECT_EQ(GetErrors(photo, FieldDef::Description, QString()), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::Description, QString(2000, 'x')), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::Description, QString(2001, 'x')),
              "Enter a description of up to 2000 characters.");
}

TEST_F(AssetRules, ThePhotoDateIsNotBefore1754AndAtMostOneDayInTheFuture) {
    const auto photo = AddAssetWithoutErrors(photos);
    const auto getErrors = [&](std::optional<DateTime> date) {
        return GetErrors(photo, FieldDef::CameraShotDate, date);
    };
    const QString error = "The date must not be in the future or before 1754.";
    EXPECT_EQ(getErrors(std::nullopt), "") << "the date isn't required";
    EXPECT_EQ(getErrors(DateTime(1753, 12, 31)), error);
    EXPECT_EQ(getErrors(DateTime(1754, 1, 1)), "");
    // The camera may have been in a time zone where it is already tomorrow.
    EXPECT_EQ(getErrors(DateTime::Now().AddHours(23)), "");
    EXPECT_EQ(getErrors(DateTime::Now().AddHours(25)), error);
}

TEST_F(AssetRules, ACountryIsRequired) {
    const auto photo = AddAssetWithoutErrors(photos);
    const Country* noCountry = nullptr;
    EXPECT_EQ(GetErrors(photo, FieldDef::ShootCountry, noCountry), "Choose the country where the asset was created.");
    EXPECT_EQ(GetErrors(photo, FieldDef::ShootCountry, Refs::UnitedStates()), "");
}

TEST_F(AssetRules, ABriefIDHas6To10Digits) {
    // The brief is the agency's request for which the user took the photo. The portal calls this field "event ID".
    const auto photo = AddAssetWithoutErrors(photos);
    const QString error = "This is not a valid brief ID.";
    EXPECT_EQ(GetErrors(photo, FieldDef::EventID, QString()), "") << "most photos have no brief";
    EXPECT_EQ(GetErrors(photo, FieldDef::EventID, QString("12345")), error);
    EXPECT_EQ(GetErrors(photo, FieldDef::EventID, QString("123456")), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::EventID, QString("1234567890")), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::EventID, QString("12345678901")), error);
}

TEST_F(AssetRules, TheEventIDOfAnAssetIsThatOfItsBatch) {
    news->Change([](BatchFields& f) { f.EventID = "7654321"; });
    const auto newsPhoto = AddAssetWithoutErrors(news);
    EXPECT_EQ(GetErrors(newsPhoto, FieldDef::EventID, QString("7654321")), "");
    EXPECT_EQ(GetErrors(newsPhoto, FieldDef::EventID, QString("123456")),
              "Event ID does not match the ID of the batch.");
}

TEST_F(AssetRules, AnAssetNeeds5To50Keywords) {
    const auto photo = AddAssetWithoutErrors(photos);
    const auto getErrors = [&](int keywordCount) { return GetErrors(photo, FieldDef::Keywords, keywordCount); };
    EXPECT_EQ(getErrors(4), "Use 5 to 50 keywords (now 4).");
    EXPECT_EQ(getErrors(5), "");
    EXPECT_EQ(getErrors(50), "");
    EXPECT_EQ(getErrors(51), "Use 5 to 50 keywords (now 51).");
}

TEST_F(AssetRules, AnErrorInAReleaseIsAnErrorOfTheAsset) {
    const auto photo = AddAssetWithoutErrors(photos);
    constexpr int ErrorsInReleases = 2;
    EXPECT_EQ(GetErrors(photo, FieldDef::Releases, ErrorsInReleases), "At least one release has errors.");
}

TEST_F(AssetRules, FieldsThatThePortalDoesNotRequireMayBeEmpty) {
    // Every asset needs a title, a country and keywords. All other fields are optional, unless the portal's rules
    // require them. In this test, there are no such rules.
    const auto photo = AddAssetWithoutErrors(photos);
    EXPECT_EQ(GetErrors(photo, FieldDef::City, QString()), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::Audio, false), "");
    EXPECT_EQ(GetErrors(photo, FieldDef::Exclusions, QString()), "");
    EXPECT_EQ(photo->ErrorCount(), 0);
    EXPECT_EQ(photo->ErrorStringHtml(), "<ul></ul>") << "the list of all errors isn't empty";
}

TEST_F(AssetRules, AnEmptyFieldIsAnErrorIfThePortalRequiresIt) {
    const auto photo = AddAssetWithoutErrors(photos);
    RequireForPhotos(FieldDef::City);
    EXPECT_EQ(photo->ErrorStrings(FieldDef::City), QStringList("City is required."));
    EXPECT_EQ(photo->ErrorCount(), 1);
    EXPECT_EQ(GetErrors(photo, FieldDef::City, QString(" ")), "") << "the portal accepts a space as a value";
}

TEST_F(AssetRules, AnEmptyFieldIsNoErrorIfThePortalHasADefaultForIt) {
    const auto photo = AddAssetWithoutErrors(photos);
    RequireForPhotos(FieldDef::Source, FieldRestriction::Required | FieldRestriction::HasDefault);
    EXPECT_EQ(photo->ErrorStrings(FieldDef::Source), QStringList());
    EXPECT_EQ(photo->ErrorCount(), 0);
}

TEST_F(AssetRules, APhotoNeedsADateIfThePortalRequiresAnyOfItsThreeDates) {
    // The portal has three fields for dates. For the user, they are a single field.
    const auto photo = AddAssetWithoutErrors(photos);
    RequireForPhotos(FieldDef::RecordedDate);
    EXPECT_EQ(photo->ErrorStrings(FieldDef::CameraShotDate).size(), 1);
    EXPECT_EQ(photo->ErrorCount(), 1);
}

TEST_F(AssetRules, TheMediaTypeIsNeverMissingBecauseItFollowsFromTheTypeOfTheAsset) {
    const auto photo = AddAssetWithoutErrors(photos);
    RequireForPhotos(FieldDef::RawMediaType);
    EXPECT_EQ(photo->ErrorStrings(FieldDef::RawMediaType), QStringList());
    EXPECT_EQ(photo->ErrorCount(), 0);
    constexpr int NoMediaType = 0;
    EXPECT_EQ(photo->ErrorStrings(FieldDef::RawMediaType, NoMediaType).size(), 1) << "the field isn't required";
}

TEST_F(AssetRules, IfADescriptionIsRequiredForOneTypeOfAssetsAllTypesNeedIt) {
    const auto photo = AddAssetWithoutErrors(photos), newsPhoto = AddAssetWithoutErrors(news);
    RequireForPhotos(FieldDef::Description);
    EXPECT_EQ(photo->ErrorCount(), 1);
    EXPECT_EQ(newsPhoto->ErrorCount(), 1);
}

TEST_F(AssetRules, ErrorsAreListedInTheOrderTitleCountryKeywords) {
    const auto empty = AddAsset(photos);
    const QString html = empty->ErrorStringHtml();
    EXPECT_EQ(empty->ErrorCount(), 3);
    EXPECT_LT(html.indexOf("title"), html.indexOf("country"));
    EXPECT_LT(html.indexOf("country"), html.indexOf("keywords"));
}

TEST_F(AssetRules, ErrorsOfAnAssetOnSaleAreIgnoredBecauseTheUserCannotCorrectThem) {
    const auto empty = AddAsset(photos);
    ASSERT_TRUE(empty->HasErrors());
    empty->SetStatus(AssetStatus::Active);
    EXPECT_FALSE(empty->HasErrors());
    EXPECT_EQ(empty->ErrorStringHtml(), "");
}

// GetField and SetField access a field that is only known at run time.

TEST_F(AssetRules, TwoOfThePortalsDatesAreTheSameFieldOfAnAsset) {
    // The portal distinguishes when a photo was taken and when it was created. The program stores one date for both.
    Asset asset(*photos);
    asset.SetField(FieldDef::CreatedDate, std::optional(DateTime(2020, 1, 2)));
    EXPECT_EQ(std::get<std::optional<DateTime>>(asset.GetField(FieldDef::CameraShotDate)), DateTime(2020, 1, 2));
}

TEST_F(AssetRules, TheFieldForTheSiteContainsTheFirstOfSeveralSites) {
    constexpr qint32 FirstSite = 3, SecondSite = 5, AnotherSite = 7;
    Asset asset(*photos);
    asset.SetSiteDestination({FirstSite, SecondSite});
    EXPECT_EQ(asset.GetField(FieldDef::SiteDestination), FieldValue(FirstSite));
    asset.SetField(FieldDef::SiteDestination, AnotherSite);
    EXPECT_EQ(asset.SiteDestination(), std::vector{AnotherSite}) << "the other sites weren't removed";
}

TEST_F(AssetRules, TheFieldForTheCollectionContainsItsPositionInTheListOfCollections) {
    // The asset itself stores the agency's code of the collection.
    constexpr qint32 PositionOfTPS = 78, NoCollection = 0;
    Asset asset(*photos);
    asset.SetField(FieldDef::Collection, PositionOfTPS);
    EXPECT_EQ(asset.CollectionCode(), "TPS");
    asset.SetField(FieldDef::Collection, NoCollection);
    EXPECT_EQ(asset.CollectionCode(), "");
}

TEST_F(AssetRules, AFieldCanOnlyBeSetToAValueOfItsType) {
    Asset asset(*photos);
    const FieldValue boolean = true;
    EXPECT_THROW(asset.SetField(FieldDef::Rank, boolean), std::bad_variant_access) << "a rank is a number";
}

TEST_F(AssetRules, KeywordsAreNoSingleValueSoGetFieldThrows) {
    EXPECT_THROW(Asset(*photos).GetField(FieldDef::Keywords), Exception);
}

// A dateline is the place and date at the beginning of a press caption.

TEST_F(AssetRules, ThePlaceAndDateAtTheBeginningOfAPressCaptionAreRead) {
    const ManualClock clock(DateTime(2021, 1, 1).Ticks());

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
        // Without a year, the date is the latest such day that isn't in the future.
        {.text = "LEEDS, NORTH/NORWAY - Dec 24th: Snow",
         .country = "Norway",
         .date = DateTime(2020, 12, 24),
         .caption = "Snow"},
        {.text = "X-Town, Nowhere - June 1950: Old", .country = "", .date = DateTime(1950, 6, 1), .caption = "Old"},
    };

    for (const auto& [text, country, date, caption] : cases) {
        SCOPED_TRACE(text.toStdString());
        const auto dateline = Dateline::Parse(text);
        ASSERT_TRUE(dateline);
        EXPECT_EQ(dateline->Country ? dateline->Country->Name : QString(), country);
        EXPECT_EQ(dateline->Date, date);
        EXPECT_EQ(dateline->Caption, caption);
    }
}

TEST_F(AssetRules, ATextWithoutExactlyOnePlaceAndDateAtItsBeginningIsNoPressCaption) {
    // A press caption looks like this: "PARIS, FRANCE - JULY 14, 2019: Fireworks".
    const struct {
        const char* fault;
        const char* text;
    } cases[] = {
        {.fault = "empty", .text = ""},
        {.fault = "no date and no colon", .text = "A photo of Paris, France"},
        {.fault = "no date before the colon", .text = "Tea, coffee - my favourites: a list"},
        {.fault = "neither a country nor a date", .text = "Sun, sand - 20 days: my summer"},
        {.fault = "two captions", .text = "PARIS, FRANCE - JULY 1: One. ROME, ITALY - JULY 2: Two"},
        {.fault = "not at the beginning", .text = "Summer: PARIS, FRANCE - JULY 14, 2019: Fireworks"},
        {.fault = "too much text between place and colon",
         .text = "Seen in PARIS. PARIS, FRANCE - on the long way to July 14 2019: x"},
    };

    for (const auto& [fault, text] : cases)
        EXPECT_FALSE(Dateline::Parse(text)) << fault << ": " << text;
}

TEST_F(AssetRules, ANewsPhotoGetsTheCountryThatItsCaptionNames) {
    const auto asset = AddAssetWithTitle(news, "Title");
    asset->SetDescription("PARIS, FRANCE - JULY 14, 2019: Fireworks");
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->ShootCountryName(), "France");
    EXPECT_EQ(asset->Title(), "Title");
    EXPECT_EQ(Dbs::Admin().ShootCountry(), Refs::Countries().GetForIsoCode("FR"))
        << "the next new assets must get the same country";
}

TEST_F(AssetRules, PlaceAndDateAreRemovedFromTheTitleOfANewsPhoto) {
    const auto asset = AddAssetWithTitle(news, "ROME, ITALY - JULY 15, 2019: Fountain");
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->Title(), "Fountain");
    EXPECT_EQ(asset->ShootDate(), DateTime(2019, 7, 15));
}

TEST_F(AssetRules, ACaptionDoesNotReplaceTheCountryOfANewsPhoto) {
    const auto asset = AddAssetWithTitle(news, "ROME, ITALY - JULY 15, 2019: Fountain");
    asset->SetShootCountry(Refs::Countries().GetForIsoCode("FR"));
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->ShootCountryName(), "France");
}

TEST_F(AssetRules, OnlyACertainDateInACaptionReplacesTheDateOfANewsPhoto) {
    const DateTime dateOfCamera(2019, 7, 14);
    const auto certain = AddAssetWithTitle(news, "ROME, ITALY - JULY 15, 2019: Fountain");
    certain->SetShootDate(dateOfCamera);
    certain->DetectAndHandleAsEditorial();
    EXPECT_EQ(certain->ShootDate(), DateTime(2019, 7, 15));

    const auto uncertain = AddAssetWithTitle(news, "ROME, ITALY - 07/08/2019: Fountain");
    uncertain->SetShootDate(dateOfCamera);
    uncertain->DetectAndHandleAsEditorial();
    EXPECT_EQ(uncertain->ShootDate(), dateOfCamera) << "07/08 may be in July or in August";
}

TEST_F(AssetRules, APlaceStaysInTheTitleIfNoDateFollowsIt) {
    // When a news photo is added, the program removes place and date from its title. So "ROME, ITALY - JULY 15, 2019:
    // Fountain" becomes "Fountain". But "Covid-19" is no date and belongs to the title, so nothing must be removed
    // here.
    const QString title = "Lyon, France - Covid-19: An empty square";
    const auto asset = AddAssetWithTitle(news, title);
    asset->DetectAndHandleAsEditorial();
    EXPECT_EQ(asset->Title(), title);
    EXPECT_EQ(asset->ShootCountryName(), "France");
}

TEST_F(AssetRules, ASearchFindsTheTitleTermsFileNameBatchAndIDOfAnAsset) {
    constexpr qint32 SeaGullTerm = 7;
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(SeaGullTerm, "Sea Gull"));
    const auto asset = AddAsset(photos, [](AssetFields& f) {
        f.Title = "Harbour";
        f.MasterID = "998877";
        f.FileOrigPath = "/home/ann/IMG_1.jpg";
        f.TermRefs.IDs = {SeaGullTerm};
    });
    EXPECT_TRUE(IsFound(asset, "")) << "an empty search must find everything";
    EXPECT_TRUE(IsFound(asset, "gull harb")) << "one word is in the title, the other in a term";
    EXPECT_TRUE(IsFound(asset, "img_1"));
    EXPECT_TRUE(IsFound(asset, "photo")) << "this is the name of the batch";
    EXPECT_TRUE(IsFound(asset, "9988"));

    EXPECT_FALSE(IsFound(asset, "gull boat")) << "the asset has only one of the two words";
    EXPECT_FALSE(IsFound(asset, "home")) << "folders must not be searched, only the name of the file";
}

TEST_F(AssetRules, ASearchIgnoresKeywordsThatAreNotInTheVocabulary) {
    const auto asset = AddAsset(photos, [](AssetFields& f) { f.Keywords.Edit().Texts = {"lighthouse"}; });
    EXPECT_FALSE(IsFound(asset, "lighthouse"));
}

TEST_F(AssetRules, ASearchFindsOnlyAssetsOfTheActiveBatch) {
    const auto asset = AddAsset(photos);
    FilterData filter;
    filter.ActiveBatch = photos;
    EXPECT_TRUE(asset->PassesFilter(filter));
    filter.ActiveBatch = news;
    EXPECT_FALSE(asset->PassesFilter(filter));
}

TEST_F(AssetRules, ASearchNoticesThatATermHasANewText) {
    constexpr qint32 BirdTerm = 7;
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(BirdTerm, "Sea Gull"));
    const auto asset = AddAsset(photos, [](AssetFields& f) { f.TermRefs.IDs = {BirdTerm}; });
    // The filter remembers which terms contain the word.
    const FilterData gull("gull");
    EXPECT_TRUE(asset->PassesFilter(gull));
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(BirdTerm, "Tern"));
    EXPECT_FALSE(asset->PassesFilter(gull));
}

TEST_F(AssetRules, ASearchFindsAccentsAndTurkishLettersHoweverTheyAreStored) {
    // An accented letter can be stored as one character, or as a letter and an accent. Macs store file names that way.
    const auto storeAccentsSeparately = [](const QString& text) {
        return text.normalized(QString::NormalizationForm_D);
    };
    const QString title = "Café Łódź, Işık, İstanbul, Island, ガラス";
    const auto composed = AddAssetWithTitle(photos, title);
    const auto decomposed = AddAssetWithTitle(photos, storeAccentsSeparately(title));
    // In Turkish, "i" and "ı" are different letters.
    QLocale::setDefault(QLocale("tr"));
    for (const QString word : {"CAFÉ", "łódź", "ışık", "istanbul", "İSTANBUL", "island", "ガラス"})
        for (const auto& asset : {composed, decomposed}) {
            EXPECT_TRUE(IsFound(asset, word)) << word.toStdString();
            EXPECT_TRUE(IsFound(asset, storeAccentsSeparately(word))) << word.toStdString();
        }
    EXPECT_FALSE(IsFound(composed, "cafè")) << "another accent was found";
    QLocale::setDefault(QLocale::c());
    EXPECT_TRUE(IsFound(composed, "İstanbul"));
}

TEST_F(AssetRules, ASearchForAWholeTitleFindsAccentsAndTurkishLettersInAnyCase) {
    // After "=", a search contains the whole title. An accented letter can be stored as one character (form C), or as a
    // letter and an accent (form D). In Turkish, "i" becomes "İ" in upper case, and "ı" becomes "I".
    const QString title = "Café Łódź, Işık, İstanbul, Island, ガラス";
    QLocale::setDefault(QLocale("tr"));
    for (const auto form : {QString::NormalizationForm_C, QString::NormalizationForm_D})
        EXPECT_TRUE(IsFound(AddAssetWithTitle(photos, title.normalized(form)), "=" + title.toUpper()));
    QLocale::setDefault(QLocale::c());
}

TEST_F(AssetRules, TheTimeCodeOfAPosterFrameIsConvertedToMilliseconds) {
    // The poster frame represents a video in lists. Its time code consists of hours, minutes, seconds and frames.
    const struct {
        const char* timecode;
        double framesPerSecond;
        std::optional<qint64> milliseconds;
    } cases[] = {
        {.timecode = "", .framesPerSecond = 25, .milliseconds = {}},
        {.timecode = "00:00:05:12", .framesPerSecond = 25, .milliseconds = 5000 + 12 * 1000 / 25},
        // If the frame rate is unknown, it is assumed to be 24.
        {.timecode = "00:00:05:12", .framesPerSecond = 0, .milliseconds = 5000 + 12 * 1000 / 24},
        {.timecode = "01:02:03", .framesPerSecond = 25, .milliseconds = ((1 * 60 + 2) * 60 + 3) * 1000},
        {.timecode = "garbage", .framesPerSecond = 25, .milliseconds = {}},
        {.timecode = "0:0:x:1", .framesPerSecond = 25, .milliseconds = {}},
    };

    Asset video;
    for (const auto& [timecode, framesPerSecond, milliseconds] : cases) {
        video.SetPosterTimecode(timecode);
        video.SetVideoFramerate(framesPerSecond);
        EXPECT_EQ(video.PosterTimecodeAsSpan(), milliseconds) << timecode;
    }
}

TEST_F(AssetRules, APositionInAVideoIsStoredAsATimeCodeWithFrames) {
    Asset video;
    video.SetVideoFramerate(25);
    video.SetPosterTimecodeAsSpan(5480);
    EXPECT_EQ(video.PosterTimecode(), "00:00:05:12") << "480 milliseconds are 12 of 25 frames";
}

TEST_F(AssetRules, ByDefaultThePosterFrameIsAtThreeQuartersOfTheVideo) {
    Asset video;
    video.SetClipLength(10 * DateTime::TicksPerSecond);
    video.SetDefaultPosterTimecode();
    EXPECT_EQ(video.PosterTimecodeAsSpan(), 7500);
}

// After a sync, the history shows what has changed in an asset. AssetChanges returns this text.

TEST_F(AssetRules, TheHistoryShowsTheStatusOfAnAssetThatASyncHasAdded) {
    const auto asset = AddAssetWithoutErrors(photos);
    const std::shared_ptr<Asset> notInCatalogueBefore;
    EXPECT_EQ(AssetChanges(notInCatalogueBefore).WhatHasChanged(*asset), "New: " + asset->StatusStr());
}

TEST_F(AssetRules, TheHistoryShowsOldAndNewTitleAndNumberOfTermsAfterASync) {
    const auto asset = AddAssetWithoutErrors(photos);
    const AssetChanges changes(asset);
    EXPECT_EQ(changes.WhatHasChanged(*asset), "");
    asset->SetTitle("harbour");
    asset->Change([](AssetFields& f) { f.TermRefs.Add(6); });
    EXPECT_EQ(changes.WhatHasChanged(*asset), "Title: Harbour → harbour, Keywords: 5 → 6");
}

TEST_F(AssetRules, ForANewKeywordWithoutATermTheHistoryOnlySaysUpdated) {
    // The history shows how many terms of the agency's vocabulary an asset has, such as "Keywords: 5 → 6". The
    // vocabulary lacks this new keyword, so the number stays the same.
    const auto asset = AddAssetWithoutErrors(photos);
    const AssetChanges changes(asset);
    asset->Change([](AssetFields& f) { f.Keywords.Edit().Texts << "new"; });
    EXPECT_EQ(changes.WhatHasChanged(*asset), "Updated");
}

} // namespace

} // namespace Velmora
