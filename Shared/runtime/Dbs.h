#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "store/PersistableRootObject.h"

namespace Velmora {

class Activities;
class Admin;
class Assets;
class Backup;
class Batches;
class Boards;
class Briefs;
class DeletedUploads;
class History;
class Options;
class Reasons;
class Refs;
class Releases;
class Reviews;
class Rewards;
class Sales;
class Statements;
class Tags;
class Terms;
class UndoHandler;

/// All stored data of the open account. Each kind of record has its own collection:
///
///     const std::shared_ptr<Asset> asset = Dbs::Assets()[id];
///
/// The first call of any function creates all members, in the order of the list in Dbs.cpp. Add new members to that
/// list. Their constructors must not read files, because the account is chosen later. Main thread only.
class Dbs {
public:
    static Velmora::Refs& Refs() { return Get<Velmora::Refs>(); }

    static Velmora::Options& Options() { return Get<Velmora::Options>(); }

    static Velmora::Admin& Admin() { return Get<Velmora::Admin>(); }

    static Velmora::Terms& Terms() { return Get<Velmora::Terms>(); }

    static Velmora::Tags& Tags() { return Get<Velmora::Tags>(); }

    static Velmora::Batches& Batches() { return Get<Velmora::Batches>(); }

    static Velmora::Releases& Releases() { return Get<Velmora::Releases>(); }

    static Velmora::Assets& Assets() { return Get<Velmora::Assets>(); }

    static Velmora::DeletedUploads& DeletedUploads() { return Get<Velmora::DeletedUploads>(); }

    static Velmora::Reviews& Reviews() { return Get<Velmora::Reviews>(); }

    static Velmora::Briefs& Briefs() { return Get<Velmora::Briefs>(); }

    static Velmora::Reasons& Reasons() { return Get<Velmora::Reasons>(); }

    static Velmora::Statements& Statements() { return Get<Velmora::Statements>(); }

    static Velmora::Sales& Sales() { return Get<Velmora::Sales>(); }

    static Velmora::History& History() { return Get<Velmora::History>(); }

    static Velmora::Backup& Backup() { return Get<Velmora::Backup>(); }

    static Velmora::Boards& Boards() { return Get<Velmora::Boards>(); }

    static Velmora::Activities& Activities() { return Get<Velmora::Activities>(); }

    static Velmora::Rewards& Rewards() { return Get<Velmora::Rewards>(); }

    static Velmora::UndoHandler& UndoHandler() { return Get<Velmora::UndoHandler>(); }

    /// True if the account's records are loaded. Before that, the user can't start operations, such as an upload.
    static bool Loaded();

    /// Raised when the account's records have been loaded. So far, nothing listens to it.
    static Event<> LoadCompleted;

    /// Loads the account's databases. The settings and the account record are not among them: Env::Start has already
    /// loaded these. Returns LoadResult::Unreadable if neither a database nor an older copy of it can be read. In that
    /// case, no database is loaded, so that no save can overwrite its file, and the program must end.
    static Task<LoadResult> UnpersistFromFileAsync();

    /// Saves all databases that have changed. Returns true if it has written at least one. Don't call this directly,
    /// but PersistIfDirtyAsync, which never runs two saves at the same time.
    static Task<bool> PersistToFileAsync();

    /// Saves all changes, and makes a backup first if one is due. If another save is running, returns at once. With
    /// `wait`, it returns only after a save that includes all changes made so far. Never throws an exception: the next
    /// save tries again to write what has failed, and GetErrorOfLastSave returns the reason.
    static Task<> PersistIfDirtyAsync(bool wait);

    /// Saves all changes made so far, and returns when they are on the disk. Call this before a step that relies on
    /// them. Calls at the same time share one save. Returns false if the changes couldn't be written.
    static Task<bool> SaveAsync();

    /// True while a save or DeleteAll is running.
    static bool IsSaving();

    /// True if there are changes that aren't part of the last save.
    static bool HasChanged();

    /// Returns the reason why the last save has failed. Empty if it has succeeded.
    static const QString& GetErrorOfLastSave();

    /// Raised when a save fails after a successful one, and when saving succeeds again.
    static Event<> SaveErrorChanged;

    /// Deletes all data of the open account from this computer, so that it looks like a new account. Returns a message
    /// for the user if some data couldn't be deleted.
    static Task<QString> DeleteAll();

    /// Deletes the data that an older version of the program has left in a folder of its own.
    static Task<> DeleteAllV2();

    /// Destroys all members. The next use creates new ones. Only tests call this.
    static void Close();

private:
    struct Members;

    template <typename T>
    static T& Get() {
        if (!member_<T>) [[unlikely]]
            CreateAllCollections();
        return *member_<T>;
    }

    static void CreateAllCollections();
    static Task<> SaveNow();

    template <typename T>
    static inline T* member_ = nullptr;
};

} // namespace Velmora
