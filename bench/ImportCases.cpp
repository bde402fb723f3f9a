/*
 * Compares the import of large JPEG photos with the least work that it could do, and measures how
 * long an import holds up the main thread. Both cases open the catalogue, fill a temporary folder
 * with copies of one generated photo, and pass on their paths. The folder is deleted together with
 * its PhotoFiles object, so that object must outlive the import that reads from it.
 */
#include "Cases.h"
#include "Measure.h"
#include "catalogue/Assets.h"
#include "media/ImageFiles.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Util.h"
#include "submission/Batches.h"
#include "support/WaitFor.h"

#include <QImage>
#include <QTemporaryDir>

#include <random>

namespace Velmora {

namespace {

/// Photos of 24 megapixels. Their files are as large as those of a camera.
class PhotoFiles {
public:
    explicit PhotoFiles(int count) {
        std::mt19937 random(1);
        QImage picture(6000, 4000, QImage::Format_RGB32);
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) {
                // The noise of 0 to 23 keeps the JPEG from shrinking to almost nothing. The
                // gradients end at 229, so the largest sum is 252 and no channel exceeds 255.
                const int noise = int(random() % 24);
                picture.setPixel(x, y, qRgb(x * 230 / 6000 + noise, y * 230 / 4000 + noise, 100 + noise));
            }
        const QString firstPath = folder_.filePath("0.jpg");
        picture.save(firstPath, "JPEG", 92);
        paths << firstPath;
        for (int i = 1; i < count; ++i) {
            paths << folder_.filePath(QString::number(i) + ".jpg");
            QFile::copy(firstPath, paths.back());
        }
    }

    QStringList paths;

private:
    QTemporaryDir folder_;
};

/// Does only the work that no import can avoid: creates the previews and the digest of each file. Uses as many threads
/// as an import.
Task<> ProcessPlainly(QStringList paths) {
    std::vector<Task<>> jobs;
    const auto next = std::make_shared<std::atomic<qsizetype>>(0);
    for (int i = 0; i < Env::OptimalParallelCount(); ++i)
        jobs.push_back(OnPool([paths, next] {
            // The jobs share one counter, so a slow file delays only the job that took it. Each
            // job raises the counter once more before it stops: with 200 files and 8 jobs, it ends
            // at 208.
            for (qsizetype index = (*next)++; index < paths.size(); index = (*next)++) {
                const QUuid id = QUuid::createUuid();
                ImageFiles::CreateAllFilesFromOrig(paths[index], id, {});
                Util::CalcMD5FileHash(paths[index]);
            }
        }));
    for (auto& job : jobs)
        co_await std::move(job);
}

Task<> Import(QStringList paths) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([](BatchFields& f) { f.Status = BatchStatus::Ready; });
    return Macros::AddAssets().ImportAsync(Dbs::Batches().AddOrUpdate(batch), std::move(paths));
}

} // namespace

QString MeasureImport() {
    OpenCatalogue();
    const PhotoFiles photos(200);
    // This run isn't timed. It takes the costs of first use, such as reading the files into the
    // system's cache, which would otherwise count only against the plain time.
    WaitFor(ProcessPlainly(photos.paths));
    const double plainTime = MeasureMs([&] { WaitFor(ProcessPlainly(photos.paths)); });
    const double importTime = MeasureMs([&] { WaitFor(Import(photos.paths)); });
    return FormatComparison(importTime, "decoding, scaling and hashing alone", plainTime);
}

QString MeasureImportFreeze() {
    OpenCatalogue();
    const PhotoFiles photos(40);
    return FormatMs(MeasureLongestFreeze([&] { return Import(photos.paths); }));
}

} // namespace Velmora
