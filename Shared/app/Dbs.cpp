#include "runtime/Dbs.h"

#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Rewards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "media/FilesOfUnsavedRecords.h"
#include "media/Img.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/Backup.h"
#include "submission/Batches.h"
#include "submission/DeletedUploads.h"
#include "submission/History.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "undo/UndoHandler.h"

#include <vector>

namespace Velmora {

namespace {

/// The positions of a Dbs member, such as a collection, in the orders of saving, loading and deleting. Lower numbers
/// come first. With 0, the member is skipped.
struct MemberOrder {
    int saved = 0;
    int loaded = 0;
    int deleted = 0;
};

struct Member {
    MemberOrder order;
    std::shared_ptr<void> object;
    PersistableRootObject* root = nullptr;
    std::function<void()> clear;
    std::function<void()> unregister;
};

/// The name of the file that shows whether the same catalogue was also opened on another computer, for example through
/// a cloud drive. Each run of the program writes its ID into this file after loading the catalogue. If the file later
/// has another ID, another run has opened the catalogue since.
///
/// If two computers write this file, a cloud drive may rename one of the two, for example to "OpenedBy (conflicted
/// copy)". So search for all names that begin like this.
const QString MarkerFileName = QStringLiteral("OpenedBy");

QFileInfoList FindMarkers(const QString& folder) {
    return QDir(folder).entryInfoList({MarkerFileName + '*'}, QDir::Files);
}

bool IsFromAnotherRun(const QFileInfo& marker) {
    QFile file(marker.filePath());
    const QByteArray runID = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    return !runID.isEmpty() && runID != Env::RunId().toLatin1();
}

/// Marks the catalogue as opened by this run: deletes all older marker files, and writes a new one with the ID of this
/// run. Returns false if that fails. Then this run can't notice whether another one opens the catalogue.
bool WriteMarker(const QString& folder) {
    for (const QFileInfo& marker : FindMarkers(folder))
        QFile::remove(marker.filePath());
    QFile marker(folder + '/' + MarkerFileName);
    return marker.open(QFile::WriteOnly) && marker.write(Env::RunId().toLatin1()) > 0 && marker.flush()
           && FindMarkers(folder).size() == 1;
}

} // namespace

struct Dbs::Members {
    std::vector<Member> all;
    AsyncMutex saveMutex;
    QString saveError;
    /// The number of calls of SaveAsync so far.
    quint64 requestedSaves = 0;
    /// The number of the latest call of SaveAsync whose changes are all on the disk.
    quint64 finishedSaves = 0;
    bool loaded = false;
    bool hasWrittenMarker = false;
    /// True if another run of the program has opened the catalogue. This run then no longer saves it, because it would
    /// overwrite the other run's changes.
    bool isOpenedElsewhere = false;

    /// Creates all members of Dbs, in the order of these lines. The constructors of their classes may only use members
    /// from the lines above. To add a new member, include its header and add a line.
    void AddAll() {
        Add<Velmora::Refs>({});
        Add<Velmora::Options>({.saved = 1});
        Add<Velmora::Admin>({.saved = 2, .deleted = 1});
        Add<Velmora::Terms>({.saved = 3, .loaded = 1, .deleted = 11});
        Add<Velmora::Tags>({.saved = 4, .loaded = 2, .deleted = 10});
        Add<Velmora::Batches>({.saved = 5, .loaded = 3, .deleted = 9});
        Add<Velmora::Releases>({.saved = 6, .loaded = 4, .deleted = 8});
        Add<Velmora::DeletedUploads>({.saved = 7, .loaded = 14, .deleted = 17});
        Add<Velmora::Assets>({.saved = 8, .loaded = 5, .deleted = 7});
        Add<Velmora::Reviews>({.saved = 9, .loaded = 6, .deleted = 6});
        Add<Velmora::Briefs>({.saved = 16, .loaded = 13, .deleted = 15});
        Add<Velmora::Reasons>({.saved = 10, .loaded = 7, .deleted = 5});
        Add<Velmora::Statements>({.saved = 11, .loaded = 8, .deleted = 4});
        Add<Velmora::Sales>({.saved = 12, .loaded = 9, .deleted = 3});
        Add<Velmora::History>({.deleted = 2});
        Add<Velmora::Backup>({});
        Add<Velmora::Boards>({.saved = 13, .loaded = 10, .deleted = 12});
        Add<Velmora::Activities>({.saved = 14, .loaded = 11, .deleted = 13});
        Add<Velmora::Rewards>({.saved = 15, .loaded = 12, .deleted = 14});
        Add<Velmora::UndoHandler>({.deleted = 16});
    }

    template <typename T>
    void Add(MemberOrder order) {
        const auto object = std::make_shared<T>();
        Member member = {order, object, nullptr, {}, [] { member_<T> = nullptr; }};
        if constexpr (std::derived_from<T, PersistableRootObject>)
            member.root = object.get();
        if constexpr (requires { object->Clear(); })
            member.clear = [object = object.get()] { object->Clear(); };
        else if constexpr (requires { object->Reset(); })
            member.clear = [object = object.get()] { object->Reset(); };
        all.push_back(std::move(member));
        member_<T> = object.get();
    }

    ~Members() {
        while (!all.empty()) {
            all.back().unregister();
            all.pop_back();
        }
    }

    /// Returns the two collections whose files must always be replaced together. Otherwise, a statement could lose its
    /// sales.
    static std::vector<PersistableRootObject*> GetSalesAndStatements() { return {&Dbs::Sales(), &Dbs::Statements()}; }

    /// Returns the members to save, load or delete, in the right order. `position` chooses one of the three:
    /// `GetInOrder(&MemberOrder::saved)` returns the members to save.
    std::vector<const Member*> GetInOrder(int MemberOrder::* position) const {
        std::vector<const Member*> members;
        for (const Member& member : all)
            if (member.order.*position > 0)
                members.push_back(&member);
        std::ranges::sort(members, {}, [position](const Member* member) { return member->order.*position; });
        return members;
    }

    /// Returns the members that a save may write, in the order of saving.
    std::vector<const Member*> GetMembersToSave() const {
        auto found = GetInOrder(&MemberOrder::saved);
        // If another run of the program has opened the account, only that run may save the account's records. But the
        // settings belong to all accounts, so still save them here.
        if (isOpenedElsewhere)
            std::erase_if(found, [](const Member* member) { return member->root != &Dbs::Options(); });
        return found;
    }

    Task<> MarkAsOpened() {
        isOpenedElsewhere = false;
        hasWrittenMarker = co_await OnPool([folder = Env::DataPathAccountDbs()] { return WriteMarker(folder); });
    }

    Task<> CheckOpenedElsewhereAsync() {
        if (hasWrittenMarker && !isOpenedElsewhere)
            isOpenedElsewhere = co_await OnPool([folder = Env::DataPathAccountDbs()] {
                return std::ranges::any_of(FindMarkers(folder), IsFromAnotherRun);
            });
    }

    static Members& Get() {
        if (!Instance())
            CreateAllCollections();
        return *Instance();
    }

    /// Returns the pointer to the members. They aren't destroyed when the process ends, because Qt has already
    /// destroyed some of its own objects then.
    static Members*& Instance() {
        static Members* instance = nullptr;
        return instance;
    }
};

void Dbs::CreateAllCollections() {
    if (Members::Instance())
        qFatal("A database was used before it is made; see the order in Dbs.cpp");
    Members::Instance() = new Members;
    Members::Instance()->AddAll();
}

void Dbs::Close() {
    delete std::exchange(Members::Instance(), nullptr);
}

Event<> Dbs::LoadCompleted;
Event<> Dbs::SaveErrorChanged;

bool Dbs::Loaded() {
    return Members::Get().loaded;
}

bool Dbs::IsSaving() {
    return Members::Get().saveMutex.IsLocked();
}

bool Dbs::HasChanged() {
    const Members& members = Members::Get();
    return std::ranges::any_of(members.GetInOrder(&MemberOrder::saved), [&](const Member* member) {
        // If another run of the program has opened the catalogue, this run can't save the account's record any more.
        // Ignore changes of this record. The program makes some whenever it quits, so the user would always be warned
        // of unsaved changes.
        const bool isOutdated = members.isOpenedElsewhere && member->root == &Dbs::Admin();
        return !isOutdated && member->root->FileLoaded() && member->root->DiskDirty();
    });
}

const QString& Dbs::GetErrorOfLastSave() {
    return Members::Get().saveError;
}

Task<LoadResult> Dbs::UnpersistFromFileAsync() {
    Members& members = Members::Get();
    const auto order = members.GetInOrder(&MemberOrder::loaded);
    co_await PersistableRootObject::RecoverInterruptedSave(Members::GetSalesAndStatements());
    // Read all files in parallel, but apply the results one after the other. Later collections link to records of
    // earlier ones.
    std::vector<Task<std::shared_ptr<PersistableRootObject::ReadResult>>> tasks;
    for (const Member* member : order)
        tasks.push_back(member->root->ReadFiles());
    std::vector<std::shared_ptr<PersistableRootObject::ReadResult>> results;
    for (auto& task : tasks)
        results.push_back(co_await std::move(task));
    if (std::ranges::any_of(results, &PersistableRootObject::IsUnreadable))
        co_return LoadResult::Unreadable;
    for (size_t i = 0; i < order.size(); ++i)
        co_await order[i]->root->ApplyReadResult(results[i]);
    co_await Sales().RemoveSalesWithoutStatementAndViceVersa();
    co_await members.MarkAsOpened();
    members.loaded = true;
    LoadCompleted();
    // An older version of the program may have written the settings and the account's record. Mark both as changed, so
    // that the next save writes them in the current format. Their `loaded` number is 0, because Env::Start loads them
    // and not this function.
    for (const Member* member : members.GetInOrder(&MemberOrder::saved))
        if (member->order.loaded == 0)
            member->root->NotifyChanged();
    co_return LoadResult::Loaded;
}

Task<bool> Dbs::PersistToFileAsync() {
    if (HasChanged())
        co_await Members::Get().CheckOpenedElsewhereAsync();
    // Copy the data of all members without a co_await in between. Otherwise, new records could be added meanwhile, and
    // one file could refer to a record that is missing in another file.
    const quint64 requestedSaves = Members::Get().requestedSaves;
    const auto salesAndStatements = Members::GetSalesAndStatements();
    const QStringList markers = FilesOfUnsavedRecords::TakeMarkersToDeleteAfterSave();
    std::vector<std::vector<PersistableRootObject::PendingSave>> groups;
    for (const Member* member : Members::Get().GetMembersToSave()) {
        if (!std::ranges::count(salesAndStatements, member->root))
            groups.push_back({{member->root, member->root->BeginSave()}});
        else if (member->root == salesAndStatements.front())
            groups.push_back({{salesAndStatements[0], salesAndStatements[0]->BeginSave()},
                              {salesAndStatements[1], salesAndStatements[1]->BeginSave()}});
    }
    bool written = false;
    for (auto& group : groups)
        written |= co_await PersistableRootObject::FinishSave(std::move(group));
    QString error = Members::Get().isOpenedElsewhere ? Env::rsc(Phrase::CatalogueOpenedElsewhere) : QString();
    for (const Member* member : Members::Get().GetMembersToSave())
        if (error.isEmpty())
            error = member->root->GetErrorOfLastSave();
    if (error.isEmpty()) {
        Members::Get().finishedSaves = requestedSaves;
        if (!markers.isEmpty())
            co_await OnPool([markers] { std::ranges::for_each(markers, Img::DeleteIfExists); });
    }
    if (std::exchange(Members::Get().saveError, error).isEmpty() != error.isEmpty())
        SaveErrorChanged();
    co_return written;
}

Task<> Dbs::PersistIfDirtyAsync(bool wait) {
    if (wait || !IsSaving())
        co_await SaveAsync();
}

Task<bool> Dbs::SaveAsync() {
    Members& members = Members::Get();
    const quint64 ownRequest = ++members.requestedSaves;
    const auto lock = co_await members.saveMutex.LockAsync();
    // While this call was waiting for the lock, another save may have written its changes, too. Then no further save is
    // needed.
    if (members.finishedSaves < ownRequest)
        co_await SaveNow();
    co_return members.finishedSaves >= ownRequest;
}

Task<> Dbs::SaveNow() {
    const qint64 start = Clock::Current().MonotonicMs();
    std::exception_ptr failure;
    try {
        // Back up only files that this run could load. If a file is damaged, the user needs the older backups.
        if (Loaded() && !Members::Get().isOpenedElsewhere)
            co_await Backup().BackupIfNeeded();
        if (co_await PersistToFileAsync())
            Env::Platform().Log(QStringLiteral("Saved in %1 ms").arg(Clock::Current().MonotonicMs() - start));
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure)
        VL::ReportAppEvent(AppEvent::SaveFailed, failure);
}

Task<QString> Dbs::DeleteAll() {
    QString error;
    std::exception_ptr failure;
    try {
        // Keep this lock, so that nothing is saved until everything is deleted. The program also waits for this lock
        // before it quits.
        const auto lock = co_await Members::Get().saveMutex.LockAsync();
        Macros::CancelAll();
        // Give the operations time to stop.
        co_await Delay(2000);
        for (const Member* member : Members::Get().GetInOrder(&MemberOrder::deleted))
            member->clear();
        if (const QStringList remainingPaths = co_await Env::DeleteDataPathRecursive(false); !remainingPaths.isEmpty())
            error = Env::rsc(Phrase::LocalDataRemains, remainingPaths.join(QStringLiteral(", ")));
        Env::CreateDataFoldersIfNotExists();
        co_await Members::Get().MarkAsOpened();
    } catch (...) {
        failure = std::current_exception();
        error = GetMessage(failure);
    }
    if (!error.isEmpty())
        VL::ReportAppEvent(AppEvent::DeleteAllFailed, failure, error);
    co_return error;
}

Task<> Dbs::DeleteAllV2() {
    if (const QStringList remainingPaths = co_await Env::DeleteDataPathRecursive(true); !remainingPaths.isEmpty())
        VL::ReportAppEvent(AppEvent::DeleteOldLayoutFailed, nullptr, remainingPaths.join('\n'));
}

} // namespace Velmora
