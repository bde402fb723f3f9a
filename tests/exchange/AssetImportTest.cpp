#include "catalogue/CatalogueTest.h"
#include "exchange/CSV_Metadata.h"
#include "media/VideoTools.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

/// The portal's rule for a field.
struct PortalRule {
    /// Empty if the field has no default value.
    QString defaultValue = {};
    bool isReadOnly = false;
};

class AssetImportTest : public CatalogueTest {
protected:
    AssetImportTest() {
        SetDomain("quarrin.example");
        asset.SetType(AssetType::Photo);
    }

    static void SetPortalRule(FieldDef field, const PortalRule& rule = {}) {
        const qint32 flags = (rule.defaultValue.isEmpty() ? 0 : FieldRestriction::HasDefault)
                             | (rule.isReadOnly ? FieldRestriction::ReadOnly : 0);
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field] = {flags, rule.defaultValue};
        });
    }

    /// Returns a row of a metadata sheet with these columns.
    static CSV_Metadata MakeRow(const QString& columns, const QString& cells) {
        return {std::make_shared<CSV_MetadataHeader>(columns), cells};
    }

    /// Stores that the portal has looked up this keyword, and which terms it may mean.
    static void AddLookedUpKeyword(const QString& keyword, const std::vector<std::shared_ptr<Term>>& terms) {
        TermRefs refs;
        for (const auto& term : terms)
            refs.Add(Dbs::Terms().AddOrUpdate(term)->ID());
        Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(keyword, refs));
    }

    /// Returns the asset's color type by its name, such as "Black and white".
    QString GetColor() const { return ControlledValues::GetValue(FieldDef::VisualColor, asset.VisualColor()); }

    /// Returns the name of the color type that the portal gets.
    std::optional<QString> GetSentColor() const {
        return asset.IntFieldControlledValueOrDefault(FieldDef::VisualColor, /*byKey*/ false);
    }

    /// Adds keywords that the user has typed, so that the program looks them up.
    void AddTypedKeywords(const QStringList& keywords) {
        asset.Change([&](AssetFields& f) {
            for (const QString& keyword : keywords)
                f.Keywords.Edit().Add(keyword, /*autoMatch*/ true);
        });
    }

    /// The changes that the caller of ProcessKeywords must make.
    struct KeywordChanges {
        QSet<qint32> termsToAdd;
        QSet<QString> unneededKeywords;
        bool areAllLookedUp;
    };

    /// Processes these keywords, or all of the asset if there are none.
    KeywordChanges ProcessKeywords(const std::optional<QStringList>& keywords = {}) {
        KeywordChanges changes;
        changes.areAllLookedUp = asset.ProcessKeywords(changes.unneededKeywords, changes.termsToAdd, keywords);
        return changes;
    }

    Asset asset;
};

TEST_F(AssetImportTest, ANewAssetGetsThePortalsDefaultValues) {
    using enum FieldDef;
    asset.SetCity("Oslo");
    SetPortalRule(City, {.defaultValue = "Bergen"});
    SetPortalRule(VisualColor, {.defaultValue = "Color"});
    SetPortalRule(Rank, {.defaultValue = "3"});
    SetPortalRule(ReadyForSale, {.defaultValue = "TRUE"});
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.City(), "Bergen") << "the default should replace an earlier value";
    EXPECT_EQ(GetColor(), "Color");
    EXPECT_EQ(asset.Rank(), 3);
    EXPECT_TRUE(asset.ReadyForSale());
    EXPECT_EQ(CountEvents(AppEvent::FieldDefaultsNotSet), 0) << "a failure was reported to our backend";
}

TEST_F(AssetImportTest, UnknownSitesInADefaultValueAreIgnored) {
    // The default value of this field is a list of sites on which the agency sells the asset.
    constexpr qint32 KnownSite = 4;
    const QString siteName = ControlledValues::GetValue(FieldDef::SiteDestination, KnownSite);
    SetPortalRule(FieldDef::SiteDestination, {.defaultValue = QStringLiteral(R"(["%1", "nowhere"])").arg(siteName)});
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.SiteDestination(), std::vector{KnownSite});
    EXPECT_EQ(CountEvents(AppEvent::FieldDefaultsNotSet), 0) << "a failure was reported to our backend";
}

TEST_F(AssetImportTest, AFieldKeepsItsValueIfItIsReadOnlyOrHasNoDefault) {
    using enum FieldDef;
    SetPortalRule(Copyright, {.defaultValue = "nobody", .isReadOnly = true});
    SetPortalRule(ExclusiveToQuarrin);
    asset.SetExclusiveToQuarrin(true);
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.Copyright(), "");
    EXPECT_TRUE(asset.ExclusiveToQuarrin());
}

TEST_F(AssetImportTest, EmptyFieldsAreSentWithThePortalsDefaultValues) {
    // The functions with "OrDefault" in their names return what the program sends to the portal. The asset is new, so
    // all its fields are empty.
    using enum FieldDef;
    SetPortalRule(City, {.defaultValue = "Bergen"});
    SetPortalRule(Rank, {.defaultValue = "7"});
    SetPortalRule(VisualColor, {.defaultValue = "Color"});
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Bergen");
    EXPECT_EQ(asset.IntFieldValueOrDefault(Rank), 7);
    EXPECT_EQ(GetSentColor(), "Color");
}

TEST_F(AssetImportTest, AFieldThatIsOffIsSentAsOffEvenIfThePortalTurnsItOnByDefault) {
    // A field that is on or off is never empty, so it never needs the default.
    SetPortalRule(FieldDef::Audio, {.defaultValue = "TRUE"});
    EXPECT_EQ(asset.BoolFieldValue(FieldDef::Audio), false);
}

TEST_F(AssetImportTest, FieldsWithAValueAreSentWithThisValueInsteadOfTheDefault) {
    using enum FieldDef;
    SetPortalRule(City, {.defaultValue = "Bergen"});
    SetPortalRule(VisualColor, {.defaultValue = "Color"});
    asset.SetCity("Oslo");
    constexpr qint32 BlackAndWhite = 1;
    asset.SetVisualColor(BlackAndWhite);
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Oslo");
    EXPECT_EQ(GetSentColor(), "Black and white");
}

TEST_F(AssetImportTest, FieldsThatAreReadOnlyOrUnknownToThePortalAreNotSent) {
    // The portal has no rule for the credit line, so it doesn't know this field.
    using enum FieldDef;
    SetPortalRule(Copyright, {.defaultValue = "nobody", .isReadOnly = true});
    EXPECT_EQ(asset.StringFieldValueOrDefault(Copyright), std::nullopt);
    EXPECT_EQ(asset.StringFieldValueOrDefault(CreditLine), std::nullopt);
}

TEST_F(AssetImportTest, ARowOfAMetadataSheetFillsOnlyFieldsThatTheEditorOffers) {
    // The editor always offers the title and the country. It offers other fields only if the portal has a rule for
    // them, so not the copyright.
    SetPortalRule(FieldDef::City);
    SetPortalRule(FieldDef::ReadyForSale);
    asset.SetReadyForSale(true);
    const auto row = MakeRow("FileName,Title,Country,City,ReadyForSale,Copyright", "a.jpg,Harbour,Norway,Oslo,no,Ada");
    EXPECT_EQ(asset.UpdateFromCSVMetadata(row), QStringList()) << "the program reports problems with valid cells";
    EXPECT_EQ(asset.Title(), "Harbour");
    EXPECT_EQ(asset.ShootCountryName(), "Norway");
    EXPECT_EQ(asset.City(), "Oslo");
    EXPECT_FALSE(asset.ReadyForSale());
    EXPECT_EQ(asset.Copyright(), "");
}

TEST_F(AssetImportTest, AnEmptyCellOfAMetadataSheetChangesNothing) {
    asset.SetDescription("from the photo's file");
    EXPECT_EQ(asset.UpdateFromCSVMetadata(MakeRow("FileName,Title,Description", "a.jpg,Harbour,")), QStringList());
    EXPECT_EQ(asset.Description(), "from the photo's file");
}

TEST_F(AssetImportTest, InvalidCellsOfAMetadataSheetAreReportedAndTheOthersAreStillImported) {
    using enum FieldDef;
    for (const FieldDef field :
         {CreatedDate, VisualColor, PosterTimecode, PreferredLicenseModel, Rank, ReadyForSale, City})
        SetPortalRule(field);
    asset.SetReadyForSale(true);
    asset.SetRank(2);

    const struct {
        const char* column;
        const char* cell;
        const char* problem;
    } invalidCells[] = {
        {.column = "Country", .cell = "Atlantis", .problem = "Invalid value for Country: Atlantis"},
        {.column = "CreatedDate",
         .cell = "14-05-2024",
         .problem = "Invalid date: 14-05-2024. Allowed: 2024-05-31, 05/31/2024, 31.05.2024"},
        {.column = "Color",
         .cell = "blue",
         .problem = "Invalid value for Color: blue. Allowed: Black and white, Color"},
        {.column = "PosterTimecode",
         .cell = "12:00:05 AM",
         .problem = "Invalid value for PosterTimecode: 12:00:05 AM. Allowed: hh:mm:ss, hh:mm:ss:ff"},
        {.column = "LicenseModel", .cell = "none", .problem = "Invalid value for Preferred license model: none"},
        {.column = "Rank", .cell = "first", .problem = "Invalid value for Rank: first"},
        {.column = "ReadyForSale", .cell = "WAHR", .problem = "Invalid value for Ready for sale: WAHR"},
    };

    QStringList columns{"FileName", "City"}, cells{"a.jpg", "Oslo"}, problems;
    for (const auto& [column, cell, problem] : invalidCells) {
        columns << column;
        cells << cell;
        problems << problem;
    }
    EXPECT_EQ(asset.UpdateFromCSVMetadata(MakeRow(columns.join(','), cells.join(','))), problems);
    EXPECT_EQ(asset.City(), "Oslo") << "a valid cell wasn't imported";
    EXPECT_TRUE(asset.ReadyForSale()) << "an invalid cell has changed the field";
    EXPECT_EQ(asset.Rank(), 2) << "an invalid cell has changed the field";
}

TEST_F(AssetImportTest, TheRankZeroIsAValidCellOfAMetadataSheet) {
    // Zero mustn't be taken for a text that is no number.
    SetPortalRule(FieldDef::Rank);
    asset.SetRank(2);
    EXPECT_EQ(asset.UpdateFromCSVMetadata(MakeRow("FileName,Rank", "a,0")), QStringList());
    EXPECT_EQ(asset.Rank(), 0);
}

TEST_F(AssetImportTest, TheUserIsWarnedIfASheetForbidsTheSaleButTheAgencySellsEverything) {
    const auto importReadyForSale = [&](const QString& cell) {
        return asset.UpdateFromCSVMetadata(MakeRow("FileName,ReadyForSale,ExclusiveCoverage", "a," + cell + ",yes"));
    };
    // Without a rule for this field, the user can't choose which assets are for sale: the agency sells them all.
    EXPECT_EQ(importReadyForSale("false"), QStringList("Invalid value for Ready for sale: false. Allowed: true"));
    EXPECT_EQ(importReadyForSale("true"), QStringList());
    EXPECT_EQ(importReadyForSale(""), QStringList());

    SetPortalRule(FieldDef::ReadyForSale);
    EXPECT_EQ(importReadyForSale("false"), QStringList()) << "now the user can choose, so no warning is needed";
}

TEST_F(AssetImportTest, OfSeveralVideoStreamsTheOneWithTheLowestFrameRateIsUsed) {
    // Some cameras add a small preview with a higher frame rate. A cover picture has no frame rate at all.
    const auto makeVideoStream = [](const QString& codec, int width, int height, float frameRate) {
        return MediaInfo::Stream{.CodecType = "video",
                                 .CodecLongName = codec,
                                 .PixelFormat = "yuv420p",
                                 .Width = width,
                                 .Height = height,
                                 .FrameRate = frameRate};
    };
    MediaInfo info;
    info.Duration = 12 * DateTime::TicksPerSecond;
    info.Streams = {makeVideoStream("H.264", 1920, 1080, 50), makeVideoStream("ProRes", 3840, 2160, 25),
                    makeVideoStream("Cover", 100, 100, 0)};
    asset.SetVideoInfo(info, "a.mov");
    EXPECT_EQ(asset.VideoCodec(), "ProRes");
    EXPECT_EQ(asset.ImageWidth(), 3840);
    EXPECT_EQ(asset.VideoFramerate(), 25);
    EXPECT_EQ(asset.ClipLength(), info.Duration);
    EXPECT_EQ(CountEvents(AppEvent::SecondVideoStream), 2) << "the two additional streams weren't reported";
}

TEST_F(AssetImportTest, AVideoWithAnAudioStreamHasSound) {
    const auto makeStream = [](const QString& type, const QString& codec) {
        return MediaInfo::Stream{.CodecType = type, .CodecLongName = codec, .PixelFormat = ""};
    };
    MediaInfo info;
    info.Streams = {makeStream("video", "H.264"), makeStream("data", "")};
    asset.SetVideoInfo(info, "silent.mov");
    EXPECT_FALSE(asset.Audio());
    info.Streams.push_back(makeStream("audio", "AAC"));
    asset.SetVideoInfo(info, "loud.mov");
    EXPECT_TRUE(asset.Audio());
    EXPECT_EQ(asset.AudioCodec(), "AAC");
}

TEST_F(AssetImportTest, AKeywordGetsTheTermWithItsNameAndIsNoLongerNeededIfItHasNoOtherMeaning) {
    // A keyword is a word that the user has typed. The portal has looked up which terms of the agency's vocabulary
    // these two may mean. Keywords are stored in lower case.
    const auto harbour = std::make_shared<Term>(1, "Harbour"), dawn = std::make_shared<Term>(2, "Dawn"),
               sunrise = std::make_shared<Term>(3, "Sunrise");
    AddLookedUpKeyword("harbour", {harbour});
    AddLookedUpKeyword("dawn", {dawn, sunrise});
    AddTypedKeywords({"Harbour", "Dawn"});
    const KeywordChanges changes = ProcessKeywords();
    EXPECT_EQ(changes.termsToAdd, (QSet<qint32>{harbour->ID(), dawn->ID()}));
    EXPECT_EQ(changes.unneededKeywords, QSet<QString>{"harbour"}) << "\"dawn\" may also mean Sunrise, so it must stay";
    EXPECT_TRUE(changes.areAllLookedUp);
}

TEST_F(AssetImportTest, AKeywordThatThePortalHasNotLookedUpYetStaysMarkedForThat) {
    AddLookedUpKeyword("harbour", {std::make_shared<Term>(1, "Harbour")});
    AddTypedKeywords({"Harbour", "Quay"});
    EXPECT_FALSE(ProcessKeywords().areAllLookedUp) << "nobody has looked up \"quay\"";
    EXPECT_TRUE(asset.Keywords().NeedsAutoMatch("quay")) << "the program wouldn't look up this keyword";
    EXPECT_TRUE(ProcessKeywords(QStringList{"harbour"}).areAllLookedUp)
        << "a keyword that was looked up counts as unknown";
}

TEST_F(AssetImportTest, ATermThatTheUserHasRemovedIsNotAddedAgain) {
    AddLookedUpKeyword("harbour", {std::make_shared<Term>(1, "Harbour")});
    AddTypedKeywords({"Harbour"});
    EXPECT_EQ(ProcessKeywords().termsToAdd.size(), 1);
    // The test doesn't add the term to the asset. So the asset looks as if the user had removed the term.
    const KeywordChanges laterChanges = ProcessKeywords();
    EXPECT_EQ(laterChanges.termsToAdd, QSet<qint32>());
    EXPECT_EQ(laterChanges.unneededKeywords, QSet<QString>()) << "without the term, the asset needs the keyword";
}

TEST_F(AssetImportTest, AKeywordWithTwoMeaningsIsAddedTogetherWithTheTermThatHasItsName) {
    // The word "quay" may mean two terms of the agency's vocabulary. The term with the same name is the likely one, so
    // the asset gets it at once. The user may have meant the other term, so the asset also keeps the word itself.
    const auto quay = std::make_shared<Term>(4, "Quay"), pier = std::make_shared<Term>(5, "Pier");
    asset.AddTagAndTerms("Quay", {quay, pier});
    EXPECT_EQ(asset.TermRefs().IDs, std::vector{quay->ID()}) << "the asset should have only the term Quay";
    EXPECT_TRUE(asset.Keywords().Exists("quay")) << "the asset has lost the word itself";
    EXPECT_TRUE(Dbs::Tags()["quay"]) << "the program hasn't stored what the word may mean";
}

} // namespace

} // namespace Velmora
