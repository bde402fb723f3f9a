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

    Asset asset;
};

TEST_F(AssetImportTest, ANewAssetGetsThePortalsDefaultValues) {
    using enum FieldDef;
    asset.SetCity("Oslo");
    asset.SetExclusiveToQuarrin(true);
    SetRule(VisualColor, "Color");
    SetRule(City, "Bergen");
    SetRule(Copyright, "nobody", FieldRestriction::ReadOnly);
    SetRule(Rank, "3");
    SetRule(ReadyForSale, "TRUE");
    SetRule(ExclusiveToQuarrin, "");
    const QString site = ControlledValues::GetValue(SiteDestination, 4);
    SetRule(SiteDestination, QStringLiteral(R"(["%1", "nowhere"])").arg(site));
    asset.SetFieldDefaults();
    constexpr int Color = 2;
    EXPECT_EQ(asset.VisualColor(), Color);
    EXPECT_EQ(asset.City(), "Bergen");
    EXPECT_EQ(asset.Copyright(), "");
    EXPECT_EQ(asset.Rank(), 3);
    EXPECT_EQ(asset.SiteDestination(), std::vector{4});
    EXPECT_TRUE(asset.ReadyForSale());
    // A rule without a default changes nothing.
    EXPECT_TRUE(asset.ExclusiveToQuarrin());
    EXPECT_EQ(CountEvents(AppEvent::FieldDefaultsNotSet), 0);
}

TEST_F(AssetImportTest, EmptyFieldsAreSentWithThePortalsDefaultValues) {
    using enum FieldDef;
    SetRule(City, "Bergen");
    SetRule(Rank, "7");
    SetRule(VisualColor, "Color");
    SetRule(Audio, "");
    SetRule(Copyright, "nobody", FieldRestriction::ReadOnly);
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Bergen");
    EXPECT_EQ(asset.IntFieldValueOrDefault(Rank), 7);
    EXPECT_EQ(asset.IntFieldControlledValueOrDefault(VisualColor, false), "Color");
    EXPECT_EQ(asset.BoolFieldValue(Audio), false);
    asset.SetCity("Oslo");
    asset.SetVisualColor(1);
    EXPECT_EQ(asset.StringFieldValueOrDefault(City), "Oslo");
    EXPECT_EQ(asset.IntFieldControlledValueOrDefault(VisualColor, false), ControlledValues::GetValue(VisualColor, 1));
    EXPECT_EQ(asset.StringFieldValueOrDefault(Copyright), std::nullopt) << "a read-only field would be sent";
    EXPECT_EQ(asset.StringFieldValueOrDefault(CreditLine), std::nullopt)
        << "a field that the portal lacks would be sent";
}

TEST_F(AssetImportTest, ARowOfAMetadataSheetFillsOnlyFieldsThatTheEditorOffers) {
    SetRule(FieldDef::City, "");
    SetRule(FieldDef::ReadyForSale, "");
    asset.SetDescription("from the file");
    asset.SetReadyForSale(true);
    const auto row =
        MakeRow("FileName,Title,Description,Country,City,Copyright,ReadyForSale", "a.jpg,Harbour,,Norway,Oslo,Ada,no");
    EXPECT_EQ(asset.UpdateFromCSVMetadata(row), QStringList());
    EXPECT_EQ(asset.Title(), "Harbour");
    EXPECT_EQ(asset.Description(), "from the file");
    EXPECT_EQ(asset.ShootCountryName(), "Norway");
    EXPECT_EQ(asset.City(), "Oslo");
    EXPECT_EQ(asset.Copyright(), "");
    EXPECT_FALSE(asset.ReadyForSale());
}

TEST_F(AssetImportTest, InvalidCellsAreReportedAndTheOthersAreStillImported) {
    using enum FieldDef;
    for (const FieldDef field :
         {CreatedDate, VisualColor, PosterTimecode, PreferredLicenseModel, Rank, ReadyForSale, City})
        SetRule(field, "");
    asset.SetReadyForSale(true);
    asset.SetRank(2);
    const auto row = MakeRow("FileName,Country,CreatedDate,Color,PosterTimecode,LicenseModel,Rank,ReadyForSale,City",
                             "a,Atlantis,14-05-2024,blue,12:00:05 AM,none,first,WAHR,Oslo");
    EXPECT_EQ(asset.UpdateFromCSVMetadata(row),
              QStringList({"Invalid value for Country: Atlantis",
                           "Invalid date: 14-05-2024. Allowed: yyyy-mm-dd, mm/dd/yyyy, dd.mm.yyyy",
                           "Invalid value for Color: blue. Allowed: Black and white, Color",
                           "Invalid value for PosterTimecode: 12:00:05 AM. Allowed: hh:mm:ss, hh:mm:ss:ff",
                           "Invalid value for Preferred license model: none", "Invalid value for Rank: first",
                           "Invalid value for Ready for sale: WAHR"}));
    EXPECT_TRUE(asset.ReadyForSale());
    EXPECT_EQ(asset.Rank(), 2);
    EXPECT_EQ(asset.City(), "Oslo");
    EXPECT_EQ(asset.UpdateFromCSVMetadata(MakeRow("FileName,Rank", "a,0")), QStringList());
    EXPECT_EQ(asset.Rank(), 0) << "the rank 0 wasn't imported";
}

TEST_F(AssetImportTest, AnAssetNotForSaleIsReportedIfTheSiteSellsEverything) {
    const auto importReadyForSale = [&](const QString& cell) {
        return asset.UpdateFromCSVMetadata(MakeRow("FileName,ReadyForSale,ExclusiveCoverage", "a," + cell + ",yes"));
    };
    EXPECT_EQ(importReadyForSale("false"), QStringList("Invalid value for Ready for sale: false. Allowed: true"));
    EXPECT_EQ(importReadyForSale("true"), QStringList());
    EXPECT_EQ(importReadyForSale(""), QStringList());
    SetRule(FieldDef::ReadyForSale, "");
    EXPECT_EQ(importReadyForSale("false"), QStringList());
}

TEST_F(AssetImportTest, TheVideoStreamWithTheLowerFrameRateIsUsed) {
    MediaInfo info;
    info.Duration = 12 * DateTime::TicksPerSecond;
    const auto makeVideoStream = [](const QString& codec, int width, int height, float frameRate) {
        return MediaInfo::Stream{.CodecType = "video",
                                 .CodecLongName = codec,
                                 .PixelFormat = "yuv420p",
                                 .Width = width,
                                 .Height = height,
                                 .FrameRate = frameRate};
    };
    info.Streams = {makeVideoStream("H.264", 1920, 1080, 50),
                    {"data", "", ""},
                    makeVideoStream("ProRes", 3840, 2160, 25),
                    makeVideoStream("Cover", 100, 100, 0),
                    {"audio", "AAC", ""}};
    asset.SetVideoInfo(info, "a.mov");
    EXPECT_EQ(asset.ClipLength(), info.Duration);
    EXPECT_EQ(asset.VideoCodec(), "ProRes");
    EXPECT_EQ(asset.ImageWidth(), 3840);
    EXPECT_EQ(asset.VideoFramerate(), 25);
    EXPECT_EQ(asset.AudioCodec(), "AAC");
    EXPECT_TRUE(asset.Audio());
    EXPECT_EQ(CountEvents(AppEvent::SecondVideoStream), 2);
}

TEST_F(AssetImportTest, KnownKeywordsAreMatchedWithTheirTerms) {
    const auto term = [](qint32 id, const QString& text) {
        return Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text));
    };
    TermRefs harbour, dawnOrSunrise;
    harbour.Add(term(1, "Harbour")->ID());
    dawnOrSunrise.Add(term(2, "Dawn")->ID());
    dawnOrSunrise.Add(term(3, "Sunrise")->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("harbour", harbour));
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("dawn", dawnOrSunrise));
    asset.Change([](AssetFields& f) {
        for (const char* text : {"Harbour", "Dawn", "Unknown"})
            f.Keywords.Edit().Add(text, true);
    });

    QSet<QString> covered;
    QSet<qint32> matched;
    EXPECT_FALSE(asset.ProcessKeywords(covered, matched));
    EXPECT_EQ(covered, QSet<QString>{"harbour"});
    EXPECT_EQ(matched, (QSet<qint32>{1, 2}));
    EXPECT_TRUE(asset.Keywords().NeedsAutoMatch("unknown"));

    covered.clear();
    matched.clear();
    EXPECT_TRUE(asset.ProcessKeywords(covered, matched, QStringList{"harbour", "dawn"}));
    EXPECT_TRUE(covered.isEmpty() && matched.isEmpty());

    asset.AddTagAndTerms("Quay", {term(4, "Quay"), term(5, "Pier")});
    EXPECT_TRUE(asset.TermRefs().Exists(4));
    EXPECT_TRUE(asset.Keywords().Exists("quay"));
    EXPECT_TRUE(Dbs::Tags()["quay"]);
}

} // namespace

} // namespace Velmora
