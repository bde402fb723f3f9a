#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "store/Records.h"

#include <QString>

namespace Velmora {

struct FileReplacement;

/// What a file's reading came to.
enum class LoadResult {
    Loaded,
    /// There was no file: the object keeps the defaults it was made with.
    Missing,
    /// There are files, and none could be read. The object stays unloaded, so that nothing is written over them.
    Unreadable,
};

/// An object that lives in a file of its own: a current one, the one before it, and a new one while it is written.
///
/// Main thread only. Saving takes a snapshot there, in no time worth naming, and does the rest on the pool.
class PersistableRootObject {
public:
    PersistableRootObject() = default;
    virtual ~PersistableRootObject() = default;
    Q_DISABLE_COPY_MOVE(PersistableRootObject)

    /// The folder and the base name of its files.
    virtual QString PathForFile() const;
    virtual QString NameForFile() const = 0;
    virtual PersistID FileFormat() const = 0;

    QString NewPath() const { return GetPathWithSuffix(".db.new"); }

    QString CurPath() const { return GetPathWithSuffix(".db"); }

    QString OldPath() const { return GetPathWithSuffix(".db.old"); }

    /// Names that older versions gave. They are read, never written.
    QString LegacyCurPath() const { return GetPathWithSuffix(".dat"); }

    QString LegacyOldPath() const { return GetPathWithSuffix(".dat.old"); }

    /// Whether it holds changes that its file lacks.
    bool DiskDirty() const { return dirty_; }

    void SetDiskDirty(bool dirty) { dirty_ = dirty; }

    void NotifyChanged() { dirty_ = true; }

    bool FileLoaded() const { return loaded_; }

    /// Writes it if it is loaded and dirty. True when a file was written. A failure is reported, and the object stays
    /// dirty.
    Task<bool> PersistToFile();

    /// Reads the newest of its files that is whole.
    Task<LoadResult> UnpersistFromFile();

    /// After an unreadable file: goes on with what the object holds. The next save keeps that file under another name.
    void ContinueWithoutFile() { loaded_ = dirty_ = keepDamagedFile_ = true; }

    /// Reads this one file into the object, which counts as neither loaded nor dirty through it.
    Task<bool> ReadFromFile(QString path);

    /// The two halves of a save. The first takes the snapshot, so that several objects can be caught at the same moment
    /// and written one by one. It is empty when there is nothing to write.
    using EncodeFunction = std::function<QByteArray()>;
    EncodeFunction BeginSave();

    struct PendingSave {
        PersistableRootObject* root;
        EncodeFunction encode;
    };

    /// Replaces the files of all these or of none: for objects that make no sense without each other.
    static Task<bool> FinishSave(std::vector<PendingSave> saves);

    /// Before these are read: completes or drops such a save of theirs that the program's sudden end has cut short.
    static Task<> RecoverInterruptedSave(std::vector<PersistableRootObject*> roots);

    /// The two halves of a load. The first reads on the pool, any number of objects side by side; the second puts what
    /// it found in force.
    struct ReadResult;
    Task<std::shared_ptr<ReadResult>> ReadFiles();
    Task<LoadResult> ApplyReadResult(std::shared_ptr<ReadResult> readResult);
    static bool IsUnreadable(const std::shared_ptr<ReadResult>& readResult);

    /// Why the latest save failed. Empty when it did not.
    const QString& SaveError() const { return saveError_; }

protected:
    /// What a save writes, taken in one go on the main thread. The function runs on the pool and returns the whole file
    /// as it stands on the disk.
    virtual EncodeFunction MakeEncoder() const = 0;

    /// Runs on the pool and reads the decompressed bytes behind the file's head. It returns what takes the result over
    /// on the main thread. Whatever it throws means that this copy cannot be used.
    using ApplyFunction = std::function<void()>;
    virtual std::function<ApplyFunction(BinaryReader&)> MakeParser() = 0;

    /// Called on the main thread once a file was taken over: the place to link records to those of other collections.
    virtual Task<> OnLoaded();

private:
    QString GetPathWithSuffix(const char* suffix) const;
    FileReplacement GetFileReplacement() const;
    Task<std::shared_ptr<ReadResult>> ReadFirstUsable(QStringList paths);

    bool dirty_ = false;
    bool loaded_ = false;
    /// The current file is damaged: the next save keeps it under another name.
    bool keepDamagedFile_ = false;
    QString saveError_;
};

/// A file of another kind, or of a newer major version.
class PersistIdException : public RecordException {
public:
    PersistIdException(PersistID stored, PersistID expected);

    const PersistID StoredID;
    const PersistID ExpectedID;
};

/// Compresses a record file's bytes as it stands on the disk, and back. Throws RecordException for what is no such
/// file.
QByteArray DeflateFile(QByteArrayView bytes);
QByteArray InflateFile(QByteArrayView file);

/// A part of such a file, and what ends the file behind its last one. Parts can be made side by side and used again.
QByteArray DeflatePiece(QByteArrayView bytes);
inline constexpr QByteArrayView DeflateEnd("\x03\x00", 2);

/// The bytes of a file that holds a single record, as it stands on the disk.
template <Persistable F>
QByteArray EncodeRecordFile(const F& record, PersistID format) {
    BinaryWriter to;
    to.WriteInt32(format.value);
    Persist(to, record);
    return DeflateFile(to.Bytes());
}

/// Reads such bytes. Throws RecordException for what this version can't read.
template <Persistable F>
F ReadRecordFile(QByteArrayView file, PersistID format) {
    const QByteArray bytes = InflateFile(file);
    const PersistID stored = {BinaryReader(bytes, {}).ReadInt32()};
    if (!stored.IsReadableBy(format))
        throw PersistIdException(stored, format);
    BinaryReader from(QByteArrayView(bytes).sliced(sizeof stored.value), stored);
    F record;
    Unpersist(from, record);
    return record;
}

/// A root object that is a single record, such as the settings.
template <Persistable F>
class PersistableRootRecord : public PersistableRootObject {
public:
    const F& Data() const { return data_; }

    /// Changes a few fields and has them saved: `options.Change([&](OptionsFields& f) { f.UILanguage = code; });`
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
