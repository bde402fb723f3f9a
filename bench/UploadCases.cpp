#include "Cases.h"
#include "Measure.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "runtime/Util.h"
#include "settings/Options.h"
#include "shell/MainWindowController.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "upload/AWS.h"
#include "upload/Macro_UploadAssets.h"

#include <QProcess>
#include <QTemporaryDir>

namespace Velmora {

namespace {

constexpr int PhotoCount = 100;
constexpr qint64 PhotoSize = 8'000'000;

/// Uploads from the large catalogue to a stand-in, which simulates the agency's portal and a connection with 100 MB/s
/// and a latency of 30 ms. Several files are sent at once, and several parts of each file.
class UploadSession {
public:
    UploadSession() {
        agency_.RedirectProgramHere();
        OpenCatalogue();
        SignIn(agency_);
        agency_.Throttle(100e6, 30);
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
        Dbs::Options().Set(Switch::ForceSequentialChunkUpload, false);
        // The queued assets of the sample catalogue have no files, so they can't be uploaded.
        for (const auto& asset : Dbs::Assets().UploadQueue())
            asset->RemoveFromUploadQueue();
    }

    void QueuePhotos() {
        const auto batch = SampleUploads::AddBatch("Photos");
        for (int i = 0; i < PhotoCount; ++i)
            Queue(SampleUploads::AddAsset(*batch, QStringLiteral("Photo %1").arg(i), photo_));
    }

    void QueueVideo(qint64 size) {
        const auto video =
            SampleUploads::AddAsset(*SampleUploads::AddBatch("Films", BatchType::Video), "Waves", "video");
        QFile::resize(video->LocalCopyFilePath(), size);
        video->SetFileSize(size);
        video->SetFileHash(Util::CalcMD5FileHash(video->LocalCopyFilePath()));
        Queue(video);
    }

    /// Uploads all queued files. Returns the longest freeze in milliseconds.
    double UploadAndMeasureFreeze() {
        const double freeze = MeasureLongestFreeze([] { return Macros::UploadAssets().UploadAsync(); });
        for (const auto& asset : queuedAssets_)
            if (asset->Status() != AssetStatus::Submitted)
                qFatal("%s was not submitted", qPrintable(asset->Title()));
        return freeze;
    }

    /// Returns how long curl takes to upload the same photos, as a baseline. It sends only the parts of their files:
    /// the portal's addresses for them are requested before.
    double MeasureCurl() {
        QString transfers;
        for (qint64 offset = 0, part = 1; offset < PhotoSize; offset += AWS::ChunkSize, ++part) {
            const QByteArray bytes = photo_.mid(offset, AWS::ChunkSize);
            const QString path = folder_.filePath(QStringLiteral("part%1").arg(part));
            SampleUploads::WriteFile(path, bytes);
            const QString digest = AWS::encrypt(bytes);
            for (int i = 0; i < PhotoCount; ++i) {
                const auto target = agency_.GetService<SimulatedObjectStorage>()->AuthorizeUploadOfFilePart(
                    "curl" + QString::number(i), int(part), digest);
                transfers +=
                    QStringLiteral("next\nfail\nsilent\nupload-file = \"%1\"\nurl = \"%2\"\nheader = \"Expect:\"\n")
                        .arg(path, target["upload_url"].toString());
                const QJsonObject headers = target["headers"].toObject();
                for (const QString& name : headers.keys())
                    transfers += QStringLiteral("header = \"%1: %2\"\n").arg(name, headers[name].toString());
            }
        }
        const QString config = folder_.filePath("transfers");
        SampleUploads::WriteFile(config, transfers.section('\n', 1).toUtf8());
        return MeasureMs([&] {
            if (QProcess::execute("curl", {"--parallel", "--parallel-immediate", "--no-progress-meter", "--fail-early",
                                           "--config", config})
                != 0)
                qFatal("curl has failed");
        });
    }

private:
    void Queue(const std::shared_ptr<Asset>& asset) {
        asset->MoveToUploadQueue(true);
        queuedAssets_.push_back(asset);
    }

    const QTemporaryDir folder_;
    SimulatedAgency agency_{0, folder_.filePath("agency")};
    const QByteArray photo_ = SampleUploads::MakeRandomBytes(PhotoSize);
    std::vector<std::shared_ptr<Asset>> queuedAssets_;
};

} // namespace

QString MeasureUpload() {
    UploadSession session;
    session.QueuePhotos();
    const double time = MeasureMs([&] { session.UploadAndMeasureFreeze(); });
    return FormatComparison(time, "curl with only the parts", session.MeasureCurl());
}

/// Measures the time until the last file has been uploaded. Excludes the submissions, which follow later: the program
/// starts at most one every 50 ms.
QString MeasureFileUpload() {
    UploadSession session;
    session.QueuePhotos();
    QElapsedTimer timer;
    timer.start();
    QSet<QUuid> uploadedIDs;
    double time = 0;
    const Connection onChange = Dbs::Assets().CollectionChangedUnthrottled.connect([&](const Assets::Change& change) {
        if (change.item && change.item->Status() == AssetStatus::QueuedSubmit && uploadedIDs.size() < PhotoCount) {
            uploadedIDs.insert(change.item->ID());
            time = double(timer.elapsed());
        }
    });
    session.UploadAndMeasureFreeze();
    if (uploadedIDs.size() != PhotoCount)
        qFatal("Not all files were seen to arrive");
    return FormatComparison(time, "curl with only the parts", session.MeasureCurl());
}

QString MeasureUploadFreeze() {
    Theme::Install();
    UploadSession session;
    session.QueuePhotos();
    MainWindowController mainWindow;
    mainWindow.Window().resize(1440, 900);
    mainWindow.Window().show();
    mainWindow.Activate();
    mainWindow.GoToUISection(UISection::Upload);
    WaitFor(Delay(2000));
    return FormatMs(session.UploadAndMeasureFreeze());
}

/// Measures how much memory the upload of a long video needs. The result includes the parts of the video that the
/// stand-in is receiving, since it runs in the same process.
QString MeasureUploadMemory() {
    UploadSession session;
    session.QueueVideo(2'000'000'000);
    const qint64 before = GetMemoryInUse();
    qint64 peak = before;
    const Connection onProgress =
        Macros::UploadAssets().Progressed.connect([&](int) { peak = std::max(peak, GetMemoryInUse()); });
    session.UploadAndMeasureFreeze();
    return QStringLiteral("%1 MB").arg((peak - before) / 1'000'000);
}

} // namespace Velmora
