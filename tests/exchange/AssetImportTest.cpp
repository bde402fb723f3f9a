#include "catalogue/CatalogueTest.h"
#include "exchange/CSV_Metadata.h"
#include "media/VideoTools.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

class AssetImportTest : public CatalogueTest {
protected:
    AssetImportTest() {
        SetDomain("quarrin.example");
        asset.SetType(AssetType::Photo);
    }

    /// Sets the portal's rule for a field. An empty text means that the field has no default value.
    static void SetRule(FieldDef field, const QString& defaultText, qint32 flags = 0) {
        Dbs::Admin().Change([&](AdminFields& f) {
            if (!defaultText.isEmpty())
                flags |= FieldRestriction::HasDefault;
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field] = {flags, defaultText};
        });
    }

    /// Returns a row of a metadata sheet with these columns.
    static CSV_Metadata MakeRow(const QString& columns, const QString& cells) {
        return {std::make_shared<CSV_MetadataHeader>(columns), cells};
    }

    /// Adds a term to the catalogue. Returns it as the only one in a list.
    static TermRefs AddTerm(qint32 id, const QString& text) {
        TermRefs terms;
        terms.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text))->ID());
        return terms;
    }

    /// Returns the asset's color type by its name, such as "Black and white".
    QString GetColor() const { return ControlledValues::GetValue(FieldDef::VisualColor, asset.VisualColor()); }

    Asset asset;
};

TEST_F(AssetImportTest, ANewAssetGetsThePortalsDefaultValues) {
    using enum FieldDef;
    asset.SetCity("Oslo");
    SetRule(City, "Bergen");
    SetRule(VisualColor, "Color");
    SetRule(Rank, "3");
    SetRule(ReadyForSale, "TRUE");
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.City(), "Bergen") << "the default should replace an earlier value";
    EXPECT_EQ(GetColor(), "Color");
    EXPECT_EQ(asset.Rank(), 3);
    EXPECT_TRUE(asset.ReadyForSale());
    EXPECT_EQ(CountEvents(AppEvent::FieldDefaultsNotSet), 0);
}

TEST_F(AssetImportTest, UnknownSitesInADefaultValueAreIgnored) {
    constexpr qint32 Site = 4;
    const QString siteName = ControlledValues::GetValue(FieldDef::SiteDestination, Site);
    SetRule(FieldDef::SiteDestination, QStringLiteral(R"(["%1", "nowhere"])").arg(siteName));
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.SiteDestination(), std::vector{Site});
    EXPECT_EQ(CountEvents(AppEvent::FieldDefaultsNotSet), 0);
}

TEST_F(AssetImportTest, AFieldKeepsItsValueIfItIsReadOnlyOrHasNoDefault) {
    using enum FieldDef;
    SetRule(Copyright, "nobody", FieldRestriction::ReadOnly);
    SetRule(ExclusiveToQuarrin, "");
    asset.SetExclusiveToQuarrin(true);
    asset.SetFieldDefaults();
    EXPECT_EQ(asset.Copyright(), "");
    EXPECT_TRUE(asset.ExclusiveToQuarrin());
}

TEST_F(AssetImportTest, EmptyFieldsAreSentWithThePortalsDefaultValues) {
    using enum FieldDef;
    SetRule(City, "Bergen");
    SetRule(Rank, "7");
    SetRule(VisualColor, "Color");
    SetRule(Audio, "");
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Bergen");
    EXPECT_EQ(asset.IntFieldValueOrDefault(Rank), 7);
    EXPECT_EQ(asset.IntFieldControlledValueOrDefault(VisualColor, false), "Color");
    EXPECT_EQ(asset.BoolFieldValue(Audio), false);
}

TEST_F(AssetImportTest, FieldsWithAValueAreSentWithThisValueInsteadOfTheDefault) {
    using enum FieldDef;
    SetRule(City, "Bergen");
    SetRule(VisualColor, "Color");
    asset.SetCity("Oslo");
    constexpr qint32 BlackAndWhite = 1;
    asset.SetVisualColor(BlackAndWhite);
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Oslo");
    EXPECT_EQ(asset.IntFieldControlledValueOrDefault(VisualColor, false), "Black and white");
}

TEST_F(AssetImportTest, FieldsThatAreReadOnlyOrUnknownToThePortalAreNotSent) {
    // The portal has no rule for the credit line, so it doesn't know this field.
    using enum FieldDef;
    SetRule(Copyright, "nobody", FieldRestriction::ReadOnly);
    EXPECT_EQ(asset.StringFieldValueOrDefault(Copyright), std::nullopt);
    EXPECT_EQ(asset.StringFieldValueOrDefault(CreditLine), std::nullopt);
}

TEST_F(AssetImportTest, ARowOfAMetadataSheetFillsOnlyFieldsThatTheEditorOffers) {
    // The editor always offers the title and the country. It offers other fields only if the portal has a rule for
    // them, so not the copyright.
    SetRule(FieldDef::City, "");
    SetRule(FieldDef::ReadyForSale, "");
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
        SetRule(field, "");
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
         .problem = "Invalid date: 14-05-2024. Allowed: yyyy-mm-dd, mm/dd/yyyy, dd.mm.yyyy"},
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
    SetRule(FieldDef::Rank, "");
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

    SetRule(FieldDef::ReadyForSale, "");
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
    // A tag stores which terms of the vocabulary a keyword can mean. "Dawn" has two meanings, and only one of them has
    // the same name. Nobody has looked up "Quay" yet.
    TermRefs dawnOrSunrise = AddTerm(2, "Dawn");
    dawnOrSunrise.Add(AddTerm(3, "Sunrise").IDs.front());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("harbour", AddTerm(1, "Harbour")));
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("dawn", dawnOrSunrise));
    asset.Change([](AssetFields& f) {
        for (const char* text : {"Harbour", "Dawn", "Quay"})
            f.Keywords.Edit().Add(text, true);
    });

    QSet<QString> unneededKeywords;
    QSet<qint32> newTerms;
    const bool areAllKnown = asset.ProcessKeywords(unneededKeywords, newTerms);
    EXPECT_EQ(newTerms, (QSet<qint32>{1, 2})) << "the asset doesn't get the terms Harbour and Dawn";
    EXPECT_EQ(unneededKeywords, QSet<QString>{"harbour"});
    EXPECT_FALSE(areAllKnown);
    EXPECT_TRUE(asset.Keywords().NeedsAutoMatch("quay")) << "the program wouldn't look up this keyword";

    // Each keyword is matched only once. If the user then removes a term, it must not come back.
    newTerms.clear();
    unneededKeywords.clear();
    EXPECT_TRUE(asset.ProcessKeywords(unneededKeywords, newTerms, QStringList{"harbour", "dawn"}));
    EXPECT_EQ(newTerms, QSet<qint32>());
    EXPECT_EQ(unneededKeywords, QSet<QString>());
}

TEST_F(AssetImportTest, AKeywordWithTwoMeaningsIsAddedTogetherWithTheTermThatHasItsName) {
    asset.AddTagAndTerms("Quay", {std::make_shared<Term>(4, "Quay"), std::make_shared<Term>(5, "Pier")});
    EXPECT_EQ(asset.TermRefs().IDs, std::vector{4}) << "the asset should have only the term Quay";
    EXPECT_TRUE(asset.Keywords().Exists("quay")) << "\"Pier\" may be meant, so the keyword is still needed";
    EXPECT_TRUE(Dbs::Tags()["quay"]) << "the meanings of the keyword weren't stored";
}

} // namespace

} // namespace Velmora
