/*
 * Runs whole uploads against a test portal and compares what arrives there with the user's files
 * and the entered metadata. Each test makes its files, turns them into assets with Import or
 * AddAsset, calls Upload, and then checks both sides: the asset's own status and the portal's
 * record from ThePortal and OnPortal. Options, portal habits and release links are shared state
 * that Upload picks up, so a test has to set them before the Upload that they should affect. The
 * tests about revisions repeat this round for an asset that the portal already has. A derived
 * fixture runs the same helpers for another agency site.
 */
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_ReImportAsset.h"
#include "runtime/AppEvent.h"
#include "submission/Releases.h"
#include "support/HungDrive.h"
#include "support/MadeVideo.h"
#include "upload/AWS.h"
#include "upload/AssetMetadata.h"
#include "upload/UploadTest.h"

#include <QDir>
#include <QImage>
#include <QJsonArray>

namespace Velmora {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// From the user's files to the agency's reviewers, while all goes well.
class RoadTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    // Returns a word instead of an empty array if the file can't be opened, so that a missing file
    // never equals an empty one on the portal.
    static QByteArray Read(const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : "unreadable";
    }

    // Overwrites a file of the same name, which the test with the illustration exported again
    // relies on. A failed save marks the test as failed, but the path is still returned.
    QString Paint(const QString& name, QColor color) {
        QImage picture(3000, 2000, QImage::Format_RGB32);
        picture.fill(color);
        EXPECT_TRUE(picture.save(Folder(name), "JPEG"));
        return Folder(name);
    }

    // Finds the new asset by subtracting the batch's IDs before the import from those after it. So
    // the paths must make up exactly one asset: one photo, one video, or a vector file together
    // with its raster file.
    static std::shared_ptr<Asset> Import(const std::shared_ptr<Batch>& batch, const QStringList& paths) {
        const auto before = batch->AssetIDs();
        Await(Macros::AddAssets().ImportAsync(batch, paths));
        const auto added = batch->AssetIDs() - before;
        // Nothing or several assets were added, and the test can't go on. The history goes into
        // the message because it may tell why.
        if (added.size() != 1)
            throw Exception(Jobs().join('\n'));
        const auto asset = Dbs::Assets()[*added.begin()];
        // The first path decides the name: "Sea.jpg" gives "Sea". For an illustration, that is the
        // vector file.
        Describe(asset, QFileInfo(paths[0]).baseName());
        return asset;
    }

    // The release is looked up by its file name with the suffix, such as "Anna.jpg".
    static std::shared_ptr<Release> ImportRelease(const QString& path, ReleaseType type) {
        Await(Macros::AddReleases().ImportAsync({path}, type));
        return Dbs::Releases().GetForName(QFileInfo(path).fileName());
    }

    // Keeps the portal's order, which the caller checks too, but ignores upper and lower case.
    // Without keywords on the portal, the list is empty.
    QStringList KeywordsOnPortal(const Asset& asset) {
        QStringList texts;
        for (const auto& keyword : OnPortal(asset).fields.value("keywords").toArray())
            texts << keyword.toObject().value("term").toString().toLower();
        return texts;
    }
};

TEST_F(RoadTest, PhotosAnIllustrationAndAVideoArriveByteForByte) {
    UseVideoTools();
    MakeVideo(Folder("Waves.mov"), 6, "blue", "white");
    WriteFile(Folder("Anchor.eps"), "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 3000 2000\n" + Noise(20'000).toHex());
    const auto photos = AddBatch("Photos");
    const auto sea = Import(photos, {Paint("Sea.jpg", Qt::blue)});
    const auto sand = Import(photos, {Paint("Sand.jpg", Qt::yellow)});
    const auto anchor =
        Import(AddBatch("Drawings", BatchType::Illustration), {Folder("Anchor.eps"), Paint("Anchor.jpg", Qt::gray)});
    const auto waves = Import(AddBatch("Films", BatchType::Video), {Folder("Waves.mov")});
    // Mixes several scripts and writing directions with quotes, angle brackets, an ampersand and a
    // percent sign. The wave needs two UTF-16 units, so code that cuts or escapes single units
    // would damage it.
    const QString title = QStringLiteral(u"Ålesund, Гавань, 港 \"im\" <Nebel> & 100% ميناء 🌊");
    Retitle(sea, title);
    ThePortal()->habits.extractionLooks = 2;
    // Has to come after the imports and before the upload, because the checks below count the
    // entries and pick one by its index.
    Dbs::History().Clear();

    Upload({sea, sand, anchor, waves});
    EXPECT_THAT(Platform().alerts, IsEmpty()) << Told();
    for (const auto& asset : {sea, sand, anchor, waves}) {
        ASSERT_EQ(asset->Status(), AssetStatus::Submitted) << Told();
        // Compares inside EXPECT_TRUE, because EXPECT_EQ would print both files in full if they
        // differ.
        EXPECT_TRUE(ThePortal()->File(asset->KRTID()) == Read(asset->FileOrigPath()));
        EXPECT_EQ(OnPortal(*asset).timesSubmitted, 1);
        EXPECT_EQ(OnPortal(*asset).fields["file_name"], asset->FileOrigName());
        EXPECT_EQ(asset->MasterID(), OnPortal(*asset).masterID);
        EXPECT_TRUE(asset->SubmittedWithVL() && !asset->StockDirty() && asset->UploadedAt());
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath()));
    }
    // With true as its second argument, File returns the raster file of the illustration instead
    // of the vector file.
    EXPECT_TRUE(ThePortal()->File(anchor->KRTID(), true) == Read(Folder("Anchor.jpg")));
    const QImage poster = QImage::fromData(ThePortal()->Picture(waves->KRTID(), 64));
    // Pure blue has a gray value of 39 and white has 255. The limit of 200 tells them apart even
    // if compression changes the white a little.
    EXPECT_GT(qGray(poster.pixel(9, 9)), 200) << "The agency shows the blue first frame instead of the white poster";
    const QJsonObject fields = OnPortal(*sea).fields;
    EXPECT_EQ(fields["headline"], title);
    EXPECT_EQ(fields["caption"], sea->Description());
    EXPECT_THAT(KeywordsOnPortal(*sea),
                ElementsAre("harbor", "boat", "morning", "quay", "water", "rope", "light", "mast", "gull", "sky"));
    EXPECT_EQ(ThePortal()->Batch(photos->KRTID()).fields["submission_name"], "Photos");
    EXPECT_EQ(photos->Data().AssetCount, 2);
    // Three new batches, four uploads and four submissions make 11 entries. The two files of the
    // illustration share one upload entry.
    EXPECT_EQ(Jobs().size(), 3 + 4 + 4) << Told();
    // Entry 0 is the new batch and entry 1 the upload of Sea, so entry 2 is the upload of Sand.
    EXPECT_EQ(Jobs()[2], "Upload – Photo: Sand (Sand.jpg) = OK");
    EXPECT_EQ(Dbs::History().AsList()[2]->FileSize, QFileInfo(Folder("Sand.jpg")).size());
    // Unlike the history, this event counts files: three assets with one file each, and the
    // illustration with two.
    EXPECT_EQ(CountOf(AppEvent::FileUploaded), 5);
    EXPECT_TRUE(Dbs::Admin().Data().LastUploadOn);
}

TEST_F(RoadTest, TheWindowsNeverWaitForTheDriveThatTheFilesAreOn) {
    QDir().mkpath(Folder("network"));
    // Without copies made on import, the upload has to read the originals in the network folder.
    for (const auto type : {BatchType::Photo, BatchType::Illustration})
        Dbs::Admin().SetCopyFileOnImport(type, false);
    WriteFile(Folder("network/Anchor.eps"), "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 3000 2000\n");
    const auto sea = Import(AddBatch("Photos"), {Paint("network/Sea.jpg", Qt::blue)});
    const auto anchor = Import(AddBatch("Drawings", BatchType::Illustration),
                               {Folder("network/Anchor.eps"), Paint("network/Anchor.jpg", Qt::gray)});
    // Created after the imports, so that only the upload has to deal with this drive.
    HungDrive drive(Folder("network"));
    drive.Wake();
    Upload({sea, anchor});
    EXPECT_EQ(sea->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(anchor->Status(), AssetStatus::Submitted) << Told();
    EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty());
}

TEST_F(RoadTest, AssetsShareTheirReleasesInABatch) {
    const auto model = ImportRelease(Paint("Anna.jpg", Qt::white), ReleaseType::Model);
    const auto property = ImportRelease(Paint("Quay.jpg", Qt::lightGray), ReleaseType::Property);
    model->Change([](ReleaseFields& f) {
        f.BirthDate = DateTime(1990, 3, 14);
        f.Enhanced = ReleaseEnhanced::No;
        f.Gender = ReleaseGender::Female;
    });
    const auto batch = AddBatch("People");
    Assets photos;
    for (int i = 0; i < 4; ++i)
        photos.push_back(AddAsset(*batch, "Anna " + QString::number(i), Noise(100, i)));
    Cover(photos, *model);
    Cover({photos[3]}, *property);
    // Lets photos that share a release upload side by side, when two of them could both try to
    // send it.
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);

    Upload(photos);
    const auto releases = ThePortal()->Batch(batch->KRTID()).releases;
    // The photos have five links to releases, four to the model and one to the property, but each
    // release may arrive only once. The checks below expect the model's release first.
    ASSERT_EQ(releases.size(), 2U) << Told();
    EXPECT_TRUE(ThePortal()->File(releases[0].id) == Read(model->UploadPath()));
    EXPECT_EQ(releases[0].fields["model_date_of_birth"], "1990-03-14");
    EXPECT_EQ(releases[0].fields["model_gender"], "female");
    EXPECT_EQ(releases[1].fields["release_type"], "property");
    EXPECT_THAT(OnPortal(*photos[0]).releaseIDs, ElementsAre(releases[0].id));
    EXPECT_THAT(OnPortal(*photos[3]).releaseIDs, ElementsAre(releases[0].id, releases[1].id));
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
}

TEST_F(RoadTest, FilesOfAnyNumberOfPartsAreJoinedAgain) {
    Dbs::Options().Set(Switch::ForceSequentialChunkUpload, false);
    const auto batch = AddBatch("Sizes");
    // The sizes lie at the edges: a file that fills one part exactly, one byte more, which needs a
    // second part, and six full parts with 7 bytes left for a seventh.
    for (const auto [size, parts] :
         {std::pair{AWS::ChunkSize, 1}, {AWS::ChunkSize + 1, 2}, {6 * AWS::ChunkSize + 7, 7}}) {
        const QByteArray file = Noise(size);
        const auto photo = AddAsset(*batch, "Large", file);
        // The counter keeps running through the loop, so only the difference belongs to this file.
        const int before = agency_.CountOf("storage/");
        Upload({photo});
        EXPECT_TRUE(ThePortal()->File(photo->KRTID()) == file) << size;
        EXPECT_EQ(agency_.CountOf("storage/") - before, parts);
    }
}

TEST_F(RoadTest, WithoutSubmittingAtOnceTheAssetWaitsForTheUser) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddAsset(*AddBatch("Later"), "First thought", "photo");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_EQ(OnPortal(*photo).timesSubmitted, 0);

    Retitle(photo, "Second thought");
    // Sends the new title without an upload, so the portal must have it before the photo is
    // submitted.
    Await(AssetMetadata::PushAsync(photo, {}));
    EXPECT_FALSE(photo->StockDirty());
    EXPECT_EQ(OnPortal(*photo).fields["headline"], "Second thought");

    // A release that it gets in the queue is not left behind.
    Queue({photo});
    Cover({photo}, *AddRelease("Quay", "signed"));
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_EQ(OnPortal(*photo).releaseIDs.size(), 1);
    // The second Upload must continue with the contribution that exists instead of creating
    // another one.
    EXPECT_EQ(ThePortal()->Contributions().size(), 1U);
}

TEST_F(RoadTest, AnAssetToReviseIsCorrectedAndResubmitted) {
    const auto photo = Import(AddBatch("Photos"), {Paint("Sea.jpg", Qt::blue)});
    Upload({photo});
    // Kept to prove later that the corrected photo replaces the old one under the same ID.
    const QString id = photo->KRTID();
    SendBackToRevise(*photo);
    Retitle(photo, "The sea without dust");
    Macros::ReImportAsset().Request(photo->ID(), Paint("Clean.jpg", Qt::darkBlue));
    // The request only starts the import. The next upload must wait until it has finished, or it
    // could still see the old file.
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));

    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << Told();
    EXPECT_EQ(photo->KRTID(), id);
    EXPECT_FALSE(photo->ReImported());
    EXPECT_EQ(OnPortal(*photo).state, PortalContribution::State::Resubmitted);
    EXPECT_EQ(OnPortal(*photo).fields["headline"], "The sea without dust");
    EXPECT_TRUE(ThePortal()->File(id) == Read(Folder("Clean.jpg")));
}

TEST_F(RoadTest, AnIllustrationThatWasExportedAgainIsResubmittedWithBothFiles) {
    const QString vectorFile = Folder("Anchor.eps");
    WriteFile(vectorFile, "%!PS first");
    const auto anchor =
        Import(AddBatch("Drawings", BatchType::Illustration), {vectorFile, Paint("Anchor.jpg", Qt::gray)});
    Upload({anchor});
    SendBackToRevise(*anchor);
    WriteFile(vectorFile, "%!PS second");
    // Names only the raster file. The vector file was rewritten in its old place, and the check
    // for "second" below shows whether it was picked up as well.
    Macros::ReImportAsset().Request(anchor->ID(), Paint("Anchor.jpg", Qt::red));
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_THAT(Platform().alerts, IsEmpty());

    Upload({anchor});
    EXPECT_EQ(anchor->Status(), AssetStatus::Resubmitted) << Told();
    EXPECT_EQ(ThePortal()->File(anchor->KRTID()), "%!PS second");
    EXPECT_TRUE(ThePortal()->File(anchor->KRTID(), true) == Read(Folder("Anchor.jpg")));
}

TEST_F(RoadTest, DownloadOpensThePortalsFileOrSaysThatItCannot) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "photo");
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::Download, {photo}).IsAllowed);
    Upload({photo});
    ASSERT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::Download, {photo}).IsAllowed);
    AssetGrid::CommandExec(AssetGridCommand::Download, {photo});
    ASSERT_TRUE(RunUntil([&] { return !Platform().browsed.isEmpty(); }));
    // Fetches the opened address, since an address alone doesn't prove that it leads to the file's
    // content.
    EXPECT_EQ(Await(HttpClient({}).Send({.address = Platform().browsed[0]})).body, "photo");

    // Now only the portal has lost the photo, while the asset still counts as uploaded. The
    // command must end in exactly one alert.
    ThePortal()->Remove(photo->KRTID());
    AssetGrid::CommandExec(AssetGridCommand::Download, {photo});
    ASSERT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); }));
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::DownloadNotPossible)));
}

class QuarrinRoadTest : public RoadTest {
protected:
    // RoadTest declares no constructor for a site itself. It inherits this one from UploadTest
    // through its using-declaration.
    QuarrinRoadTest() : RoadTest(AgencySite::Quarrin) {}
};

TEST_F(QuarrinRoadTest, TheAgencysOwnContributorsSubmitTheirFurtherFields) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "photo");
    const auto news = AddAsset(*AddBatch("News", BatchType::EditorialPhoto), "Strike at the harbor", "news");
    // Only the editorial photo gets a city. The ordinary photo beside it shows that a submission
    // works without one.
    news->SetCity(QStringLiteral(u"Ålesund"));
    Upload({photo, news});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << Told();
    ASSERT_EQ(news->Status(), AssetStatus::Submitted) << Told();
    EXPECT_EQ(OnPortal(*news).fields["city"], QStringLiteral(u"Ålesund"));
}

} // namespace
} // namespace Velmora
