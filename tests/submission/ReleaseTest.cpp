#include "base/Clock.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "store/RootFiles.h"
#include "submission/Ethnicity.h"
#include "submission/ReleaseAggr.h"
#include "submission/Releases.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

namespace {

using ReleaseTest = TestWorld;

template <typename Edit>
std::shared_ptr<Release> Store(Edit edit) {
    const auto release = std::make_shared<Release>();
    release->Change(edit);
    return Dbs::Releases().AddOrUpdate(release);
}

std::shared_ptr<Asset> StoreAssetWith(const std::vector<std::shared_ptr<Release>>& releases) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([&](AssetFields& f) {
        for (const auto& release : releases)
            f.ReleaseRefs.Edit().Add(release->ID());
    });
    return Dbs::Assets().AddOrUpdate(asset, true);
}

TEST_F(ReleaseTest, TheOriginalDocumentIsUploadedIfThereIsNoCopy) {
    Env::CreateDataFoldersIfNotExists();
    const auto release = Store([](ReleaseFields& f) { f.FilePath = "/home/anna/house.pdf"; });
    EXPECT_EQ(release->UploadPath(), "/home/anna/house.pdf");
    EXPECT_EQ(release->MimeType(), "application/pdf");
    WriteFileAtomically(release->GetImagePath(ImgSize::Release), "picture");
    EXPECT_EQ(release->UploadPath(), release->GetImagePath(ImgSize::Release));
    EXPECT_EQ(release->MimeType(), "image/jpeg");
}

// The program recognises its releases on the portal by these names. If they change, it uploads all releases again.
TEST_F(ReleaseTest, AReleaseAlwaysKeepsItsNameOnThePortal) {
    // The names contain the first four bytes of the digest as a number.
    const QByteArray digestWithNumber1 = QByteArray::fromHex("01000000aabbccddeeff00112233445566");
    const QByteArray digestWithLowestNumber = QByteArray::fromHex("00000080aabbccddeeff00112233445566");

    const struct {
        const char* label;
        std::function<void(ReleaseFields&)> edit;
        const char* name;
    } cases[] = {
        {.label = "only the document matters for a property release",
         .edit =
             [&](ReleaseFields& f) {
                 f.Type = ReleaseType::Property;
                 f.FilePath = "/home/anna/my house.v2.PDF";
                 f.FileHash = digestWithNumber1;
                 f.Name = "does not matter";
                 f.BirthDate = DateTime(1990, 1, 1);
             },
         .name = "my_house.v2-1.PDF"},
        {.label = "a document without an extension",
         .edit =
             [&](ReleaseFields& f) {
                 f.Type = ReleaseType::Property;
                 f.FilePath = "house";
                 f.FileHash = digestWithLowestNumber;
             },
         .name = "house-2147483648"},
        {.label = "without a document, the ID is used",
         .edit =
             [](ReleaseFields& f) {
                 f.ID = QUuid("00000007-0000-0000-0000-000000000000");
                 f.Type = ReleaseType::Property;
             },
         .name = "BwAAAAAAAAAAAAAAAAAAAA-7.jpg"},
        {.label = "a model release without data of the model",
         .edit =
             [&](ReleaseFields& f) {
                 f.FilePath = "anna.jpg";
                 f.FileHash = digestWithNumber1;
             },
         .name = "anna-1058633749.jpg"},
        {.label = "the data of the model change the number",
         .edit =
             [&](ReleaseFields& f) {
                 f.FilePath = "anna.jpg";
                 f.FileHash = digestWithNumber1;
                 f.BirthDate = DateTime(1990, 2, 28);
                 f.Gender = ReleaseGender::Female;
                 f.Ethnicities = {73, 4};
             },
         .name = "anna-43377952.jpg"},
    };

    for (const auto& test : cases) {
        Release release;
        release.Change(test.edit);
        EXPECT_EQ(release.GetFilenameForKRT(), test.name) << test.label;
    }
}

TEST_F(ReleaseTest, AModelReleaseNeedsADateOfBirthAndAnAnswerAboutEnhancement) {
    const ManualClock clock;
    const DateTime now = DateTime::Now();

    const struct {
        const char* label;
        ReleaseType type;
        std::optional<DateTime> birthDate;
        ReleaseEnhanced enhanced;
        int errorCount;
    } cases[] = {
        {"both are missing", ReleaseType::Model, {}, ReleaseEnhanced::NotAnswered, 2},
        {"latest possible date of birth", ReleaseType::Model, now.AddDays(1), ReleaseEnhanced::Yes, 0},
        {"too late", ReleaseType::Model, now.AddDays(1).AddTicks(1), ReleaseEnhanced::Yes, 1},
        {"earliest possible date of birth", ReleaseType::Model, DateTime(1754, 1, 1), ReleaseEnhanced::No, 0},
        {"too early", ReleaseType::Model, DateTime(1753, 12, 31), ReleaseEnhanced::No, 1},
        {"a property release needs neither", ReleaseType::Property, {}, ReleaseEnhanced::NotAnswered, 0},
    };

    for (const auto& test : cases)
        EXPECT_EQ(ReleaseErrors(test.type, test.birthDate, test.enhanced).ErrorCount(), test.errorCount) << test.label;
}

TEST_F(ReleaseTest, AReleaseIsFoundByItsNameAndByItsDigest) {
    auto& releases = Dbs::Releases();
    const auto older = Store([](ReleaseFields& f) {
        f.Name = "Model.JPG";
        f.AddedAt = DateTime(2020, 1, 1);
        f.ScaledFileHash = "scaled";
    });
    const auto newer = Store([](ReleaseFields& f) {
        f.Name = "model.pdf";
        f.FileHash = "file";
    });
    EXPECT_EQ(releases.GetForName("MODEL"), newer);
    EXPECT_EQ(releases.GetForName("model.jpg"), older);
    EXPECT_EQ(releases.GetForName("mod"), nullptr);
    EXPECT_EQ(releases.GetForHash("scaled"), older);
    EXPECT_EQ(releases.GetForHash("file"), newer);
    EXPECT_EQ(releases.GetForHash({}), nullptr);
}

TEST_F(ReleaseTest, ADeletedReleaseIsRemovedFromItsAssets) {
    const auto anna = Store([](ReleaseFields& f) { f.Name = "Anna"; });
    const auto house = Store([](ReleaseFields& f) { f.Name = "House"; });
    const auto both = StoreAssetWith({anna, house});
    const auto one = StoreAssetWith({anna});
    EXPECT_EQ(anna->LiveUseCount(), 2);
    EXPECT_EQ(house->LiveUseCount(), 1);
    EXPECT_EQ(both->ReleaseRefs().AsCompactCSV(), "Anna,House");
    // Both releases lack the date of birth and the answer about digital changes.
    EXPECT_EQ(both->ReleaseRefs().ErrorCount(), 4);

    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Small));
    QFile picture(anna->GetImagePath(ImgSize::Small));
    ASSERT_TRUE(picture.open(QIODevice::WriteOnly));
    const Connection onRelease = Dbs::Releases().CollectionChangedUnthrottled.connect([&](const auto&) {
        EXPECT_EQ(anna->LiveUseCount(), 0) << "the release was removed while an asset still had it";
    });
    WaitFor(anna->Delete());
    EXPECT_TRUE(RunUntil([&] { return !picture.exists(); }));
    EXPECT_FALSE(Dbs::Releases().ContainsKey(anna->ID()));
    EXPECT_EQ(both->ReleaseRefs().IDs(), std::vector{house->ID()});
    EXPECT_EQ(one->ReleaseRefs().Count(), 0);
    EXPECT_EQ(house->LiveUseCount(), 1);
    Dbs::Assets().Remove(both);
    EXPECT_EQ(house->LiveUseCount(), 0);
}

TEST_F(ReleaseTest, MissingDigestsAreCalculatedWithoutChangingAnyAsset) {
    QFile document(GetTempPath("anna.txt"));
    ASSERT_TRUE(document.open(QIODevice::WriteOnly));
    document.write("abc");
    document.close();
    const auto here = Store([&](ReleaseFields& f) { f.FilePath = document.fileName(); });
    const auto gone = Store([&](ReleaseFields& f) { f.FilePath = GetTempPath("gone.txt"); });
    const auto asset = StoreAssetWith({here});
    asset->SetCoreStatus(AssetStatus::ReadySubmit);
    WaitFor(Dbs::Releases().CalcMissingHashes());
    EXPECT_EQ(asset->Status(), AssetStatus::ReadySubmit) << "the asset would be sent to the portal again";
    EXPECT_EQ(here->Data().FileHash.toHex(), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_TRUE(here->Data().ScaledFileHash.isEmpty());
    EXPECT_TRUE(gone->Data().FileHash.isEmpty());
}

TEST_F(ReleaseTest, EthnicitiesAreListedInAnotherOrderThanTheirStoredNumbers) {
    const auto& all = Ethnicity::All();
    ASSERT_EQ(all.size(), 76u);
    QSet<QString> names;
    for (const auto& ethnicity : all)
        names << ethnicity.KRTName;
    EXPECT_EQ(names.size(), 76);
    // No ethnicity has the number 44.
    for (const auto& [storedNumber, position] :
         {std::pair(73, 0), {0, 1}, {43, 44}, {44, -1}, {45, 45}, {74, 69}, {69, 71}, {76, 75}})
        EXPECT_EQ(Ethnicity::GetChoiceIndex(storedNumber), position) << storedNumber;
    EXPECT_EQ(all[1].Phrase, Phrase::Afghan);
    EXPECT_EQ(all[75].Phrase, Phrase::EthnicityNotStated);
}

TEST_F(ReleaseTest, TheReleasesOfAnAssetAreWrittenAsText) {
    const auto model = Store([](ReleaseFields& f) {
        f.Name = "Berg,\"Ada\"";
        f.FilePath = "/ada.jpg";
        f.Gender = ReleaseGender::Female;
    });
    const auto house = Store([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    const QStringList tokens = StoreAssetWith({model, house})->ReleaseRefs().AsCSV().split(',');
    ASSERT_EQ(tokens.size(), 2);
    EXPECT_EQ(tokens[0], "Berg 'Ada'|/ada.jpg|" + model->TypeStr() + "||Female");
}

TEST_F(ReleaseTest, ReleasesAndTheirAssetsAreCountedByType) {
    const auto model = Store([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    const auto house = Store([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    StoreAssetWith({model});
    StoreAssetWith({model, house});
    ReleaseAggr counts;
    counts.AddRelease(*house, false);
    counts.ClearAndAddReleases({model, house});
    EXPECT_EQ(counts.TypeIsModel(), 1);
    EXPECT_EQ(counts.TypeIsProperty(), 1) << "the house was counted again, although the counts were cleared";
    EXPECT_EQ(counts.UseCount(), 3) << "an asset with both releases must count for each of them";
    counts.RemoveRelease(*model);
    EXPECT_EQ(counts.TypeIsModel(), 0);
    EXPECT_EQ(counts.TypeIsProperty(), 1);
    EXPECT_EQ(counts.UseCount(), 1);
}

} // namespace

} // namespace Velmora
