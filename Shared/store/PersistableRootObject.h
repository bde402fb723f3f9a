#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "store/Records.h"

#include <QString>

namespace Velmora {

struct FileReplacement;

/// The result of loading an object from its files.
enum class LoadResult {
    Loaded,
    /// There is no file yet. The object keeps its default values.
    Missing,
    /// Files exist, but none of them can be read. The object stays unloaded, so that no save overwrites these files.
    Unreadable,
};

/// An object with files of its own, such as the settings or a collection of records. The current file has the extension
/// `.db`, and the one before it `.db.old`. A save writes `.db.new` first and then renames it.
///
/// A save creates no folder. The folders are created when an account is opened, so a test that saves must call
/// Env::Init or Env::Start first.
///
/// Call all functions on the main thread. A save only takes a snapshot there, which is very fast, and does the rest on
/// the pool.
class PersistableRootObject {
public:
    PersistableRootObject() = default;
    virtual ~PersistableRootObject() = default;
    Q_DISABLE_COPY_MOVE(PersistableRootObject)

    /// Returns the folder of the files.
    virtual QString PathForFile() const;
    /// Returns the name of the files without their extension.
    virtual QString NameForFile() const = 0;
    /// Returns what kind of file this is, and the current version of its format.
    virtual PersistID FileFormat() const = 0;

    QString NewPath() const { return GetPathWithSuffix(".db.new"); }

    QString CurPath() const { return GetPathWithSuffix(".db"); }

    QString OldPath() const { return GetPathWithSuffix(".db.old"); }

    /// Older versions of the program wrote files with these names. They are read if there is no newer file, but never
    /// written.
    QString LegacyCurPath() const { return GetPathWithSuffix(".dat"); }

    QString LegacyOldPath() const { return GetPathWithSuffix(".dat.old"); }

    /// True if the object has changes that aren't saved yet.
    bool DiskDirty() const { return dirty_; }

    void SetDiskDirty(bool dirty) { dirty_ = dirty; }

    void NotifyChanged() { dirty_ = true; }

    bool FileLoaded() const { return loaded_; }

    /// Saves the object if it is loaded and has unsaved changes. Returns true if a file was written. A failure is
    /// reported, and the changes still count as unsaved.
    Task<bool> PersistToFile();

    /// Loads the object from the newest file that can be read.
    Task<LoadResult> UnpersistFromFile();

    /// After LoadResult::Unreadable, continues with the values that the object has. The next save keeps the unreadable
    /// file under another name.
    void ContinueWithoutFile() { loaded_ = dirty_ = keepDamagedFile_ = true; }

    /// Reads a single file into the object. This doesn't mark the object as loaded, so it won't be saved. Returns false
    /// if the file can't be read.
    Task<bool> ReadFromFile(QString path);

    using EncodeFunction = std::function<QByteArray()>;
    /// BeginSave and FinishSave are the two halves of a save. BeginSave takes a snapshot of the object and returns a
    /// function that encodes it. So the program can take snapshots of several objects at the same moment, and write
    /// them one after the other. If there is nothing to save, the returned function is empty.
    EncodeFunction BeginSave();

    /// The snapshot of an object, which still has to be written to its file.
    struct PendingSave {
        PersistableRootObject* root;
        EncodeFunction encode;
    };

    /// Writes the files of all these objects or of none. Use it for objects that depend on each other, such as
    /// statements and their sales. Returns true if files were written.
    static Task<bool> FinishSave(std::vector<PendingSave> saves);

    /// If the program was killed during FinishSave, only some of these objects may have their new files. Completes or
    /// discards such a save. Call this before the objects are loaded.
    static Task<> RecoverInterruptedSave(std::vector<PersistableRootObject*> roots);

    struct ReadResult;
    /// ReadFiles and ApplyReadResult are the two halves of a load. ReadFiles does its work on the pool, so several
    /// objects can be read in parallel. ApplyReadResult puts the result into the object.
    Task<std::shared_ptr<ReadResult>> ReadFiles();
    Task<LoadResult> ApplyReadResult(std::shared_ptr<ReadResult> readResult);
    /// True if files exist, but none of them can be read.
    static bool IsUnreadable(const std::shared_ptr<ReadResult>& readResult);

    /// Returns why the latest save failed. Empty if it succeeded.
    const QString& GetErrorOfLastSave() const { return saveError_; }

protected:
    /// Takes a snapshot of the object on the main thread. Returns a function that encodes the snapshot as the complete
    /// content of the file. That function runs on the pool.
    virtual EncodeFunction MakeEncoder() const = 0;

    using ApplyFunction = std::function<void()>;
    /// Returns a function that parses the decompressed file on a pool thread. The reader starts behind the format
    /// number. The parser returns another function, which puts the parsed data into the object on the main thread. If
    /// the parser throws an exception, the file counts as unreadable, and an older one is tried.
    virtual std::function<ApplyFunction(BinaryReader&)> MakeParser() = 0;

    /// Called on the main thread after a file has been loaded. A collection can override it to link its records to
    /// those of other collections.
    virtual Task<> OnLoaded();

private:
    QString GetPathWithSuffix(const char* suffix) const;
    FileReplacement GetPathsForSave() const;
    Task<std::shared_ptr<ReadResult>> ReadFirstUsable(QStringList paths);

    /// True if the object has unsaved changes.
    bool dirty_ = false;
    bool loaded_ = false;
    /// True if the current file is damaged. The next save keeps that file under another name.
    bool keepDamagedFile_ = false;
    QString saveError_;
};

/// Thrown for a file that belongs to another kind of object, or that has a newer major version.
class PersistIdException : public RecordException {
public:
    PersistIdException(PersistID stored, PersistID expected);

    const PersistID StoredID;
    const PersistID ExpectedID;
};

/// DeflateFile compresses the content of a record file, and InflateFile decompresses it. InflateFile throws
/// RecordException if the file is damaged.
QByteArray DeflateFile(QByteArrayView bytes);
QByteArray InflateFile(QByteArrayView file);

/// Compresses a part of a record file. The compressed parts, followed by DeflateEnd, are a valid file. So parts can be
/// compressed in parallel, and kept for the next save.
QByteArray CompressPartOfRecordFile(QByteArrayView bytes);
inline constexpr QByteArrayView DeflateEnd("\x03\x00", 2);

/// Returns the content of a file with a single record, already compressed.
template <Persistable F>
QByteArray EncodeRecordFile(const F& record, PersistID format) {
    BinaryWriter to;
    to.WriteInt32(format.value);
    Persist(to, record);
    return DeflateFile(to.Bytes());
}

/// Reads the content of a file with a single record. Throws RecordException if the file is damaged or this version of
/// the program can't read its format.
template <Persistable F>
F ReadRecordFile(QByteArrayView file, PersistID format) {
    const QByteArray bytes = InflateFile(file);
    const PersistID stored = {BinaryReader(bytes, {}).ReadInt32()};
    if (!stored.IsFileReadableByProgram(format))
        throw PersistIdException(stored, format);
    BinaryReader from(QByteArrayView(bytes).sliced(sizeof stored.value), stored);
    F record;
    Unpersist(from, record);
    return record;
}

/// A root object that consists of a single record, such as the settings.
template <Persistable F>
class PersistableRootRecord : public PersistableRootObject {
public:
    const F& Data() const { return data_; }

    /// Changes some fields and marks the object as unsaved:
    ///
    ///     options.Change([&](OptionsFields& f) { f.UILanguage = code; });
    template <typename Edit>
    void Change(Edit edit) {
        edit(data_);
        NotifyChanged();
    }

protected:
    EncodeFunction MakeEncoder() const override {
        return [id = FileFormat(), data = data_] { return EncodeRecordFile(data, id); };
    }

    std::function<ApplyFunction(BinaryReader&)> MakeParser() override {
        return [this](BinaryReader& from) -> ApplyFunction {
            auto read = std::make_shared<F>();
            Unpersist(from, *read);
            return [this, read] { data_ = std::move(*read); };
        };
    }

    F data_;
};

} // namespace Velmora
