/*
 * Plays the program's part in an upload that gets interrupted, in two runs on the same data
 * folder. The first run syncs, adds and revises the photos of GetPhotos, saves, and uploads after
 * a line of input; the second loads what was saved and finishes the work. Titles, file contents
 * and release names all come from GetPhotos, so the process that starts both runs can compare the
 * portal and the catalogue with the same table.
 */
#include "kills/TestProgram.h"

#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "operations/Macros.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoHandler.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/RetrySchedule.h"

#include <iostream>

namespace Velmora {

using namespace SampleUploads;

namespace {

using Assets = std::vector<std::shared_ptr<Asset>>;

void QueueAll() {
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Dbs::Assets().AsList())));
}

// Each name must be a key of `releases`, since at() throws otherwise. Without names, no undo step
// is pushed.
void LinkReleases(const std::shared_ptr<Asset>& asset, const QStringList& names,
                  const std::map<QString, QUuid>& releases) {
    UndoAssetReleases::Edit edit;
    for (const QString& name : names)
        edit.releases.push_back(releases.at(name));
    if (!names.isEmpty())
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(Assets{asset}, edit));
}

/// Adds the new photos of GetPhotos, and revises those that the reviewers have sent back. The catalogue has a copy of
/// each new file, and the original still exists for every other one.
void AddPhotos(const QString& folder) {
    std::map<QString, QUuid> releases;
    // The content of a release file is its own name, by which the portal check recognizes it.
    for (const QString name : {"Anna", "House"})
        releases[name] = AddRelease(name, name.toUtf8())->ID();
    const auto uploadedBatch = Dbs::Batches().AsList().front();
    const auto newBatch = AddBatch("New");
    // This list is taken before any photo is added, so it holds just the synced assets. It needs
    // at least one for each title that begins with `Revised`, here two, because back() is called
    // unchecked.
    std::vector<std::shared_ptr<Asset>> photosToRevise = Dbs::Assets().AsList();
    int number = 0;
    for (const auto& [title, names] : TestProgram::GetPhotos()) {
        if (title.startsWith(TestProgram::Revised)) {
            const auto asset = photosToRevise.back();
            photosToRevise.pop_back();
            Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{asset}, FieldDef::Title, title));
            // A revised photo without releases gets a new file instead. Hash and size must match
            // the content written here.
            if (names.isEmpty()) {
                WriteFile(asset->LocalCopyFilePath(), title.toUtf8());
                asset->SetFileHash(ComputeDigest(title.toUtf8()));
                asset->SetFileSize(title.toUtf8().size());
                asset->SetReImportedAndNotify(true);
            }
            LinkReleases(asset, names, releases);
            continue;
        }
        // Counts new photos only, in the order of the map: Boats is 1, Crane is 3 and gets the
        // long file. Crane and Harbor (3 and 6) join the batch that came from the portal; Boats,
        // Crane and Gull (odd) keep their originals.
        const bool isLong = ++number == 3;
        // The title comes last, because the portal check tests how the uploaded file ends.
        const QByteArray file = (isLong ? MakeRandomBytes(6'000'000) : QByteArray()) + title.toUtf8();
        const auto asset = AddAsset(number % 3 ? *newBatch : *uploadedBatch, title, file);
        asset->SetFileOrigPath(folder + '/' + title + ".jpg");
        for (const ImgSize size : {ImgSize::Small, ImgSize::Large})
            WriteFile(asset->GetImagePath(size), "picture");
        if (number % 2)
            WriteFile(asset->FileOrigPath(), file);
        LinkReleases(asset, names, releases);
    }
}

} // namespace

// Release names must be in alphabetical order, because the portal check sorts what it finds before
// comparing. A new title also shifts the numbers in AddPhotos: with "Apple" in front, Bridge would
// become the third and long one.
const TestProgram::Photos& TestProgram::GetPhotos() {
    static const Photos photos{
        {"Boats", {}},
        {"Bridge", {"Anna"}},
        {"Crane", {}},
        {"Ferry", {"Anna", "House"}},
        {"Gull", {}},
        {"Harbor", {"House"}},
        {"Sent back with another file", {}},
        {"Sent back for its release", {"House"}},
    };
    return photos;
}

void TestProgram::SetEnvironment(const QString& folder) {
    auto& env = Env::Current();
    env = {};
    env.RootPath = folder;
    env.ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    env.PlatformName = "Linux";
    env.OsVersion = "Test 1.0";
    env.SoftVersion = QVersionNumber{1, 0, 0, 0};
    env.Platform = std::make_shared<TestPlatform>();
}

void TestProgram::OpenCatalogue(const QString& folder) {
    SetEnvironment(folder);
    WaitFor(Env::Start());
    WaitFor(Dbs::UnpersistFromFileAsync());
}

int TestProgram::UploadUntilKilled(const QStringList& arguments) {
    SimulatedAgency::RedirectProgramTo(arguments[1]);
    OpenCatalogue(arguments[0]);
    SignIn({arguments[2], arguments[3], {}});
    Env::StartPeriodicSavesAndStartupTasks();
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
    // AddPhotos takes its first batch and the photos to revise from what this sync brings.
    WaitFor(Macros::Sync().StartAsync());
    AddPhotos(arguments[0]);
    QueueAll();
    if (Dbs::Assets().UploadQueue().size() != GetPhotos().size())
        throw Exception("Not all photos can be queued");
    // Saved before "ready", so that even a kill right after the start leaves the queued photos for
    // RestartAndFinish.
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    std::cout << "ready" << std::endl;
    // The parent process sets up delays and faults before it sends this line.
    std::cin.get();
    // UploadAsync throws if there is no connection from the start. That is no fault here.
    WaitFor(CatchFailure(Macros::UploadAssets().UploadAsync()));
    std::cout << "done" << std::endl;
    // Keeps the process alive, since the parent treats an exit before the kill as an error.
    return QCoreApplication::exec();
}

int TestProgram::RestartAndFinish(const QStringList& arguments) {
    SimulatedAgency::RedirectProgramTo(arguments[1]);
    OpenCatalogue(arguments[0]);
    Env::StartPeriodicSavesAndStartupTasks();
    // The second round queues again whatever the first upload and sync have left to do.
    for (int round = 0; round < 2; ++round) {
        QueueAll();
        WaitFor(Macros::UploadAssets().UploadAsync());
        WaitFor(Macros::Sync().StartAsync());
    }
    // Failed jobs don't change the exit code. The parent shows them only if it finds faults
    // itself.
    for (const auto& job : Dbs::History().AsList())
        if (job->Failed)
            std::cout << "  " << qPrintable(job->Action + " = " + job->Result) << '\n';
    WaitFor(Env::HandleApplicationClosing());
    return 0;
}

} // namespace Velmora
