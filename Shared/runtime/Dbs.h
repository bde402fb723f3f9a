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

/// Everything that the program keeps of the open account, each kind under its own name: `Dbs::Assets()`.
///
/// The members are made together on first use, in the order of the table in Dbs.cpp: add a new one there. None of their
/// constructors may touch the disk, since the account is chosen later. Main thread only.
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

    /// Whether the account's records are there. Until then no background operation starts.
    static bool Loaded();

    /// Raised once the account's records are there.
    static Event<> LoadCompleted;

    /// Reads the account's databases, all but the settings and the account record, which the start-up reads itself.
    /// Unreadable: no copy of some database could be read. Then nothing is taken over, nothing will be written, and the
    /// program must not go on.
    static Task<LoadResult> UnpersistFromFileAsync();

    /// Writes every database that has changed. True when at least one was written. Use PersistIfDirtyAsync, which keeps
    /// saves apart.
    static Task<bool> PersistToFileAsync();

    /// Saves what has changed, and backs the files up first when that is due. While another save runs, it returns at
    /// once; with `wait` it ends when the changes so far are saved too. Never fails: what cannot be written stays
    /// marked for the next save, and SaveError tells why.
    static Task<> PersistIfDirtyAsync(bool wait);

    /// For a step that rests on what has changed so far: ends when that is on the disk. Those who wait share one save.
    /// False when it can't be written.
    static Task<bool> SaveAsync();

    static bool IsSaving();

    /// Whether anything has changed since the latest save began.
    static bool HasChanged();

    /// Why the user's latest changes are not on the disk, in the system's words. Empty while all is well.
    static const QString& SaveError();

    /// Raised when saves begin to fail, and when everything is saved again.
    static Event<> SaveErrorChanged;

    /// Deletes all that the open account has on this computer, and leaves it like a new one. Returns what to tell the
    /// user when something stayed.
    static Task<QString> DeleteAll();

    /// Deletes the data of the older layout.
    static Task<> DeleteAllV2();

    /// Drops every member, so that the next use starts afresh. For the program's very end and for tests.
    static void Close();

private:
    struct Members;

    template <typename T>
    static T& Get() {
        if (!member_<T>) [[unlikely]]
            CreateMembers();
        return *member_<T>;
    }

    static void CreateMembers();
    static Task<> SaveNow();

    template <typename T>
    static inline T* member_ = nullptr;
};

} // namespace Velmora
