#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/CommonFieldRules.h"
#include "support/FullDisk.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QImage>
#include <QScopeGuard>

#include <exiv2/exiv2.hpp>
#include <limits>
#include <sys/stat.h>

namespace Velmora {

namespace {

/// Imports files from a temporary folder of their own.
class AddAssetsTest : public TestWorld {
protected:
    AddAssetsTest() {
        QDir().mkpath(GetTempPath("drop"));
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        AllowCommonFields();
        Macros::Init();
    }

    ~AddAssetsTest() override { Macros::Close(); }

    static std::shared_ptr<Batch> AddBatch(BatchType type, const QString& name = "New") {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.Status = BatchStatus::Ready;
            f.Name = name;
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    QString WriteFile(const QString& name, const QByteArray& bytes) {
        QFile file(GetTempPath("drop/" + name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    }

    QString PaintPhoto(const QString& name, int width = 2000, int height = 1500, QColor colour = Qt::blue,
                       QImage::Format format = QImage::Format_RGB32) {
        QImage picture(width, height, format);
        picture.fill(colour);
        const QString path = GetTempPath("drop/" + name);
        EXPECT_TRUE(picture.save(path, "JPEG"));
        return path;
    }

    /// Writes a picture in another format than its file name says.
    QString PaintInFormat(const char* format, const QString& name) {
        QImage picture(2000, 1500, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        EXPECT_TRUE(picture.save(GetTempPath("drop/" + name), format));
        return GetTempPath("drop/" + name);
    }

    static void Import(const std::shared_ptr<Batch>& batch, const QStringList& paths) {
        WaitFor(Macros::AddAssets().ImportAsync(batch, paths));
    }

    /// Adds illustrations while another import is running. They have to wait, and `change` changes their files
    /// meanwhile.
    void ImportAfterAnother(const QStringList& paths, const std::function<void()>& change) {
        auto firstImport = Macros::AddAssets().ImportAsync(AddBatch(BatchType::Photo), {PaintPhoto("sea.jpg")});
        Import(AddBatch(BatchType::Illustration), paths);
        const Connection onFirstAsset =
            Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) { change(); });
        WaitFor(std::move(firstImport));
    }

    static std::shared_ptr<Asset> FindAsset(const QString& name) {
        for (const auto& asset : Dbs::Assets())
            if (asset->FileOrRasterOrigName() == name)
                return asset;
        return {};
    }

    /// Adds a release with this name to the catalogue.
    std::shared_ptr<Release> AddRelease(const QString& name) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.FilePath = GetTempPath("releases/" + name);
            f.Name = name;
        });
        Dbs::Releases().AddOrUpdate(release);
        return release;
    }

    /// Returns the latest result for a file in the history.
    static QString GetHistoryResult(const QString& name) {
        QString result = "nothing";
        for (const auto& item : Dbs::History().AsList())
            if (item->Action.contains(name))
                result = item->Result;
        return result;
    }

    /// Returns the previews and copies of all assets in the data folder.
    QStringList ListPreviewsAndCopies() const {
        // The folder also contains markers for files of new assets. They are deleted when the catalogue is saved.
        WaitFor(Dbs::PersistIfDirtyAsync(true));
        QStringList files;
        QDirIterator all(Env::DataPathAccountAssets(), QDir::Files, QDirIterator::Subdirectories);
        while (all.hasNext())
            files << all.next();
        return files;
    }
};

TEST_F(AddAssetsTest, AddedPhotosBecomeAssetsOfTheirBatch) {
    const auto batch = AddBatch(BatchType::Photo);
    Import(batch, {PaintPhoto("sea.jpg", 2000, 1500), PaintPhoto("sand.JPEG", 1500, 2000)});
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(batch->LocalAssetCount(), 2);
    const auto sea = FindAsset("sea.jpg");
    ASSERT_TRUE(sea);
    EXPECT_EQ(sea->BatchID(), batch->ID());
    EXPECT_EQ(sea->Type(), AssetType::Photo);
    EXPECT_EQ(std::pair(sea->ImageWidth(), sea->ImageHeight()), std::pair(2000, 1500));
    EXPECT_EQ(sea->FileSize(), QFileInfo(sea->FileOrigPath()).size());
    EXPECT_EQ(sea->FileHash().size(), 16) << "the asset doesn't have the MD5 digest of its file";
    EXPECT_TRUE(sea->StockDirty()) << "the asset isn't marked as new for the portal";
    EXPECT_TRUE(Dbs::Assets().DiskDirty()) << "the program wouldn't save the new assets";
}

TEST_F(AddAssetsTest, AnAddedPhotoGetsAPreviewAndACopyOfItsFile) {
    Import(AddBatch(BatchType::Photo), {PaintPhoto("sea.jpg", 2000, 1500)});
    const auto sea = FindAsset("sea.jpg");
    ASSERT_TRUE(sea);
    EXPECT_TRUE(sea->ThumbsExist());
    EXPECT_EQ(QImage(sea->LargeThumbFilePath()).size(), QSize(800, 600));
    EXPECT_TRUE(QFile::exists(sea->LocalCopyFilePath()));
}

TEST_F(AddAssetsTest, ASuccessfulImportIsReportedInANoteAndInTheHistory) {
    Import(AddBatch(BatchType::Photo), {PaintPhoto("sea.jpg"), PaintPhoto("sand.jpg", 1500, 2000)});
    EXPECT_EQ(Platform().notes, QStringList("2 files added to New"));
    EXPECT_EQ(GetHistoryResult("sea.jpg"), "Imported as Photo");
    EXPECT_EQ(Platform().alerts, QStringList());
    EXPECT_FALSE(Macros::AddAssets().Running());
    EXPECT_EQ(Macros::AddAssets().Progress(), 100);
}

TEST_F(AddAssetsTest, AFileNameBecomesTheSameAlternateIDOnATurkishSystem) {
    // A new asset's alternate ID is the name of its file in lower case. By Turkish rules, a capital I becomes a letter
    // without a dot, but the portal must get the same ID from every computer.
    QLocale::setDefault(QLocale("tr_TR"));
    const auto restoreLocale = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    const auto allowAlternateIDs = [](AdminFields& f) {
        for (auto& [type, rules] : f.FieldRestrictions.ByType)
            rules.Fields[FieldDef::AlternateId] = {};
    };
    Dbs::Admin().Change(allowAlternateIDs);
    Import(AddBatch(BatchType::Photo), {PaintPhoto("IMG_0002.JPG")});
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().at(0)->AlternateId(), "img_0002.jpg");
}

TEST_F(AddAssetsTest, MetadataInAPhotosFileFillsInTheFieldsOfTheNewAsset) {
    const QString path = PaintPhoto("sea.jpg");
    const auto file = Exiv2::ImageFactory::open(path.toStdString());
    file->xmpData()["Xmp.dc.title"] = "The sea";
    file->xmpData()["Xmp.dc.description"] = "A wide sea";
    file->xmpData()["Xmp.dc.subject"] = "Waves";
    file->xmpData()["Xmp.photoshop.Country"] = "Norway";
    file->exifData()["Exif.Photo.DateTimeOriginal"] = "2021:07:31 12:30:05";
    file->writeMetadata();
    Import(AddBatch(BatchType::Photo), {path});
    const auto sea = FindAsset("sea.jpg");
    ASSERT_TRUE(sea);
    EXPECT_EQ(sea->Title(), "The sea");
    EXPECT_EQ(sea->Description(), "A wide sea");
    EXPECT_EQ(sea->Keywords().Texts, QStringList("waves"));
    EXPECT_TRUE(sea->Keywords().NeedsAutoMatch("waves")) << "the program wouldn't look up the keyword's term";
    EXPECT_EQ(sea->ShootDate(), DateTime(2021, 7, 31, 12, 30, 5));
    EXPECT_EQ(sea->ShootCountryCode(), "NO");
}

TEST_F(AddAssetsTest, ATitleInAPhotosFileIsCutToTheLengthThatThePortalAccepts) {
    constexpr int MaxTitleLength = 255;
    const QString path = PaintPhoto("sea.jpg");
    const auto file = Exiv2::ImageFactory::open(path.toStdString());
    file->xmpData()["Xmp.dc.title"] = std::string(MaxTitleLength + 45, 'a');
    file->writeMetadata();
    Import(AddBatch(BatchType::Photo), {path});
    ASSERT_TRUE(FindAsset("sea.jpg"));
    EXPECT_EQ(FindAsset("sea.jpg")->Title().size(), MaxTitleLength);
}

TEST_F(AddAssetsTest, PhotosThatCannotBeAddedAreReportedAndLeaveNoFilesBehind) {
    const QString vanishedPath = PaintPhoto("vanished.jpg");
    QFile::remove(vanishedPath);

    const struct {
        QString path;
        const char* reason;
    } badPhotos[] = {
        {.path = PaintPhoto("small.jpg", 1999, 1500), .reason = "The image is too small. It needs at least 3 MP."},
        {.path = WriteFile("text.jpg", "no picture"), .reason = "This is not a JPEG file"},
        {.path = WriteFile("empty.jpg", ""), .reason = "The file is empty."},
        {.path = PaintPhoto("grey.jpg", 2000, 1500, Qt::gray, QImage::Format_Grayscale8), .reason = "The color format"},
        {.path = PaintInFormat("tiff", "tiff.jpg"), .reason = "This is not a JPEG file"},
        {.path = PaintInFormat("webp", "webp.jpg"), .reason = "This is not a JPEG file"},
        {.path = vanishedPath, .reason = "No such file or directory"},
    };

    QStringList paths;
    for (const auto& photo : badPhotos)
        paths << photo.path;
    // This photo is good. It is added although the other ones fail, and although another program has it open.
    paths << PaintPhoto("good.jpg");
    QFile openFile(paths.back());
    ASSERT_TRUE(openFile.open(QFile::ReadOnly));
    Import(AddBatch(BatchType::Photo), paths);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_TRUE(FindAsset("good.jpg"));

    constexpr int FilesPerPhoto = 3; // a copy and two previews
    EXPECT_EQ(ListPreviewsAndCopies().size(), FilesPerPhoto) << "there are files of photos that were not added:\n"
                                                             << ListPreviewsAndCopies().join('\n').toStdString();

    // One alert names all bad photos. Photos that failed for the same reason share a line.
    ASSERT_EQ(Platform().alerts.size(), 1);
    const QString& alert = Platform().alerts[0];
    EXPECT_TRUE(alert.startsWith("Not everything could be imported. Failed: 7.")) << alert.toStdString();
    for (const auto& [path, reason] : badPhotos) {
        const QString name = QFileInfo(path).fileName();
        EXPECT_TRUE(GetHistoryResult(name).startsWith(QString("Error: ") + reason))
            << "the history has a wrong result: " << GetHistoryResult(name).toStdString();
        EXPECT_EQ(alert.count(reason), 1) << "the alert doesn't name this reason exactly once: " << reason;
        const QRegularExpression line(QString("\n• [^\n]*%1[^\n]*: %2").arg(name, reason));
        EXPECT_TRUE(alert.contains(line)) << "the alert has no line with the right reason for " << name.toStdString();
    }
    EXPECT_EQ(CountEvents(AppEvent::FileNotImported), 7) << "not every failure was reported to our backend";
}

TEST_F(AddAssetsTest, OnAFullDiskAnAlertAppearsAndNoIncompleteCopyStays) {
    const QString path = PaintPhoto("sea.jpg");
    const auto batch = AddBatch(BatchType::Photo);
    {
        constexpr int FreeBytes = 1000;
        const FullDisk disk(FreeBytes);
        Import(batch, {path});
    }
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(ListPreviewsAndCopies(), QStringList());
}

TEST_F(AddAssetsTest, AVectorFileAndTheJpegFileWithItsNameBecomeOneIllustration) {
    Import(AddBatch(BatchType::Illustration), {WriteFile("sun.eps", "%!PS"), PaintPhoto("sun.jpg", 2800, 1900)});
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto sun = FindAsset("sun.eps");
    ASSERT_TRUE(sun);
    EXPECT_EQ(sun->RasterOrigName(), "sun.jpg") << "the illustration has no JPEG file";
    EXPECT_EQ(sun->ImageWidth(), 2800);
    EXPECT_EQ(sun->FileHash().size(), 16) << "the asset doesn't have the MD5 digest of its vector file";
    EXPECT_EQ(sun->RasterHash().size(), 16) << "the asset doesn't have the MD5 digest of its JPEG file";
}

TEST_F(AddAssetsTest, AnIllustrationWithAnEmptyVectorFileIsNotAdded) {
    Import(AddBatch(BatchType::Illustration), {WriteFile("sun.eps", ""), PaintPhoto("sun.jpg", 2800, 1900)});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).endsWith(Env::rsc(Phrase::FileIsEmpty)));
}

TEST_F(AddAssetsTest, AVectorFileWithoutItsJpegFileIsNotAdded) {
    Import(AddBatch(BatchType::Illustration), {WriteFile("lone.eps", "%!PS")});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(GetHistoryResult("lone.eps"),
              "Not imported: an EPS file needs the JPEG file of the same name. Add both files together.");
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("lone.eps"));
}

TEST_F(AddAssetsTest, AVectorFileIsNotAddedIfTwoJpegFilesHaveItsName) {
    // The program can't know which of the two JPEG files belongs to the vector file. So it adds none of the three
    // files.
    Import(AddBatch(BatchType::Illustration), {WriteFile("rose.eps", "%!PS"), PaintPhoto("rose.jpeg", 2800, 1900),
                                               PaintPhoto("rose.jpg", 2800, 1900), PaintPhoto("moon.jpg")});
    EXPECT_TRUE(FindAsset("moon.jpg")) << "another drawing wasn't added";
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "one of the three files was added";
    ASSERT_EQ(Platform().alerts.size(), 1);
    const QString reason = "rose.eps: " + Env::rsc(Phrase::TwoPicturesForVectorFile, "rose.jpeg", "rose.jpg");
    EXPECT_TRUE(Platform().alerts[0].contains(reason)) << Platform().alerts[0].toStdString();
}

TEST_F(AddAssetsTest, AJpegFileWithoutAVectorFileBecomesAnIllustrationToo) {
    Import(AddBatch(BatchType::Illustration), {PaintPhoto("moon.jpg")});
    const auto moon = FindAsset("moon.jpg");
    ASSERT_TRUE(moon);
    EXPECT_EQ(moon->Type(), AssetType::Illustration);
    EXPECT_TRUE(moon->FileHash().isEmpty()) << "the digest of a vector file is stored, although there is none";
}

TEST_F(AddAssetsTest, ANewIllustrationHasTheDateOfItsFileWithoutTheTime) {
    // With a time, the date could change when the user travels to another time zone.
    Import(AddBatch(BatchType::Illustration), {PaintPhoto("moon.jpg")});
    ASSERT_TRUE(FindAsset("moon.jpg"));
    EXPECT_EQ(FindAsset("moon.jpg")->ShootDate(), DateTime::FromDate(QDate::currentDate()));
}

TEST_F(AddAssetsTest, AFileThatIsAddedTwiceBecomesTwoAssetsAndTheHistoryWarnsOfADuplicate) {
    const auto batch = AddBatch(BatchType::Photo);
    const QString path = PaintPhoto("sea.jpg");
    Import(batch, {path});
    FindAsset("sea.jpg")->SetTitle("The sea");
    Import(batch, {path});
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(GetHistoryResult("sea.jpg"), "Imported as Photo Possible duplicate of The sea");
}

TEST_F(AddAssetsTest, AMetadataFileFillsInTheFieldsOfThePhotosThatItNames) {
    const QString csv = WriteFile("texts.csv", "FileName,Title,Description\nsea.jpg,The sea,\"Blue, wide\"\n");
    Import(AddBatch(BatchType::Photo), {csv, PaintPhoto("sea.jpg"), PaintPhoto("sand.jpg")});
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(FindAsset("sea.jpg")->Title(), "The sea");
    EXPECT_EQ(FindAsset("sea.jpg")->Description(), "Blue, wide");
    EXPECT_EQ(FindAsset("sand.jpg")->Title(), "") << "a photo that isn't in the metadata file got its title";
}

TEST_F(AddAssetsTest, TheHistoryNamesUnknownColumnsOfAMetadataFileAndNoAlertAppears) {
    // Many people keep notes in columns of their own, so an alert would disturb them. But an unknown column may also be
    // a misspelt one, such as "Relases" instead of "Releases".
    const QString csv = WriteFile("texts.csv", "FileName,Title,Relases,,Notes\nsea.jpg,The sea,Anna,,Nice\n");
    Import(AddBatch(BatchType::Photo), {csv, PaintPhoto("sea.jpg")});
    EXPECT_EQ(GetHistoryResult("CSV"), "Metadata files read: 1, rows: 1\ntexts.csv: Unknown columns: Relases, Notes");
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(AddAssetsTest, MetadataFilesThatLibreOfficeSavedInFourLanguagesAreRead) {
    // Each file has the same two rows, with dates in the usual form of its language. The program can't read the Dutch
    // form, because "03-06-2020" could also be the 6th of March.
    const struct {
        const char* language;
        std::optional<DateTime> date;
        QStringList invalidDates = {};
    } sheets[] = {
        {.language = "en", .date = DateTime(2020, 6, 3)},
        {.language = "it", .date = DateTime(2020, 6, 3)},
        {.language = "de", .date = DateTime(2020, 6, 3)},
        {.language = "nl", .date = std::nullopt, .invalidDates = {"03-06-2020", "13-06-2020"}},
    };

    AddRelease("Anna.pdf");
    for (const auto& [language, date, invalidDates] : sheets) {
        SCOPED_TRACE(language);
        Platform().alerts.clear();
        Dbs::Assets().Clear();
        const QString name = QStringLiteral("metadata-%1.csv").arg(language);
        Import(AddBatch(BatchType::Photo), {Env::GetResourcePath("../../tests/exchange/sheets/" + name),
                                            PaintPhoto("beach.jpg"), PaintPhoto("quay.jpg")});
        const auto beach = FindAsset("beach.jpg");
        ASSERT_TRUE(beach);
        EXPECT_EQ(beach->Title(), "Frühling am Strand");
        EXPECT_EQ(beach->ShootDate(), date);
        EXPECT_EQ(beach->ReleaseRefs().Count(), 1) << "the photo doesn't have the release Anna.pdf";

        // The alert has a line for the missing release, and another one for all invalid dates.
        ASSERT_EQ(Platform().alerts.size(), 1);
        const QString& alert = Platform().alerts[0];
        EXPECT_TRUE(alert.startsWith(Env::rsc(Phrase::MetadataSheetProblems))) << alert.toStdString();
        EXPECT_TRUE(alert.contains("• " + name + ": Release not found: Otto.pdf")) << alert.toStdString();
        EXPECT_EQ(alert.count("Invalid date: "), invalidDates.isEmpty() ? 0 : 1) << alert.toStdString();
        for (const QString& invalidDate : invalidDates)
            EXPECT_EQ(alert.count(invalidDate), 1) << alert.toStdString();
        EXPECT_EQ(alert.count("•"), invalidDates.isEmpty() ? 1 : 2)
            << "the alert has a wrong number of lines: " << alert.toStdString();
    }
}

TEST_F(AddAssetsTest, AnAlertReportsAMetadataFileWithoutAColumnForFileNames) {
    Import(AddBatch(BatchType::Photo), {WriteFile("names.csv", "File,Title\na.jpg,Sea"), PaintPhoto("a.jpg")});
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("• names.csv: " + Env::rsc(Phrase::SheetLacksFileNameColumn)));
}

TEST_F(AddAssetsTest, AnAlertReportsAMetadataFileThatNamesNoneOfTheAddedPhotos) {
    // The line in the file any.csv is for all photos, since "*" stands for any name.
    Import(AddBatch(BatchType::Photo), {WriteFile("others.csv", "FileName,Title\nb.jpg,Sea"),
                                        WriteFile("any.csv", "FileName,City\n*,Oslo"), PaintPhoto("a.jpg")});
    const QString alert = Platform().alerts.value(0);
    EXPECT_TRUE(alert.endsWith("\n• others.csv: No line matches any file you added.")) << alert.toStdString();
    EXPECT_EQ(alert.count("No line matches"), 1) << "the file any.csv was reported, too";
}

TEST_F(AddAssetsTest, ARowOfAMetadataFileWithTooManyCellsIsReportedAndNotUsed) {
    // The description needs quotes, because it contains a comma. Without them, "wide" would become the city.
    const QString sheet = WriteFile("sheet.csv", "FileName,Description,City\nsea.jpg,Blue, wide,Oslo");
    Import(AddBatch(BatchType::Photo), {sheet, PaintPhoto("sea.jpg")});
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("\n• sheet.csv: Line 2 of the file could not be read."));
    ASSERT_TRUE(FindAsset("sea.jpg"));
    EXPECT_EQ(FindAsset("sea.jpg")->Description(), "");
    EXPECT_EQ(FindAsset("sea.jpg")->City(), "");
}

TEST_F(AddAssetsTest, AMetadataFileCanNameAReleaseThatIsCalledLikeOneOfItsPhotos) {
    // Cameras give photographed releases the same names as photos. So the column "Releases" means the release in the
    // catalogue, and not the photo that is being added.
    const auto release = AddRelease("IMG_1.jpg");
    const QString sheet = WriteFile("sheet.csv", "FileName,Releases\nIMG_1,IMG_1.jpg\nIMG_2.jpg,img_1.JPG");
    Import(AddBatch(BatchType::Photo), {sheet, PaintPhoto("IMG_1.jpg"), PaintPhoto("IMG_2.jpg")});
    EXPECT_EQ(release->LiveUseCount(), 2) << "not both photos got the release";
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(AddAssetsTest, AMetadataFileCanNameAReleaseThatIsCalledLikeTheJpegFileOfAnIllustration) {
    // The illustration consists of IMG_1.eps and IMG_1.jpg. The catalogue has a release that is also called
    // IMG_1.jpg, and the metadata file means this release. If the program looked for it beside the illustration, it
    // would find the JPEG file, and ask the user to add this file as a release.
    const auto release = AddRelease("IMG_1.jpg");
    // The "*" stands for all files that are added.
    const QString sheet = WriteFile("sheet.csv", "FileName,Releases\n*,IMG_1.jpg");
    Import(AddBatch(BatchType::Illustration),
           {sheet, WriteFile("IMG_1.eps", "%!PS"), PaintPhoto("IMG_1.jpg", 2800, 1900)});
    EXPECT_EQ(release->LiveUseCount(), 1) << "the illustration didn't get the release";
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(AddAssetsTest, WithoutThePortalsFieldRulesNoPhotoIsAdded) {
    // These rules say which fields the user may fill in. Without them, the program would ignore all metadata.
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    Import(AddBatch(BatchType::Photo), {PaintPhoto("sea.jpg")});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::FieldRulesNotReadyYet)));
}

TEST_F(AddAssetsTest, IfTheUserIsSignedInAnImportDownloadsMissingFieldRules) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency, AgencySite::Quarrin);
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    Import(AddBatch(BatchType::Photo), {WriteFile("texts.csv", "FileName,City\nsea.jpg,Oslo"), PaintPhoto("sea.jpg")});
    ASSERT_TRUE(FindAsset("sea.jpg")) << "the photo wasn't added";
    EXPECT_EQ(FindAsset("sea.jpg")->City(), "Oslo") << "the metadata was ignored, as without field rules";
}

TEST_F(AddAssetsTest, ARunningImportAlsoAddsTheFilesOfTheNextOneAndShowsOneAlertAndOneNoteForBoth) {
    const auto photos = AddBatch(BatchType::Photo, "Trio"), illustrations = AddBatch(BatchType::Illustration, "Suns");
    const QStringList first = {PaintPhoto("a.jpg"), WriteFile("empty 1.jpg", "")};
    const QStringList second = {PaintPhoto("b.jpg"), WriteFile("empty 2.jpg", "")};
    auto firstImport = Macros::AddAssets().ImportAsync(photos, first);
    Import(illustrations, second);
    EXPECT_FALSE(firstImport.isReady()) << "the second call has waited, instead of leaving its files to the first one";
    WaitFor(std::move(firstImport));
    EXPECT_EQ(photos->LocalAssetCount(), 1);
    EXPECT_EQ(illustrations->LocalAssetCount(), 1);
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("empty 1.jpg") && Platform().alerts[0].contains("empty 2.jpg"))
        << Platform().alerts[0].toStdString();
    EXPECT_EQ(Platform().notes, QStringList("2 files added to Trio, Suns"));
}

TEST_F(AddAssetsTest, TheNoteAfterAnImportMentionsNothingOfACancelledImportBefore) {
    const auto batch = AddBatch(BatchType::Photo, "Trio"), cancelledBatch = AddBatch(BatchType::Photo, "Cancelled");
    {
        // Cancel at once when the first photo is added. A moment later, the import may have finished.
        const Connection onAdded = Macros::AddAssets().Progressed.connect([](int) { Macros::CancelAll(); });
        Import(cancelledBatch, {PaintPhoto("a.jpg"), PaintPhoto("b.jpg"), PaintPhoto("c.jpg")});
        EXPECT_GT(Dbs::Assets().Count(), 0);
    }
    Import(batch, {PaintPhoto("d.jpg")});
    EXPECT_EQ(Platform().notes, QStringList("1 file added to Trio"));
}

TEST_F(AddAssetsTest, TheNoteAfterAnImportWarnsIfTheBatchHasMoreAssetsThanThePortalAccepts) {
    const auto batch = AddBatch(BatchType::Photo, "Trio");
    // Two assets of the batch are already at the agency.
    batch->Change([&](BatchFields& f) { f.AssetCount = 2; });
    Dbs::Admin().Change([](AdminFields& f) {
        for (auto& [type, rules] : f.FieldRestrictions.ByType)
            rules.MaxBatchSize = 4;
    });
    Import(batch, {PaintPhoto("a.jpg"), PaintPhoto("b.jpg")});
    FindAsset("a.jpg")->SetStatus(AssetStatus::Queued);
    Import(batch, {PaintPhoto("c.jpg")});
    EXPECT_EQ(Platform().notes,
              (QStringList{"2 files added to Trio",
                           "1 file added to Trio. Only 4 assets fit into a batch, so move the others."}));
}

TEST_F(AddAssetsTest, APortfolioBatchAcceptsNoFiles) {
    Import(Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo), {PaintPhoto("sea.jpg")});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Platform().alerts, QStringList("Files cannot be added to a portfolio batch. Choose another batch."));
}

TEST_F(AddAssetsTest, ABatchThatIsClosedOnThePortalAcceptsNoFiles) {
    const auto batch = AddBatch(BatchType::Photo);
    batch->Change([](BatchFields& f) {
        f.Name = "Summer";
        f.KRTID = "7";
        f.Status = BatchStatus::Closed;
    });
    Import(batch, {PaintPhoto("sea.jpg")});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Platform().alerts, QStringList("The batch “Summer” is closed on the portal. Choose another batch."));
}

TEST_F(AddAssetsTest, IfABatchBecomesEditorialDuringAnImportTheNewAssetIsEditorialToo) {
    const auto batch = AddBatch(BatchType::Photo);
    auto running = Macros::AddAssets().ImportAsync(batch, {PaintPhoto("sea.jpg")});
    batch->Change([](BatchFields& f) {
        f.Type = BatchType::EditorialPhoto;
        f.EventID = "1234567";
    });
    WaitFor(std::move(running));
    const auto asset = FindAsset("sea.jpg");
    ASSERT_TRUE(asset);
    EXPECT_EQ(asset->Type(), AssetType::EditorialPhoto);
    EXPECT_EQ(asset->EventID(), "1234567") << "the asset doesn't have the event of its batch";
    EXPECT_EQ(asset->RasterOrigName(), "") << "the photo was stored as the JPEG file of an illustration";
}

TEST_F(AddAssetsTest, IfTheUserChangesABatchToIllustrationsDuringAnImportTheNewPhotoBecomesAnIllustration) {
    const auto batch = AddBatch(BatchType::Photo);
    auto running = Macros::AddAssets().ImportAsync(batch, {PaintPhoto("sea.jpg")});
    batch->Change([](BatchFields& f) {
        f.Type = BatchType::Illustration;
        f.BriefID = "1234567";
    });
    WaitFor(std::move(running));
    const auto asset = FindAsset("sea.jpg");
    ASSERT_TRUE(asset);
    EXPECT_EQ(asset->Type(), AssetType::Illustration);
    // The portal has one field for the IDs of events and briefs.
    EXPECT_EQ(asset->EventID(), "1234567") << "the asset doesn't have the brief of its batch";
    EXPECT_EQ(asset->RasterOrigName(), "sea.jpg") << "the photo wasn't stored as the illustration's JPEG file";
}

TEST_F(AddAssetsTest, IfABatchGetsVideosDuringAnImportAPhotoIsRefused) {
    const auto batch = AddBatch(BatchType::Photo);
    auto running = Macros::AddAssets().ImportAsync(batch, {PaintPhoto("sea.jpg")});
    batch->Change([](BatchFields& f) { f.Type = BatchType::Video; });
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).endsWith(": Assets of type Photo cannot go into a batch of type Video."));
}

TEST_F(AddAssetsTest, APhotoGetsTheCountryThatItsMetadataNamesAndOtherwiseTheDefaultCountry) {
    Dbs::Admin().SetShootCountry(Refs::Countries().GetForIsoCode("NO"));

    const struct {
        const char* country;
        const char* expectedCode;
    } cases[] = {
        // Without a country, the photo gets the default one. With an unknown country, it gets none.
        {.country = "", .expectedCode = "NO"},
        {.country = "Atlantis", .expectedCode = ""},
        // Names, also in other forms than that of the portal.
        {.country = "Czechia", .expectedCode = "CZ"},
        {.country = "Türkiye", .expectedCode = "TR"},
        {.country = "The Netherlands", .expectedCode = "NL"},
        {.country = "U.S.A.", .expectedCode = "US"},
        {.country = "Cote d'Ivoire", .expectedCode = "CI"},
        {.country = "Deutschland", .expectedCode = "DE"},
        // Codes. Those of Germany, India and Canada are also the codes of US states. For Great Britain, the
        // program uses "UK" instead of the official code.
        {.country = "DE", .expectedCode = "DE"},
        {.country = "IN", .expectedCode = "IN"},
        {.country = "CA", .expectedCode = "CA"},
        {.country = "GB", .expectedCode = "UK"},
        // States of the USA.
        {.country = "Texas", .expectedCode = "US"},
        {.country = "TX", .expectedCode = "US"},
    };

    // For each case, one photo has the country in its own file, and another one has it in a row of a metadata file.
    const auto getName = [](int number, bool isInSheet) {
        return QString::number(number) + (isInSheet ? "-sheet.jpg" : ".jpg");
    };
    QStringList paths;
    QByteArray sheet = "FileName,Country\n";
    int count = 0;
    for (const auto& [country, expectedCode] : cases) {
        const QString pathWithCountry = PaintPhoto(getName(count, false));
        paths << pathWithCountry << PaintPhoto(getName(count, true));
        sheet += getName(count, true).toUtf8() + ',' + country + '\n';
        ++count;
        if (!*country)
            continue;
        const auto file = Exiv2::ImageFactory::open(pathWithCountry.toStdString());
        file->xmpData()["Xmp.photoshop.Country"] = country;
        file->writeMetadata();
    }
    paths << WriteFile("countries.csv", sheet);
    Import(AddBatch(BatchType::Photo), paths);

    for (int i = 0; i < count; ++i)
        for (const bool isInSheet : {false, true}) {
            const auto asset = FindAsset(getName(i, isInSheet));
            ASSERT_TRUE(asset);
            EXPECT_EQ(asset->ShootCountryCode(), cases[i].expectedCode)
                << '"' << cases[i].country << (isInSheet ? "\" in a metadata file" : "\" in the photo's own file");
        }
}

TEST_F(AddAssetsTest, TheCountryInAnEditorialCaptionBecomesTheDefaultOnlyAfterTheImport) {
    // The title of the first photo begins with its place, as the captions of newspapers do. This place becomes the
    // default for the next import, but not for the other photos of this one: some of them are read later than it.
    Dbs::Admin().SetShootCountry(Refs::Countries().GetForIsoCode("NO"));
    QStringList paths;
    for (int i = 0; i < 12; ++i)
        paths << PaintPhoto(QString("%1.jpg").arg(i));
    const auto file = Exiv2::ImageFactory::open(paths[0].toStdString());
    file->xmpData()["Xmp.dc.title"] = "PARIS, FRANCE - AUGUST 3: Fireworks";
    file->writeMetadata();
    Import(AddBatch(BatchType::EditorialPhoto), paths);
    EXPECT_EQ(FindAsset("0.jpg")->ShootCountryName(), "France");
    EXPECT_EQ(FindAsset("11.jpg")->ShootCountryName(), "Norway");
    EXPECT_EQ(Dbs::Admin().ShootCountry()->IsoCode, "FR");
}

TEST_F(AddAssetsTest, TheCamerasDateCountsMoreThanADateWithoutAYearInTheCaption) {
    const QString path = PaintPhoto("paris.jpg");
    const auto file = Exiv2::ImageFactory::open(path.toStdString());
    file->xmpData()["Xmp.dc.title"] = "PARIS, FRANCE - AUGUST 3: Fireworks";
    file->exifData()["Exif.Photo.DateTimeOriginal"] = "2019:08:03 12:30:05";
    file->writeMetadata();
    Import(AddBatch(BatchType::EditorialPhoto), {path});
    ASSERT_TRUE(FindAsset("paris.jpg"));
    EXPECT_EQ(FindAsset("paris.jpg")->ShootDate(), DateTime(2019, 8, 3, 12, 30, 5));
}

TEST_F(AddAssetsTest, AnImportNeverBlocksTheMainThreadForLong) {
    constexpr double MaxBlockedMs = 30;
    constexpr int PhotosPerImport = 8;
    // Measure the CPU time of this thread, since the machine may be busy with other things.
    const auto getCpuMilliseconds = [] {
        timespec now;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return now.tv_sec * 1000.0 + now.tv_nsec / 1e6;
    };
    // Only the best of three imports counts. A busy host can pause a virtual machine for 100 ms, which this clock
    // counts as work. The first import has more to do, which the benchmark intake-hold measures.
    double blockedMsOfBestImport = std::numeric_limits<double>::infinity();
    for (int attempt = 0; attempt < 3; ++attempt) {
        QStringList paths;
        for (int i = attempt * PhotosPerImport; i < (attempt + 1) * PhotosPerImport; ++i)
            paths << PaintPhoto(QString("%1.jpg").arg(i), 3000, 2000, QColor::fromHsv(i * 10, 200, 200));
        const auto batch = AddBatch(BatchType::Photo);
        double start = getCpuMilliseconds();
        auto running = Macros::AddAssets().ImportAsync(batch, paths);
        double longestBlockMs = getCpuMilliseconds() - start;
        while (!running.isReady()) {
            start = getCpuMilliseconds();
            QCoreApplication::processEvents();
            longestBlockMs = std::max(longestBlockMs, getCpuMilliseconds() - start);
        }
        blockedMsOfBestImport = std::min(blockedMsOfBestImport, longestBlockMs);
    }
    EXPECT_EQ(Dbs::Assets().Count(), 3 * PhotosPerImport);
    EXPECT_LT(blockedMsOfBestImport, MaxBlockedMs) << "the program didn't react to the user for too long";
}

TEST_F(AddAssetsTest, NamedPipesAreRefusedAndBlockNoImport) {
    // Reading a named pipe would take for ever, because no program writes into it.
    const auto makePipe = [&](const char* name) {
        EXPECT_EQ(::mkfifo(QFile::encodeName(GetTempPath(name)).constData(), 0600), 0);
        return GetTempPath(name);
    };
    Import(AddBatch(BatchType::Photo), {makePipe("pipe.jpg"), makePipe("pipe.csv"), PaintPhoto("sea.jpg")});
    EXPECT_TRUE(GetHistoryResult("pipe.jpg").endsWith(Env::rsc(Phrase::NotARegularFile)));
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the regular photo wasn't added";

    const QString royaltyStatement = makePipe("pipe.txt");
    WaitFor(Macros::AddStatements().ImportAsync({royaltyStatement}));
    EXPECT_TRUE(GetHistoryResult("pipe.txt").endsWith(Env::rsc(Phrase::NotARegularFile)));
}

TEST_F(AddAssetsTest, AFileWhoseNameIsNotUnicodeIsRefusedWithThisReason) {
    // "café.jpg" in the encoding Latin-1. Qt can't open files with such names.
    const QString path = GetTempPath(QFile::decodeName("caf\xE9.jpg"));
    Import(AddBatch(BatchType::Photo), {path, PaintPhoto("sea.jpg")});
    EXPECT_TRUE(GetHistoryResult("caf").endsWith(Env::rsc(Phrase::FileNameNotUnicode)));
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the other photo wasn't added";
}

TEST_F(AddAssetsTest, TheHistoryNamesADuplicateWithoutATitleByItsFile) {
    const auto batch = AddBatch(BatchType::Photo);
    // Both photos are blue and of the same size, so their files are equal.
    Import(batch, {PaintPhoto("first.jpg")});
    Import(batch, {PaintPhoto("second.jpg")});
    EXPECT_TRUE(GetHistoryResult("second.jpg").endsWith(" Possible duplicate of first.jpg"));
}

TEST_F(AddAssetsTest, ATextInQuotesMayContainCommasAndLineBreaksInAMetadataFile) {
    const QString sheet = WriteFile("sheet.csv", "FileName,Description,Title\r\n"
                                                 "a.jpg,\"Calm, wide\r\nand blue\",The sea\r\n");
    Import(AddBatch(BatchType::Photo), {sheet, PaintPhoto("a.jpg")});
    ASSERT_TRUE(FindAsset("a.jpg"));
    EXPECT_EQ(FindAsset("a.jpg")->Description(), "Calm, wide\nand blue");
    EXPECT_EQ(FindAsset("a.jpg")->Title(), "The sea");
}

TEST_F(AddAssetsTest, AQuoteThatIsNeverClosedDoesNotHideTheNextRowOfAMetadataFile) {
    const QString sheet = WriteFile("sheet.csv", "FileName,Description,Title\r\n"
                                                 "a.jpg,\"Big,Waves\r\n"
                                                 "b.jpg,\"Sand\",Beach\r\n");
    Import(AddBatch(BatchType::Photo), {sheet, PaintPhoto("b.jpg")});
    ASSERT_TRUE(FindAsset("b.jpg"));
    EXPECT_EQ(FindAsset("b.jpg")->Title(), "Beach");
}

TEST_F(AddAssetsTest, TheBriefOfABatchCountsMoreThanTheBriefInAMetadataFile) {
    const QString sheet = WriteFile("sheet.csv", "FileName,BriefCode\n*,1111111\n");
    const auto batch = AddBatch(BatchType::Photo);
    Import(batch, {sheet, PaintPhoto("a.jpg")});
    ASSERT_TRUE(FindAsset("a.jpg"));
    EXPECT_EQ(FindAsset("a.jpg")->EventID(), "1111111") << "the batch has no brief, so the file's brief counts";

    batch->Change([](BatchFields& f) { f.BriefID = "2222222"; });
    Import(batch, {sheet, PaintPhoto("b.jpg")});
    ASSERT_TRUE(FindAsset("b.jpg"));
    EXPECT_EQ(FindAsset("b.jpg")->EventID(), "2222222");
}

/// During an import from a memory card, the user puts another card into the computer. Both cards have photos with the
/// same names.
class ExchangedCardTest : public AddAssetsTest {
protected:
    /// Writes photos of this colour, and returns their paths. Their title is the name of the colour.
    QStringList FillCard(const QString& folder, QColor colour, const QDateTime& takenAt) {
        // These are more photos than the program reads at the same time. So it hasn't read all of them when the user
        // changes the card.
        const int photoCount = Env::OptimalParallelCount() + 4;
        QDir().mkpath(GetTempPath("drop/" + folder));
        QStringList paths;
        for (int i = 0; i < photoCount; ++i) {
            paths << PaintPhoto(QString("%1/DSC_%2.JPG").arg(folder).arg(i, 4, 10, QChar('0')), 2000, 1500, colour);
            const auto photo = Exiv2::ImageFactory::open(paths.back().toStdString());
            photo->xmpData()["Xmp.dc.title"] = colour.name().toStdString();
            photo->writeMetadata();
            QFile file(paths.back());
            EXPECT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(takenAt, QFile::FileModificationTime));
        }
        return paths;
    }

    /// Imports the photos of the first card, which are blue. When the first of them is an asset, the user exchanges the
    /// card for one with red photos. Returns the names of the photos that the program then refuses to add.
    QStringList ImportWhileCardIsExchanged() {
        const auto today = QDateTime::currentDateTime();
        const QStringList paths = FillCard("card", Qt::blue, today.addDays(-1));
        FillCard("second card", Qt::red, today);
        bool isExchanged = false;
        const Connection onFirstAsset = Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) {
            if (std::exchange(isExchanged, true))
                return;
            EXPECT_TRUE(QDir().rename(GetTempPath("drop/card"), GetTempPath("drop/first card")));
            EXPECT_TRUE(QDir().rename(GetTempPath("drop/second card"), GetTempPath("drop/card")));
        });
        Import(AddBatch(BatchType::Photo), paths);
        QStringList refused;
        for (const QString& path : paths)
            if (const QString name = QFileInfo(path).fileName(); !FindAsset(name))
                refused << name;
        EXPECT_FALSE(refused.isEmpty());
        return refused;
    }
};

TEST_F(ExchangedCardTest, AllNewAssetsComeFromTheFirstCard) {
    ImportWhileCardIsExchanged();
    const QByteArray firstDigest = Util::CalcMD5FileHash(GetTempPath("drop/first card/DSC_0000.JPG"));
    for (const auto& asset : Dbs::Assets()) {
        const QString name = asset->FileOrRasterOrigName();
        EXPECT_EQ(asset->Title(), QColor(Qt::blue).name()) << name.toStdString() << " has the title of the second card";
        EXPECT_EQ(asset->FileHash(), firstDigest) << name.toStdString() << " has the file of the second card";
        EXPECT_GT(QImage(asset->LargeThumbFilePath()).pixelColor(9, 9).blue(), 200)
            << name.toStdString() << " has a preview of the second card";
    }
}

TEST_F(ExchangedCardTest, AnAlertNamesThePhotosThatWereNotAdded) {
    const QStringList refused = ImportWhileCardIsExchanged();
    ASSERT_EQ(Platform().alerts.size(), 1);
    const QString& alert = Platform().alerts[0];
    constexpr qsizetype MaxNamesInAlert = 8;
    const auto isNamed = [&](const QString& name) { return alert.contains(name); };
    EXPECT_EQ(std::ranges::count_if(refused, isNamed), std::min(refused.size(), MaxNamesInAlert))
        << alert.toStdString();
    EXPECT_TRUE(alert.endsWith(": " + Env::rsc(Phrase::FileChangedSinceChosen))) << alert.toStdString();
}

TEST_F(AddAssetsTest, ADrawingThatChangesWhileItWaitsForAnotherImportIsNotAdded) {
    const QStringList drawing = {WriteFile("sun.eps", "%!PS"), PaintPhoto("sun.jpg", 2800, 1900)};
    ImportAfterAnother(drawing, [&] { WriteFile("sun.eps", "%!PS of another drawing"); });
    EXPECT_FALSE(FindAsset("sun.eps"));
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].endsWith("• sun.jpg, sun.eps: " + Env::rsc(Phrase::FileChangedSinceChosen)))
        << "if the alert names only one file of the drawing, the user may add this file without the other one\n"
        << Platform().alerts[0].toStdString();
}

TEST_F(AddAssetsTest, AMetadataFileIsReadBeforeItWaitsForAnotherImport) {
    const QStringList files = {PaintPhoto("moon.jpg"), WriteFile("texts.csv", "FileName,Title\nmoon.jpg,The moon\n")};
    ImportAfterAnother(files, [&] { WriteFile("texts.csv", "FileName,Title\nmoon.jpg,Another moon\n"); });
    ASSERT_TRUE(FindAsset("moon.jpg"));
    EXPECT_EQ(FindAsset("moon.jpg")->Title(), "The moon");
}

} // namespace

} // namespace Velmora
