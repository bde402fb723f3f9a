/*
 * Tests releases for models and properties: the file and name they have on the portal, their
 * validation, search, deletion and export, and the counts of their use. Most tests store releases
 * in Dbs, some also store assets that refer to them, and then check what the release, the asset or
 * the collection reports. The tests for portal names and for errors store nothing, and those for
 * ethnicities only read the list of ethnicities.
 */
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

// Fills a new release through `edit` and stores it. Tests go on with the pointer that the
// collection returns, because they compare it with the results of later lookups.
template <typename Edit>
std::shared_ptr<Release> Store(Edit edit) {
    const auto release = std::make_shared<Release>();
    release->Change(edit);
    return Dbs::Releases().AddOrUpdate(release);
}

// Stores an asset that refers to the given releases. The reference is made by ID, so store the
// releases first.
std::shared_ptr<Asset> StoreAssetWith(const std::vector<std::shared_ptr<Release>>& releases) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([&](AssetFields& f) {
        for (const auto& release : releases)
            f.ReleaseRefs.Edit().Add(release->ID());
    });
    return Dbs::Assets().AddOrUpdate(asset, true);
}

TEST_F(ReleaseTest, TheOriginalDocumentIsOnlyUploadedIfThereIsNoScaledPictureOfIt) {
    // The scaled picture is written below without creating its folder, so the data folders must
    // exist first.
    Env::CreateDataFoldersIfNotExists();
    const auto release = Store([](ReleaseFields& f) { f.FilePath = "/home/anna/house.pdf"; });
    EXPECT_EQ(release->GetPathOfFileToUpload(), "/home/anna/house.pdf");
    EXPECT_EQ(release->MimeType(), "application/pdf");
    const QString scaledPicture = release->GetImagePath(ImgSize::Release);
    // These bytes are no JPEG, yet the MIME type becomes image/jpeg. So the type follows the
    // choice of the file and isn't found by looking at the content.
    WriteFileAtomically(scaledPicture, "picture");
    EXPECT_EQ(release->GetPathOfFileToUpload(), scaledPicture);
    EXPECT_EQ(release->MimeType(), "image/jpeg");
}

TEST_F(ReleaseTest, AReleaseAlwaysKeepsItsNameOnThePortal) {
    // The program recognises its releases on the portal by these names. If the program made them in another way, it
    // would upload all releases again. So never change the expected names.
    //
    // The names contain the first four bytes of the document's digest as a number.
    const QByteArray digestWithNumber1 = QByteArray::fromHex("01000000aabbccddeeff00112233445566");
    // The number is read with the lowest byte first: 01 00 00 00 gives 1, and 00 00 00 80 gives
    // 0x80000000. As a signed 32-bit number that is -2147483648, whose positive counterpart
    // doesn't fit into the same type. The expected name has 2147483648 after a single hyphen.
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
                 // The space becomes an underscore. Only the part after the last dot counts as the
                 // extension, which keeps its upper case and moves behind the number 1.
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
                 // The ID replaces both parts that otherwise come from the document. Its bytes
                 // start with 07 00 00 00, which begin with BwAA in Base64 and give 7 when read as
                 // a number. The extension is then .jpg.
                 f.ID = QUuid("00000007-0000-0000-0000-000000000000");
                 f.Type = ReleaseType::Property;
             },
         .name = "BwAAAAAAAAAAAAAAAAAAAA-7.jpg"},
        {.label = "a model release without data of the model",
         .edit =
             [&](ReleaseFields& f) {
                 // No type is set, so this is a model release by default. Its number isn't the
                 // digest's 1, because the data of the model go into it even while they are unset.
                 f.FilePath = "anna.jpg";
                 f.FileHash = digestWithNumber1;
             },
         .name = "anna-1058633749.jpg"},
        {.label = "the data of the model change the number",
         .edit =
             [&](ReleaseFields& f) {
                 f.FilePath = "anna.jpg";
                 f.FileHash = digestWithNumber1;
                 // The document and its digest are the same as in the case before, so only these
                 // three fields move the number from 1058633749 to 43377952. This tells apart
                 // releases that share a document but differ in the model's data.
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

TEST_F(ReleaseTest, AModelReleaseNeedsADateOfBirthAndAnAnswerAboutDigitalChanges) {
    using enum ReleaseType;
    // Holds the time still. Otherwise the clock could move on before the check, and the date that
    // is one tick too late would be accepted.
    const ManualClock clock;
    // In other time zones, a new day may have begun already.
    const DateTime latest = DateTime::Now().AddDays(1), earliest(1754, 1, 1);

    const struct {
        const char* label;
        ReleaseType type;
        std::optional<DateTime> birthDate = {};
        ReleaseEnhanced enhanced = ReleaseEnhanced::No;
        int errorCount;
    } cases[] = {
        {.label = "both are missing", .type = Model, .enhanced = ReleaseEnhanced::NotAnswered, .errorCount = 2},
        {.label = "a property release needs neither",
         .type = Property,
         .enhanced = ReleaseEnhanced::NotAnswered,
         .errorCount = 0},
        {.label = "the appearance was changed",
         .type = Model,
         .birthDate = latest,
         .enhanced = ReleaseEnhanced::Yes,
         .errorCount = 0},
        {.label = "latest possible date of birth", .type = Model, .birthDate = latest, .errorCount = 0},
        {.label = "too late", .type = Model, .birthDate = latest.AddTicks(1), .errorCount = 1},
        {.label = "earliest possible date of birth", .type = Model, .birthDate = earliest, .errorCount = 0},
        {.label = "too early", .type = Model, .birthDate = earliest.AddDays(-1), .errorCount = 1},
    };

    // Both limits are inclusive: exactly one day after now is accepted and one tick more is an
    // error, as is the day before 1 January 1754.
    for (const auto& test : cases)
        EXPECT_EQ(ReleaseErrors(test.type, test.birthDate, test.enhanced).ErrorCount(), test.errorCount) << test.label;
}

TEST_F(ReleaseTest, AReleaseIsFoundByItsWholeNameOrByTheNameWithoutItsExtension) {
    auto& releases = Dbs::Releases();
    const auto older = Store([](ReleaseFields& f) {
        f.Name = "Model.JPG";
        f.AddedAt = DateTime(2020, 1, 1);
    });
    const auto newer = Store([](ReleaseFields& f) { f.Name = "model.pdf"; });
    // Case is ignored. A name given with an extension must match as a whole, so model.pdf isn't
    // found here although it is newer.
    EXPECT_EQ(releases.GetForName("model.jpg"), older);
    EXPECT_EQ(releases.GetForName("MODEL"), newer) << "both releases match, so the newer one should be found";
    EXPECT_EQ(releases.GetForName("mod"), nullptr) << "this is only the beginning of the names";
}

TEST_F(ReleaseTest, AReleaseIsFoundByTheDigestOfItsDocumentOrOfItsScaledPicture) {
    auto& releases = Dbs::Releases();
    const auto release = Store([](ReleaseFields& f) {
        f.FileHash = "document";
        f.ScaledFileHash = "picture";
    });
    EXPECT_EQ(releases.GetForHash("document"), release);
    EXPECT_EQ(releases.GetForHash("picture"), release);
    // Both digests of this release are unset, so a plain comparison with an unset key would match
    // it.
    Store([](ReleaseFields& f) { f.Name = "without a document"; });
    EXPECT_EQ(releases.GetForHash({}), nullptr) << "a release without a digest was found";
}

TEST_F(ReleaseTest, ADeletedReleaseIsRemovedFromItsAssetsFirst) {
    const auto anna = Store([](ReleaseFields& f) { f.Name = "Anna"; });
    const auto house = Store([](ReleaseFields& f) { f.Name = "House"; });
    const auto assetWithBoth = StoreAssetWith({anna, house}), assetWithAnna = StoreAssetWith({anna});
    // The signal fires while the deletion is under way, so the handler can check the order of the
    // steps: the assets must give up the release before the collection does. The checks after the
    // deletion couldn't show this.
    const Connection onRelease = Dbs::Releases().CollectionChangedUnthrottled.connect([&](const auto&) {
        EXPECT_EQ(anna->LiveUseCount(), 0) << "the release was removed while an asset still had it";
    });
    WaitFor(anna->Delete());
    EXPECT_FALSE(Dbs::Releases().ContainsKey(anna->ID()));
    EXPECT_EQ(assetWithBoth->ReleaseRefs().IDs(), std::vector{house->ID()});
    EXPECT_EQ(assetWithAnna->ReleaseRefs().Count(), 0);
}

TEST_F(ReleaseTest, ThePicturesOfADeletedReleaseAreDeleted) {
    const auto release = Store([](ReleaseFields&) {});
    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Small));
    QFile picture(release->GetImagePath(ImgSize::Small));
    ASSERT_TRUE(picture.open(QIODevice::WriteOnly));
    WaitFor(release->Delete());
    // The file may disappear only after the awaited deletion has ended, so this keeps checking
    // instead of looking once.
    EXPECT_TRUE(RunUntil([&] { return !picture.exists(); }));
}

TEST_F(ReleaseTest, AReleaseKnowsHowManyAssetsHaveIt) {
    const auto anna = Store([](ReleaseFields& f) { f.Name = "Anna"; });
    const auto house = Store([](ReleaseFields& f) { f.Name = "House"; });
    const auto assetWithBoth = StoreAssetWith({anna, house});
    StoreAssetWith({anna});
    EXPECT_EQ(anna->LiveUseCount(), 2);
    EXPECT_EQ(house->LiveUseCount(), 1);
    Dbs::Assets().Remove(assetWithBoth);
    EXPECT_EQ(anna->LiveUseCount(), 1);
    EXPECT_EQ(house->LiveUseCount(), 0);
}

TEST_F(ReleaseTest, AnAssetHasTheNamesAndTheErrorsOfAllItsReleases) {
    const auto anna = Store([](ReleaseFields& f) { f.Name = "Anna"; });
    const auto otto = Store([](ReleaseFields& f) { f.Name = "Otto"; });
    const auto asset = StoreAssetWith({anna, otto});
    EXPECT_EQ(asset->ReleaseRefs().AsCompactCSV(), "Anna,Otto");
    // Each release lacks the date of birth and the answer about digital changes.
    EXPECT_EQ(asset->ReleaseRefs().ErrorCount(), 2 * 2);
}

TEST_F(ReleaseTest, MissingDigestsOfDocumentsAreCalculatedWithoutChangingAnyAsset) {
    QFile document(GetTempPath("anna.txt"));
    ASSERT_TRUE(document.open(QIODevice::WriteOnly));
    document.write("abc");
    // Closing writes the buffered text to the disk. Without it, the digest could be calculated
    // from an empty file.
    document.close();
    const QByteArray md5OfDocument = QByteArray::fromHex("900150983cd24fb0d6963f7d28e17f72");
    const auto release = Store([&](ReleaseFields& f) { f.FilePath = document.fileName(); });
    const auto releaseWithoutFile = Store([&](ReleaseFields& f) { f.FilePath = GetTempPath("missing.txt"); });
    const auto asset = StoreAssetWith({release});
    // The status is set after the asset has been stored with its release, so a different status at
    // the end would come from the calculation.
    asset->SetStatusAndNotify(AssetStatus::ReadySubmit);
    WaitFor(Dbs::Releases().CalcMissingHashes());
    EXPECT_EQ(release->Data().FileHash, md5OfDocument);
    EXPECT_EQ(release->Data().ScaledFileHash, QByteArray()) << "there is no scaled picture";
    EXPECT_EQ(releaseWithoutFile->Data().FileHash, QByteArray());
    EXPECT_EQ(asset->Status(), AssetStatus::ReadySubmit) << "the asset would be sent to the portal again";
}

TEST_F(ReleaseTest, EachEthnicityHasItsOwnNameOnThePortal) {
    constexpr int Count = 76;
    // A set drops duplicates, so it reaches the full count only if no two ethnicities share a
    // name.
    QSet<QString> names;
    for (const auto& ethnicity : Ethnicity::All())
        names << ethnicity.KRTName;
    EXPECT_EQ(Ethnicity::All().size(), size_t(Count));
    EXPECT_EQ(names.size(), Count);
}

TEST_F(ReleaseTest, TheFormListsEthnicitiesByNameButReleasesStoreThemByNumber) {
    // The stored numbers must never change, or existing releases would get other ethnicities. So an ethnicity that was
    // added later has a higher number than its neighbours in the form.
    const struct {
        Phrase name;
        // Laotian is one place further than its number, because Aboriginal Australian with number
        // 73 stands at the top. The unused number 44 cancels this, so Malaysian has 45 for both.
        // Vietnamese is two places further than its number, and Thai with number 74 is one of the
        // entries that push it down.
        int storedNumber, positionInForm;
    } cases[] = {
        {.name = Phrase::AboriginalAustralian, .storedNumber = 73, .positionInForm = 0},
        {.name = Phrase::Afghan, .storedNumber = 0, .positionInForm = 1},
        {.name = Phrase::Laotian, .storedNumber = 43, .positionInForm = 44},
        {.name = Phrase::Malaysian, .storedNumber = 45, .positionInForm = 45},
        {.name = Phrase::Thai, .storedNumber = 74, .positionInForm = 69},
        {.name = Phrase::Vietnamese, .storedNumber = 69, .positionInForm = 71},
        {.name = Phrase::EthnicityNotStated, .storedNumber = 76, .positionInForm = 75},
    };

    for (const auto& [name, storedNumber, positionInForm] : cases) {
        SCOPED_TRACE(Env::rsc(name).toStdString());
        EXPECT_EQ(Ethnicity::All().at(positionInForm).Phrase, name);
        EXPECT_EQ(Ethnicity::GetChoiceIndex(storedNumber), positionInForm);
    }
    // This number lies between those of Laotian and Malaysian but belongs to neither. The lookup
    // must report that it has no place in the form instead of giving a neighbour's.
    constexpr int UnusedNumber = 44, NotInForm = -1;
    EXPECT_EQ(Ethnicity::GetChoiceIndex(UnusedNumber), NotInForm);
}

TEST_F(ReleaseTest, ExportedReleasesAreSeparatedByCommasSoTheirNamesContainNone) {
    const auto model = Store([](ReleaseFields& f) {
        // If the comma stayed in the name, the split below would give three parts. It is exported
        // as a space, and the double quotes become single ones.
        f.Name = "Berg,\"Ada\"";
        f.FilePath = "/ada.jpg";
        // No date of birth is set, which leaves an empty field before the gender in the export.
        f.Gender = ReleaseGender::Female;
    });
    const auto house = Store([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    const QStringList releases = StoreAssetWith({model, house})->ReleaseRefs().AsCSV().split(',');
    ASSERT_EQ(releases.size(), 2);
    // The name, the document, the type, the date of birth and the gender.
    EXPECT_EQ(releases[0], "Berg 'Ada'|/ada.jpg|" + model->TypeStr() + "||Female");
}

TEST_F(ReleaseTest, ReleasesAndTheirAssetsAreCountedByType) {
    const auto model = Store([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    const auto house = Store([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    StoreAssetWith({model});
    StoreAssetWith({model, house});
    ReleaseAggr counts;
    counts.ClearAndAddReleases({model, house});
    EXPECT_EQ(counts.TypeIsModel(), 1);
    EXPECT_EQ(counts.TypeIsProperty(), 1);
    // The uses of each release are added up: 2 for the model and 1 for the house, though there are
    // only two assets.
    EXPECT_EQ(counts.UseCount(), 3) << "an asset with both releases must count for each of them";

    counts.RemoveRelease(*model);
    EXPECT_EQ(counts.TypeIsModel(), 0);
    EXPECT_EQ(counts.TypeIsProperty(), 1);
    EXPECT_EQ(counts.UseCount(), 1);

    // The house is still counted once from before, so a missing reset would show up as 2. The
    // model was removed and would be 1 either way.
    counts.ClearAndAddReleases({model, house});
    EXPECT_EQ(counts.TypeIsProperty(), 1) << "the house was counted again, although the counts were cleared";
}

} // namespace

} // namespace Velmora
