#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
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

    static std::shared_ptr<Batch> AddBatch(BatchType type) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.Status = BatchStatus::Ready;
            f.Name = "New";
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

    static std::shared_ptr<Asset> FindAsset(const QString& name) {
        for (const auto& asset : Dbs::Assets())
            if (asset->FileOrRasterOrigName() == name)
                return asset;
        return {};
    }

    /// Returns the latest result for a file in the history.
    static QString GetHistoryResult(const QString& name) {
        QString result = "nothing";
        for (const auto& item : Dbs::History().AsList())
            if (item->Action.contains(name))
                result = item->Result;
        return result;
    }

    QStringList ListCachedFiles() const {
        WaitFor(Dbs::PersistIfDirtyAsync(true));
        QStringList files;
        QDirIterator all(Env::DataPathAccountAssets(), QDir::Files, QDirIterator::Subdirectories);
        while (all.hasNext())
            files << all.next();
        return files;
    }
};

TEST_F(AddAssetsTest, AddedPhotosBecomeAssetsWithPreviewsAndACopyOfTheirFile) {
    const auto batch = AddBatch(BatchType::Photo);
    Import(batch, {PaintPhoto("sea.jpg"), PaintPhoto("sand.JPEG", 1500, 2000, Qt::yellow)});
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    const auto sea = FindAsset("sea.jpg");
    ASSERT_TRUE(sea);
    EXPECT_EQ(sea->BatchID(), batch->ID());
    EXPECT_EQ(batch->LocalAssetCount(), 2);
    EXPECT_EQ(sea->Type(), AssetType::Photo);
    EXPECT_EQ(std::pair(sea->ImageWidth(), sea->ImageHeight()), std::pair(2000, 1500));
    EXPECT_EQ(sea->FileSize(), QFileInfo(sea->FileOrigPath()).size());
    EXPECT_EQ(sea->FileHash().size(), 16);
    EXPECT_TRUE(sea->StockDirty());
    EXPECT_TRUE(sea->ThumbsExist());
    EXPECT_EQ(QImage(sea->LargeThumbFilePath()).size(), QSize(800, 600));
    EXPECT_TRUE(QFile::exists(sea->LocalCopyFilePath()));
    EXPECT_EQ(Macros::AddAssets().Progress(), 100);
    EXPECT_FALSE(Macros::AddAssets().Running());
    EXPECT_EQ(GetHistoryResult("sea.jpg"), "Imported as Photo");
    EXPECT_TRUE(Platform().alerts.isEmpty());
    EXPECT_EQ(Platform().notes, QStringList("2 files added"));
    EXPECT_TRUE(Dbs::Assets().DiskDirty());
}

TEST_F(AddAssetsTest, AFileNameBecomesTheSameAlternateIDOnATurkishSystem) {
    QLocale::setDefault(QLocale("tr_TR"));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    Dbs::Admin().Change([](AdminFields& f) {
        for (auto& [type, rules] : f.FieldRestrictions.ByType)
            rules.Fields[FieldDef::AlternateId] = {};
    });
    Import(AddBatch(BatchType::Photo), {PaintPhoto("IMG_0002.JPG")});
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().at(0)->AlternateId(), "img_0002.jpg")
        << "the letter I became the Turkish one without a dot";
}

TEST_F(AddAssetsTest, EmbeddedMetadataFillsInTheFieldsOfANewAsset) {
    const QString path = PaintPhoto("sea.jpg");
    const auto file = Exiv2::ImageFactory::open(path.toStdString());
    file->xmpData()["Xmp.dc.title"] = std::string(300, 'a');
    file->xmpData()["Xmp.dc.description"] = "A wide sea";
    file->xmpData()["Xmp.dc.subject"] = "Waves";
    file->xmpData()["Xmp.photoshop.Country"] = "Norway";
    file->exifData()["Exif.Photo.DateTimeOriginal"] = "2021:07:31 12:30:05";
    file->writeMetadata();
    Import(AddBatch(BatchType::Photo), {path});
    const auto sea = FindAsset("sea.jpg");
    ASSERT_TRUE(sea);
    EXPECT_EQ(sea->Title().size(), 255) << "the title wasn't cut to the length that the portal accepts";
    EXPECT_EQ(sea->Description(), "A wide sea");
    EXPECT_EQ(sea->Keywords().Texts, QStringList("waves"));
    EXPECT_TRUE(sea->Keywords().NeedsAutoMatch("waves"));
    EXPECT_EQ(sea->ShootDate(), DateTime(2021, 7, 31, 12, 30, 5));
    ASSERT_TRUE(sea->ShootCountry());
    EXPECT_EQ(sea->ShootCountry()->IsoCode, "NO");
}

TEST_F(AddAssetsTest, PhotosThatCannotBeAddedAreReportedAndLeaveNoFilesBehind) {
    const QString vanished = PaintPhoto("vanished.jpg");
    QFile::remove(vanished);
    const QString whole = PaintPhoto("whole.jpg");
    QFile openFile(whole);
    ASSERT_TRUE(openFile.open(QFile::ReadOnly));
    const QStringList paths = {PaintPhoto("small.jpg", 1999, 1500),
                               WriteFile("text.jpg", "no picture"),
                               WriteFile("empty.jpg", ""),
                               PaintPhoto("grey.jpg", 2000, 1500, Qt::gray, QImage::Format_Grayscale8),
                               PaintInFormat("tiff", "tiff.jpg"),
                               PaintInFormat("webp", "webp.jpg"),
                               vanished,
                               whole};
    Import(AddBatch(BatchType::Photo), paths);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_TRUE(FindAsset("whole.jpg"));
    // The copy of whole.jpg and its two previews.
    EXPECT_EQ(ListCachedFiles().size(), 3) << qPrintable(ListCachedFiles().join('\n'));
    const std::pair<const char*, const char*> reasons[] = {
        {"small.jpg", "The image is too small. It needs at least 3 MP."},
        {"text.jpg", "This is not a JPEG file"},
        {"empty.jpg", "This is not a JPEG file"},
        {"grey.jpg", "The color format"},
        {"tiff.jpg", "This is not a JPEG file"},
        {"webp.jpg", "This is not a JPEG file"},
        {"vanished.jpg", "No such file or directory"},
    };
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith("Not everything could be imported. Failed: 7."));
    for (const auto& [name, reason] : reasons) {
        EXPECT_TRUE(GetHistoryResult(name).startsWith(QString("Error: ") + reason))
            << qPrintable(GetHistoryResult(name));
        EXPECT_EQ(Platform().alerts[0].count(reason), 1)
            << "the alert doesn't name this reason exactly once: " << reason;
        const QRegularExpression line(QString("\n• [^\n]*%1[^\n]*: %2").arg(name, reason));
        EXPECT_TRUE(Platform().alerts[0].contains(line)) << "the alert has no line with the right reason for " << name;
    }
    EXPECT_EQ(CountEvents(AppEvent::FileNotImported), 7);
}

TEST_F(AddAssetsTest, OnAFullDiskAnAlertAppearsAndNoIncompleteCopyStays) {
    const QString path = PaintPhoto("sea.jpg");
    const auto batch = AddBatch(BatchType::Photo);
    {
        constexpr int FreeBytes = 1000;
        const FullDisk disk(FreeBytes);
        Import(batch, {path});
    }
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(ListCachedFiles(), QStringList());
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(AddAssetsTest, AVectorFileIsAddedOnlyTogetherWithItsPicture) {
    const auto batch = AddBatch(BatchType::Illustration);
    Import(batch, {WriteFile("sun.eps", "%!PS"), PaintPhoto("sun.jpg", 2800, 1900), WriteFile("lone.eps", "%!PS"),
                   PaintPhoto("moon.jpg")});
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    const auto sun = FindAsset("sun.eps");
    ASSERT_TRUE(sun);
    EXPECT_EQ(sun->RasterOrigName(), "sun.jpg");
    EXPECT_EQ(sun->ImageWidth(), 2800);
    EXPECT_EQ(sun->FileHash().size(), 16);
    EXPECT_EQ(sun->RasterHash().size(), 16);
    EXPECT_EQ(sun->ShootDate(), DateTime::FromDate(QDate::currentDate()))
        << "the date has a time, so it could change in another time zone";
    const auto moon = FindAsset("moon.jpg");
    ASSERT_TRUE(moon);
    EXPECT_TRUE(moon->FileHash().isEmpty());
    EXPECT_EQ(GetHistoryResult("lone.eps"),
              "Not imported: an EPS file needs the JPEG file of the same name. Add both files together.");
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("lone.eps"));
}

TEST_F(AddAssetsTest, ADuplicateIsAddedAndTheHistoryNamesTheOtherAsset) {
    const auto batch = AddBatch(BatchType::Photo);
    const QString path = PaintPhoto("sea.jpg");
    Import(batch, {path});
    const auto first = FindAsset("sea.jpg");
    first->SetTitle("The sea");
    Import(batch, {path});
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(GetHistoryResult("sea.jpg"), "Imported as Photo Possible duplicate of The sea");
}

TEST_F(AddAssetsTest, AMetadataFileFillsInTheFieldsOfThePhotosThatItNames) {
    const QString csv = WriteFile(
        "texts.csv", "FileName,Title,Description,Relases,,Notes\nsea.jpg,The sea,\"Blue, wide\",Anna,,Nice\n");
    Import(AddBatch(BatchType::Photo), {csv, PaintPhoto("sea.jpg"), PaintPhoto("sand.jpg")});
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(FindAsset("sea.jpg")->Title(), "The sea");
    EXPECT_EQ(FindAsset("sea.jpg")->Description(), "Blue, wide");
    EXPECT_EQ(FindAsset("sand.jpg")->Title(), "");
    EXPECT_EQ(GetHistoryResult("CSV"), "Metadata files read: 1, rows: 1\ntexts.csv: Unknown columns: Relases, Notes");
    EXPECT_TRUE(Platform().alerts.isEmpty())
        << "unknown columns are no reason for an alert, since many people keep notes there";
}

TEST_F(AddAssetsTest, MetadataFilesFromSpreadsheetsAreReadAndTheirProblemsReported) {
    // LibreOffice Calc has saved these files in four languages, each with dates in the usual form of that language.
    const struct {
        const char* language;
        std::optional<DateTime> date;
        QStringList dateProblem;
    } sheets[] = {
        {.language = "en", .date = DateTime(2020, 6, 3), .dateProblem = {}},
        {.language = "it", .date = DateTime(2020, 6, 3), .dateProblem = {}},
        {.language = "de", .date = DateTime(2020, 6, 3), .dateProblem = {}},
        {.language = "nl", .date = {}, .dateProblem = {"Invalid date: ", "03-06-2020", "13-06-2020"}},
    };

    const auto release = std::make_shared<Release>();
    release->Change([](ReleaseFields& f) { f.Name = "Anna.pdf"; });
    Dbs::Releases().AddOrUpdate(release);
    for (const auto& [language, date, dateProblem] : sheets) {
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
        EXPECT_EQ(beach->ReleaseRefs().Count(), 1);
        ASSERT_EQ(Platform().alerts.size(), 1);
        const QString& alert = Platform().alerts[0];
        EXPECT_TRUE(alert.startsWith(Env::rsc(Phrase::MetadataSheetProblems))) << alert.toStdString();
        EXPECT_TRUE(alert.contains("• " + name + ": Release not found: Otto.pdf")) << alert.toStdString();
        for (const QString& text : dateProblem)
            EXPECT_EQ(alert.count(text), 1) << alert.toStdString();
        EXPECT_EQ(alert.count("•"), dateProblem.isEmpty() ? 1 : 2)
            << "a reason has more than one line: " << alert.toStdString();
    }
    Platform().alerts.clear();
    Import(AddBatch(BatchType::Photo), {WriteFile("names.csv", "File,Title\na,b"), PaintPhoto("a.jpg")});
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("• names.csv: FileName is required."));
    Platform().alerts.clear();
    Import(AddBatch(BatchType::Photo), {WriteFile("others.csv", "FileName,Title\nb.jpg,Sea"),
                                        WriteFile("any.csv", "FileName,City\n*,Oslo"), PaintPhoto("a.jpg")});
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("\n• others.csv: No line matches any file you added."));
    Platform().alerts.clear();
    Import(AddBatch(BatchType::Photo),
           {WriteFile("torn.csv", "FileName,Description,City\nsea.jpg,Blue, wide,Oslo"), PaintPhoto("sea.jpg")});
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("\n• torn.csv: Line 2 of the file could not be read."));
    ASSERT_TRUE(FindAsset("sea.jpg"));
    EXPECT_EQ(FindAsset("sea.jpg")->Description() + FindAsset("sea.jpg")->City(), "");
}

TEST_F(AddAssetsTest, AMetadataFileCanNameAReleaseThatIsCalledLikeAPhoto) {
    const auto release = std::make_shared<Release>();
    release->Change([&](ReleaseFields& f) {
        f.FilePath = GetTempPath("releases/IMG_1.jpg");
        f.Name = "IMG_1.jpg";
    });
    Dbs::Releases().AddOrUpdate(release);
    const QString sheet = WriteFile("sheet.csv", "FileName,Releases\nIMG_1,IMG_1.jpg\nIMG_2.jpg,img_1.JPG");
    Import(AddBatch(BatchType::Photo), {sheet, PaintPhoto("IMG_1.jpg"), PaintPhoto("IMG_2.jpg")});
    EXPECT_EQ(release->LiveUseCount(), 2);
    Import(AddBatch(BatchType::Illustration), {WriteFile("sheet.csv", "FileName,Releases\n*,IMG_1.jpg"),
                                               WriteFile("IMG_1.eps", "%!PS"), PaintPhoto("IMG_1.jpg", 2800, 1900)});
    EXPECT_EQ(release->LiveUseCount(), 3);
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(AddAssetsTest, NoPhotoIsAddedBeforeTheAccountHasItsFieldRules) {
    const auto deleteFieldRules = [] { Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; }); };
    const auto batch = AddBatch(BatchType::Photo);
    const QStringList files = {WriteFile("texts.csv", "FileName,City\nsea.jpg,Oslo"), PaintPhoto("sea.jpg")};
    deleteFieldRules();
    Import(batch, files);
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::FieldRulesNotReadyYet)));

    AgencyServer agency;
    agency.RedirectClients();
    SignIn(agency, AgencySite::Quarrin);
    deleteFieldRules();
    Import(batch, files);
    ASSERT_TRUE(FindAsset("sea.jpg"));
    EXPECT_EQ(FindAsset("sea.jpg")->City(), "Oslo");
}

TEST_F(AddAssetsTest, FilesThatAreAddedDuringAnImportFollowIt) {
    const auto photos = AddBatch(BatchType::Photo);
    const auto art = AddBatch(BatchType::Illustration);
    const QStringList first = {PaintPhoto("a.jpg"), WriteFile("b.jpg", "")};
    const QStringList second = {PaintPhoto("c.jpg"), WriteFile("d.jpg", "")};
    auto running = Macros::AddAssets().ImportAsync(photos, first);
    Import(art, second);
    EXPECT_FALSE(running.isReady());
    WaitFor(std::move(running));
    EXPECT_EQ(photos->LocalAssetCount(), 1);
    EXPECT_EQ(art->LocalAssetCount(), 1);
    ASSERT_EQ(Platform().alerts.size(), 1) << "the two imports didn't share one alert";
    EXPECT_TRUE(Platform().alerts[0].contains("b.jpg") && Platform().alerts[0].contains("d.jpg"));
}

TEST_F(AddAssetsTest, TheNextNoteDoesNotCountFilesOfACancelledImport) {
    const auto batch = AddBatch(BatchType::Photo);
    auto cancelled =
        Macros::AddAssets().ImportAsync(batch, {PaintPhoto("a.jpg"), PaintPhoto("b.jpg"), PaintPhoto("c.jpg")});
    ASSERT_TRUE(RunUntil([] { return Dbs::Assets().Count() > 0; }));
    Macros::CancelAll();
    WaitFor(std::move(cancelled));
    Import(batch, {PaintPhoto("d.jpg")});
    EXPECT_EQ(Platform().notes, QStringList("1 file added"));
}

TEST_F(AddAssetsTest, APortfolioBatchAcceptsNoFiles) {
    Import(Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo), {PaintPhoto("sea.jpg")});
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Platform().alerts, QStringList("Files cannot be added to a portfolio batch. Choose another batch."));
}

TEST_F(AddAssetsTest, AClosedBatchAcceptsNoFiles) {
    const auto batch = AddBatch(BatchType::Photo);
    batch->Change([](BatchFields& f) {
        f.KRTID = "7";
        f.Status = BatchStatus::Closed;
    });
    Import(batch, {PaintPhoto("sea.jpg")});
    EXPECT_EQ(Platform().alerts, QStringList("The batch “New” is closed on the portal. Choose another batch."));
}

TEST_F(AddAssetsTest, ABatchTypeThatIsChangedDuringAnImportAppliesToTheNewAsset) {
    const struct {
        BatchType type;
        /// None if the photo can't be added to such a batch.
        AssetType assetType;
    } cases[] = {
        {.type = BatchType::EditorialPhoto, .assetType = AssetType::EditorialPhoto},
        {.type = BatchType::Illustration, .assetType = AssetType::Illustration},
        {.type = BatchType::Video, .assetType = AssetType::None},
    };

    for (const auto& [type, assetType] : cases) {
        const auto batch = AddBatch(BatchType::Photo);
        const QString name = Enum<BatchType>::GetName(type).toString() + ".jpg";
        auto running = Macros::AddAssets().ImportAsync(batch, {PaintPhoto(name)});
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.EventID = f.BriefID = "1234567";
        });
        WaitFor(std::move(running));
        const auto asset = FindAsset(name);
        ASSERT_EQ(asset != nullptr, assetType != AssetType::None)
            << "the photo was wrongly added or refused: " << name.toStdString();
        if (asset) {
            EXPECT_EQ(asset->Type(), assetType);
            EXPECT_EQ(asset->EventID(), "1234567")
                << "the asset doesn't have the batch's event or brief: " << name.toStdString();
            EXPECT_EQ(asset->RasterOrigName(), type == BatchType::Illustration ? name : "");
        }
    }
    EXPECT_TRUE(Platform().alerts.back().endsWith(": Assets of type Photo cannot go into a batch of type Video."));
}

TEST_F(AddAssetsTest, OnlyPhotosThatNameNoCountryGetTheDefaultOne) {
    Dbs::Admin().SetShootCountry(Refs::Countries().GetForIsoCode("NO"));
    const std::pair<const char*, const char*> countryNamesAndCodes[] = {
        {"", "NO"},
        {"Czechia", "CZ"},
        {"Türkiye", "TR"},
        {"The Netherlands", "NL"},
        {"U.S.A.", "US"},
        {"Atlantis", ""},
        {"DE", "DE"},
        {"IN", "IN"},
        {"CA", "CA"},
        {"GB", "UK"},
        {"Texas", "US"},
        {"TX", "US"},
        {"Cote d'Ivoire", "CI"},
        {"Deutschland", "DE"},
    };
    QStringList paths;
    QByteArray rows = "FileName,Country\n";
    for (const auto& [countryName, code] : countryNamesAndCodes) {
        const QString name = QString::number(paths.size());
        paths << PaintPhoto(name + ".jpg") << PaintPhoto(name + "-sheet.jpg");
        rows += name.toUtf8() + "-sheet.jpg," + countryName + '\n';
        if (!*countryName)
            continue;
        const auto file = Exiv2::ImageFactory::open(paths[paths.size() - 2].toStdString());
        file->xmpData()["Xmp.photoshop.Country"] = countryName;
        file->writeMetadata();
    }
    Import(AddBatch(BatchType::Photo), paths + QStringList(WriteFile("rows.csv", rows)));
    for (qsizetype i = 0; i < paths.size(); ++i) {
        const auto& [countryName, code] = countryNamesAndCodes[i / 2];
        const auto asset = FindAsset(QFileInfo(paths[i]).fileName());
        ASSERT_TRUE(asset);
        EXPECT_EQ(asset->ShootCountry() ? asset->ShootCountry()->IsoCode : "", code)
            << countryName << (i % 2 ? " in a metadata file" : " in the photo");
    }
}

TEST_F(AddAssetsTest, ACaptionDoesNotChangeTheDefaultCountryOfOtherPhotosInItsImport) {
    Dbs::Admin().SetShootCountry(Refs::Countries().GetForIsoCode("NO"));
    QStringList paths;
    for (int i = 0; i < 12; ++i)
        paths << PaintPhoto(QString("%1.jpg").arg(i));
    const auto file = Exiv2::ImageFactory::open(paths[0].toStdString());
    file->xmpData()["Xmp.dc.title"] = "PARIS, FRANCE - AUGUST 3: Fireworks";
    file->exifData()["Exif.Photo.DateTimeOriginal"] = "2019:08:03 12:30:05";
    file->writeMetadata();
    Import(AddBatch(BatchType::EditorialPhoto), paths);
    EXPECT_EQ(FindAsset("0.jpg")->ShootCountryName(), "France");
    EXPECT_EQ(FindAsset("0.jpg")->ShootDate(), DateTime(2019, 8, 3, 12, 30, 5))
        << "the date of the caption was used, although it has no year";
    EXPECT_EQ(FindAsset("11.jpg")->ShootCountryName(), "Norway");
    EXPECT_EQ(Dbs::Admin().ShootCountry()->IsoCode, "FR");
}

TEST_F(AddAssetsTest, AnImportNeverBlocksTheMainThreadForLong) {
    // Measure the CPU time of this thread, since the machine may be busy with other things.
    const auto getCpuMilliseconds = [] {
        timespec now;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return now.tv_sec * 1000.0 + now.tv_nsec / 1e6;
    };
    // Only the smoothest of three imports counts. A busy host can pause a virtual machine for 100 ms, which this clock
    // counts as work. The first import has more to do, which the benchmark intake-hold measures.
    constexpr double MaxBlockedMs = 30;
    double smoothest = std::numeric_limits<double>::infinity();
    for (int attempt = 0; attempt < 3; ++attempt) {
        QStringList paths;
        for (int i = attempt * 8; i < attempt * 8 + 8; ++i)
            paths << PaintPhoto(QString("%1.jpg").arg(i), 3000, 2000, QColor::fromHsv(i * 10, 200, 200));
        const auto batch = AddBatch(BatchType::Photo);
        double start = getCpuMilliseconds();
        auto running = Macros::AddAssets().ImportAsync(batch, paths);
        double longest = getCpuMilliseconds() - start;
        while (!running.isReady()) {
            start = getCpuMilliseconds();
            QCoreApplication::processEvents();
            longest = std::max(longest, getCpuMilliseconds() - start);
        }
        smoothest = std::min(smoothest, longest);
    }
    EXPECT_EQ(Dbs::Assets().Count(), 24);
    EXPECT_LT(smoothest, MaxBlockedMs);
}

TEST_F(AddAssetsTest, NamedPipesAndUndecodableFileNamesAreRefusedAndBlockNothing) {
    const auto pipe = [&](const char* name) {
        EXPECT_EQ(::mkfifo(QFile::encodeName(GetTempPath(name)).constData(), 0600), 0);
        return GetTempPath(name);
    };
    Import(AddBatch(BatchType::Photo),
           {pipe("pipe.jpg"), pipe("pipe.csv"), GetTempPath(QFile::decodeName("caf\xE9.jpg")), PaintPhoto("sea.jpg")});
    WaitFor(Macros::AddStatements().ImportAsync({pipe("pipe.txt")}));
    EXPECT_TRUE(GetHistoryResult("pipe.jpg").endsWith(Env::rsc(Phrase::NotARegularFile)));
    EXPECT_TRUE(GetHistoryResult("pipe.txt").endsWith(Env::rsc(Phrase::NotARegularFile)));
    EXPECT_TRUE(GetHistoryResult("caf").endsWith(Env::rsc(Phrase::FileNameNotUnicode)));
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(AddAssetsTest, TheHistoryNamesADuplicateWithoutTitleByItsFile) {
    const auto batch = AddBatch(BatchType::Photo);
    Import(batch, {PaintPhoto("first.jpg")});
    Import(batch, {PaintPhoto("second.jpg")});
    EXPECT_TRUE(GetHistoryResult("second.jpg").endsWith(" Possible duplicate of first.jpg"));
}

TEST_F(AddAssetsTest, RowsWithQuotesAreReadWholeAndTheBriefOfTheBatchReplacesTheirs) {
    AllowCommonFields();
    const QString rows = WriteFile("rows.csv", "FileName,Description,Title,BriefCode\r\n"
                                               "a.jpg,\"Calm, wide\r\nand blue\",The sea,1111111\r\n"
                                               "b.jpg,\"Big,Waves,1111111\r\n"
                                               "c.jpg,\"Sand\",Beach,1111111\r\n");
    const auto batch = AddBatch(BatchType::Photo);
    Import(batch, {rows, PaintPhoto("a.jpg")});
    EXPECT_EQ(FindAsset("a.jpg")->Description(), "Calm, wide\nand blue");
    EXPECT_EQ(FindAsset("a.jpg")->Title(), "The sea");
    EXPECT_EQ(FindAsset("a.jpg")->EventID(), "1111111");
    batch->Change([](BatchFields& f) { f.BriefID = "2222222"; });
    Import(batch, {rows, PaintPhoto("c.jpg")});
    EXPECT_EQ(FindAsset("c.jpg")->Title(), "Beach") << "the row was lost behind the unclosed quote of the row before";
    EXPECT_EQ(FindAsset("c.jpg")->EventID(), "2222222");
}

} // namespace

} // namespace Velmora
