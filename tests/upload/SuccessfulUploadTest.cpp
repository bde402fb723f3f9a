#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_ReImportAsset.h"
#include "runtime/AppEvent.h"
#include "submission/Releases.h"
#include "support/HungDrive.h"
#include "support/SampleVideo.h"
#include "upload/AWS.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/UploadTest.h"

#include <QDir>
#include <QImage>
#include <QJsonArray>

namespace Velmora {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Tests the whole way from the user's files to the agency's reviewers if nothing goes wrong.
class SuccessfulUploadTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    /// Saves a JPEG, and returns its path.
    QString MakePicture(const QString& name, QColor color) {
        QImage picture(3000, 2000, QImage::Format_RGB32);
        picture.fill(color);
        EXPECT_TRUE(picture.save(GetTempPath(name), "JPEG"));
        return GetTempPath(name);
    }

    /// Imports the files of one asset, and fills in its metadata.
    static std::shared_ptr<Asset> Import(const std::shared_ptr<Batch>& batch, const QStringList& paths) {
        const auto before = batch->AssetIDs();
        WaitFor(Macros::AddAssets().ImportAsync(batch, paths));
        const auto added = batch->AssetIDs() - before;
        if (added.size() != 1)
            throw Exception(GetHistory().join('\n'));
        const auto asset = Dbs::Assets()[*added.begin()];
        FillInMetadata(asset, QFileInfo(paths[0]).baseName());
        return asset;
    }

    static std::shared_ptr<Release> ImportRelease(const QString& path, ReleaseType type) {
        WaitFor(Macros::AddReleases().ImportAsync({path}, type));
        return Dbs::Releases().GetForName(QFileInfo(path).fileName());
    }

    QStringList GetPortalKeywords(const Asset& asset) {
        QStringList texts;
        for (const auto& keyword : GetFromPortal(asset).fields.value("keywords").toArray())
            texts << keyword.toObject().value("term").toString().toLower();
        return texts;
    }
};

TEST_F(SuccessfulUploadTest, PhotosAnIllustrationAndAVideoArriveByteForByte) {
    UseVideoTools();
    MakeVideo(GetTempPath("Waves.mov"), 6, "blue", "white");
    WriteFile(GetTempPath("Anchor.eps"),
              "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 3000 2000\n" + MakeRandomBytes(20'000).toHex());
    const auto photos = AddBatch("Photos");
    const auto sea = Import(photos, {MakePicture("Sea.jpg", Qt::blue)});
    const auto sand = Import(photos, {MakePicture("Sand.jpg", Qt::yellow)});
    // An illustration has a second file, its raster file.
    const auto anchor = Import(AddBatch("Drawings", BatchType::Illustration),
                               {GetTempPath("Anchor.eps"), MakePicture("Anchor.jpg", Qt::gray)});
    const auto waves = Import(AddBatch("Films", BatchType::Video), {GetTempPath("Waves.mov")});
    // The program has to ask the portal three times until it has read a file.
    GetPortal()->options.pollsUntilExtracted = 2;

    const Assets assets{sea, sand, anchor, waves};
    Upload(assets);
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
    for (const auto& asset : assets) {
        SCOPED_TRACE(asset->FileOrigName().toStdString());
        ASSERT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_TRUE(GetFileOnPortal(*asset) == ReadFile(asset->FileOrigPath())) << "the file arrives changed";
        EXPECT_EQ(GetFromPortal(*asset).timesSubmitted, 1);
        EXPECT_EQ(GetFromPortal(*asset).fields["file_name"], asset->FileOrigName());
        EXPECT_EQ(asset->MasterID(), GetFromPortal(*asset).masterID);
        EXPECT_TRUE(asset->SubmittedWithVL() && !HasUnsentEdits(*asset) && asset->UploadedAt());
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath())) << "the copy is kept although the portal has the file";
    }
    EXPECT_TRUE(GetFileOnPortal(*anchor, true) == ReadFile(GetTempPath("Anchor.jpg")))
        << "the raster file arrives changed";
    EXPECT_EQ(CountEvents(AppEvent::FileUploaded), 5) << "four assets, of which the illustration has two files";

    // The agency shows one frame of a video as its poster. This video begins with blue frames and goes on with white
    // ones, and the program has chosen a white one.
    const QImage poster = QImage::fromData(GetPortal()->Picture(waves->KRTID(), 64));
    EXPECT_GT(qGray(poster.pixel(9, 9)), 200) << "the agency shows the blue first frame";
}

TEST_F(SuccessfulUploadTest, TheTextsOfAPhotoArriveUnchanged) {
    const auto photo = Import(AddBatch("Photos"), {MakePicture("Sea.jpg", Qt::blue)});
    // This title contains several alphabets, and characters that mean something in HTML and in addresses.
    const QString title = QStringLiteral(u"Ålesund, Гавань, 港 \"im\" <Nebel> & 100% ميناء 🌊");
    EditTitle(photo, title);
    Upload({photo});
    const QJsonObject fields = GetFromPortal(*photo).fields;
    EXPECT_EQ(fields["headline"], title);
    EXPECT_EQ(fields["caption"], photo->Description());
    EXPECT_THAT(GetPortalKeywords(*photo),
                ElementsAre("harbor", "boat", "morning", "quay", "water", "rope", "light", "mast", "gull", "sky"));
    EXPECT_EQ(GetPortal()->Batch(photo->Batch()->KRTID()).fields["submission_name"], "Photos");
}

TEST_F(SuccessfulUploadTest, TheHistoryListsEachNewBatchUploadAndSubmission) {
    const auto photos = AddBatch("Photos");
    const auto sea = Import(photos, {MakePicture("Sea.jpg", Qt::blue)});
    const auto sand = Import(photos, {MakePicture("Sand.jpg", Qt::yellow)});
    // An illustration has two files, but they must appear as one upload.
    WriteFile(GetTempPath("Anchor.eps"), "%!PS drawing");
    const auto anchor = Import(AddBatch("Drawings", BatchType::Illustration),
                               {GetTempPath("Anchor.eps"), MakePicture("Anchor.jpg", Qt::gray)});
    Dbs::History().Clear();
    Upload({sea, sand, anchor});

    constexpr int BatchCount = 2, AssetCount = 3;
    ASSERT_EQ(GetHistory().size(), BatchCount + 2 * AssetCount)
        << "each batch should have one entry, and each asset one for its upload and one for its submission\n"
        << GetHistoryText();
    // The first two entries are those of the first batch and the first photo.
    const auto secondUpload = Dbs::History().AsList()[2];
    EXPECT_EQ(GetHistory()[2], "Upload – Photo: Sand (Sand.jpg) = OK");
    EXPECT_EQ(secondUpload->FileSize, QFileInfo(GetTempPath("Sand.jpg")).size());
    // The program also shows how many photos the portal has in a batch, and remembers the time of the upload.
    EXPECT_EQ(photos->Data().AssetCount, 2);
    EXPECT_TRUE(Dbs::Admin().Data().LastUploadOn);
}

TEST_F(SuccessfulUploadTest, TheHistoryNamesAnUploadOnlyIfTheFileIsSent) {
    // If the program sends no file, the history must not speak of an upload. Otherwise, the user would believe that the
    // agency has the new version of the file.
    SetSubmitAfterUpload(false);
    GetPortal()->options.refusedText = "cheap";
    const auto uploadAgain = [&](const QString& title, int failingRequest = 0) {
        const auto photo = AddUploadedAsset("Harbor");
        WriteFile(photo->LocalCopyFilePath(), "file");
        EditTitle(photo, title);
        // The portal already has the photo. Its upload starts again because the user's file has changed, and the user
        // agrees that the portal keeps the old version.
        photo->AllowReplacingFileBeforeSubmission();
        photo->SetStatusAndNotify(AssetStatus::Queued);
        Dbs::History().Clear();
        // The program sends a failed request again, so this must fail, too.
        constexpr int FaultCount = 3;
        if (failingRequest > 0)
            agency_.InjectFault(failingRequest, ServiceFault::Unavailable, GetContributionPath(*photo), FaultCount);
        WaitFor(StartUpload());
        return GetHistory();
    };
    EXPECT_THAT(uploadAgain("Quay"),
                ElementsAre("Send changes to the portal: Quay (DSC0815.jpg) = OK, the file was not sent again"));
    EXPECT_THAT(uploadAgain("A cheap quay"),
                ElementsAre("Send changes to the portal: A cheap quay (DSC0815.jpg) = Error: headline must not contain "
                            "\"cheap\""));
    // The second request sends the title. If it fails, the program deletes the photo on the portal, and uploads it from
    // the beginning.
    EXPECT_THAT(
        uploadAgain("Quay", 2),
        ElementsAre(
            "Send changes to the portal: Quay (DSC0815.jpg) = Error: The answer of the server could not be read.",
            "Uploading again: Quay (DSC0815.jpg) = OK"));
}

TEST_F(SuccessfulUploadTest, AnUploadNeverAccessesTheUsersDriveOnTheMainThread) {
    // The files are on a network drive, and the program doesn't copy them to its data folder.
    QDir().mkpath(GetTempPath("network"));
    for (const auto type : {BatchType::Photo, BatchType::Illustration})
        Dbs::Admin().SetCopyFileOnImport(type, false);
    WriteFile(GetTempPath("network/Anchor.eps"), "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 3000 2000\n");
    const auto sea = Import(AddBatch("Photos"), {MakePicture("network/Sea.jpg", Qt::blue)});
    const auto anchor = Import(AddBatch("Drawings", BatchType::Illustration),
                               {GetTempPath("network/Anchor.eps"), MakePicture("network/Anchor.jpg", Qt::gray)});
    // Because of its new time, the upload reads this photo to find out whether it has changed.
    QFile photo(sea->FileOrigPath());
    ASSERT_TRUE(photo.open(QFile::ReadWrite)
                && photo.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
    photo.close();
    // This drive answers at once, but notes what the main thread accesses.
    HungDrive drive(GetTempPath("network"));
    drive.Resume();
    Upload({sea, anchor});
    EXPECT_EQ(sea->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(anchor->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty())
        << "if the drive didn't respond, the windows would freeze";
}

TEST_F(SuccessfulUploadTest, EachReleaseIsUploadedOncePerBatch) {
    // Releases are signed documents that permit the use of a photo. All four photos show the same model, and the last
    // one also shows somebody's property.
    const auto model = ImportRelease(MakePicture("Anna.jpg", Qt::white), ReleaseType::Model);
    const auto property = ImportRelease(MakePicture("Quay.jpg", Qt::lightGray), ReleaseType::Property);
    model->Change([](ReleaseFields& f) {
        f.BirthDate = DateTime(1990, 3, 14);
        f.Enhanced = ReleaseEnhanced::No;
        f.Gender = ReleaseGender::Female;
    });
    const auto batch = AddBatch("People");
    Assets photos;
    for (int i = 0; i < 4; ++i)
        photos.push_back(AddAsset(*batch, "Anna " + QString::number(i), MakeRandomBytes(100, i)));
    LinkRelease(photos, *model);
    LinkRelease({photos[3]}, *property);
    // The photos are uploaded at the same time.
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);

    Upload(photos);
    const auto releases = GetPortal()->Batch(batch->KRTID()).releases;
    ASSERT_EQ(releases.size(), 2U) << "a release was uploaded twice or not at all\n" << GetHistoryText();
    EXPECT_TRUE(GetPortal()->GetUploadedFile(releases[0].id) == ReadFile(model->GetPathOfFileToUpload()));
    EXPECT_EQ(releases[0].fields["model_date_of_birth"], "1990-03-14");
    EXPECT_EQ(releases[0].fields["model_gender"], "female");
    EXPECT_EQ(releases[1].fields["release_type"], "property");
    EXPECT_THAT(GetFromPortal(*photos[0]).releaseIDs, ElementsAre(releases[0].id));
    EXPECT_THAT(GetFromPortal(*photos[3]).releaseIDs, ElementsAre(releases[0].id, releases[1].id));
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
}

TEST_F(SuccessfulUploadTest, AFileThatIsSentInPartsArrivesWhole) {
    Dbs::Options().Set(Switch::ForceSequentialChunkUpload, false);
    const auto batch = AddBatch("Sizes");
    // A part has at most ChunkSize bytes.
    for (const auto [size, parts] :
         {std::pair{AWS::ChunkSize, 1}, {AWS::ChunkSize + 1, 2}, {6 * AWS::ChunkSize + 7, 7}}) {
        const QByteArray file = MakeRandomBytes(size);
        const auto photo = AddAsset(*batch, "Large", file);
        const int before = CountFileRequests();
        Upload({photo});
        EXPECT_TRUE(GetFileOnPortal(*photo) == file) << "a file of " << size << " bytes arrives changed";
        EXPECT_EQ(CountFileRequests() - before, parts);
    }
}

TEST_F(SuccessfulUploadTest, WithoutAutomaticSubmissionAnUploadedPhotoWaitsForTheUser) {
    SetSubmitAfterUpload(false);
    const auto photo = AddAsset(*AddBatch("Later"), "Harbor", "photo");
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);

    // The user submits the photo by queueing it again.
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    EXPECT_EQ(GetPortal()->Contributions().size(), 1U) << "the photo was uploaded a second time";
}

TEST_F(SuccessfulUploadTest, AnEditOfAnUploadedPhotoCanBeSentWithoutSubmittingThePhoto) {
    const auto photo = AddUploadedAsset("First thought");
    EditTitle(photo, "Second thought");
    WaitFor(AssetMetadataWriter::PushToPortalAsync(photo, {}));
    EXPECT_FALSE(HasUnsentEdits(*photo));
    EXPECT_EQ(GetTitleOnPortal(*photo), "Second thought");
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
}

TEST_F(SuccessfulUploadTest, AReleaseThatIsLinkedToAQueuedPhotoIsSubmittedWithIt) {
    const auto photo = AddUploadedAsset("Harbor");
    Queue({photo});
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1) << "the portal has no link to the release";
}

TEST_F(SuccessfulUploadTest, APhotoThatTheReviewersSendBackIsCorrectedAndResubmitted) {
    const auto photo = Import(AddBatch("Photos"), {MakePicture("Sea.jpg", Qt::blue)});
    Upload({photo});
    const QString id = photo->KRTID();
    // The reviewers send the photo back. The user corrects its title and its file.
    SendBackToRevise(*photo);
    EditTitle(photo, "The sea without dust");
    Macros::ReImportAsset().Request(photo->ID(), MakePicture("Clean.jpg", Qt::darkBlue));
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));

    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(photo->KRTID(), id) << "the photo was uploaded as a new one";
    EXPECT_FALSE(photo->ReImported()) << "the next revision would send the file again";
    EXPECT_EQ(GetFromPortal(*photo).state, PortalContribution::State::Resubmitted);
    EXPECT_EQ(GetTitleOnPortal(*photo), "The sea without dust");
    EXPECT_TRUE(GetPortal()->GetUploadedFile(id) == ReadFile(GetTempPath("Clean.jpg")));
}

TEST_F(SuccessfulUploadTest, AnIllustrationThatWasExportedAgainIsResubmittedWithBothFiles) {
    const QString vectorFile = GetTempPath("Anchor.eps");
    WriteFile(vectorFile, "%!PS first");
    const auto anchor =
        Import(AddBatch("Drawings", BatchType::Illustration), {vectorFile, MakePicture("Anchor.jpg", Qt::gray)});
    Upload({anchor});
    SendBackToRevise(*anchor);
    // The user exports both files again, but chooses only the picture as the new file. The program must find the other
    // one.
    WriteFile(vectorFile, "%!PS second");
    Macros::ReImportAsset().Request(anchor->ID(), MakePicture("Anchor.jpg", Qt::red));
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_THAT(Platform().alerts, IsEmpty());

    Submit({anchor});
    EXPECT_EQ(anchor->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*anchor), "%!PS second");
    EXPECT_TRUE(GetFileOnPortal(*anchor, true) == ReadFile(GetTempPath("Anchor.jpg")));
}

TEST_F(SuccessfulUploadTest, DownloadOpensThePortalsFileOrSaysThatItCannot) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "photo");
    // Before its upload, a photo can't be downloaded from the portal.
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::Download, {photo}).IsAllowed);
    Upload({photo});
    ASSERT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::Download, {photo}).IsAllowed);
    AssetGrid::CommandExec(AssetGridCommand::Download, {photo});
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); }));
    // The program opens this address in the browser. It must lead to the file.
    EXPECT_EQ(WaitFor(HttpClient({}).Send({.address = Platform().openedAddresses[0]})).body, "photo");

    DeleteOnWebSite(*photo);
    AssetGrid::CommandExec(AssetGridCommand::Download, {photo});
    ASSERT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); }));
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::DownloadNotPossible)));
}

class SuccessfulQuarrinUploadTest : public SuccessfulUploadTest {
protected:
    SuccessfulQuarrinUploadTest() : SuccessfulUploadTest(AgencySite::Quarrin) {}
};

TEST_F(SuccessfulQuarrinUploadTest, ContributorsOfQuarrinCanSubmitACity) {
    // Quarrin accepts cities, unlike the agency's other site.
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "photo");
    const auto news = AddAsset(*AddBatch("News", BatchType::EditorialPhoto), "Strike at the harbor", "news");
    news->SetCity(QStringLiteral(u"Ålesund"));
    Upload({photo, news});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    ASSERT_EQ(news->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*news).fields["city"], QStringLiteral(u"Ålesund"));
}

} // namespace
} // namespace Velmora
