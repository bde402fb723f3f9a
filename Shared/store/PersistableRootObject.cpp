#include "store/PersistableRootObject.h"

#include "base/HugePages.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "store/DbsFolderReport.h"
#include "store/RootFiles.h"

#include <QFile>
#include <libdeflate.h>

#include <zlib.h>

namespace Velmora {

struct PersistableRootObject::ReadResult {
    LoadResult result = LoadResult::Missing;
    ApplyFunction apply;
    /// True if an older major version has written the file. The object is then saved again in the current format.
    bool outdated = false;
    /// True if the latest file (CurPath) exists, but can't be read completely. The data may then come from an older
    /// copy.
    bool currentDamaged = false;
};

namespace {

using ApplyFunction = std::function<void()>;
using ParseFunction = std::function<ApplyFunction(BinaryReader&)>;

void ThrowIfWrongTypeOrVersion(PersistID stored, PersistID expected) {
    if (!stored.IsFileReadableByProgram(expected))
        throw PersistIdException(stored, expected);
}

void ReportUnreadable(const QString& path, const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const PersistIdException& e) {
        VL::ReportAppEvent(AppEvent::WrongFileFormat, failure,
                           QStringLiteral("%1 holds %2 instead of %3")
                               .arg(path)
                               .arg(e.StoredID.value, 0, 16)
                               .arg(e.ExpectedID.value, 0, 16));
    } catch (...) {
        VL::ReportAppEvent(AppEvent::FileUnreadable, failure, path);
    }
}

bool IsFromNewerVersion(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const PersistIdException& e) {
        return e.StoredID.FileID() == e.ExpectedID.FileID();
    } catch (...) {
        return false;
    }
}

} // namespace

PersistIdException::PersistIdException(PersistID stored, PersistID expected)
    : RecordException(QStringLiteral("The file is of another kind or comes from a newer version")),
      StoredID(stored),
      ExpectedID(expected) {}

QString PersistableRootObject::PathForFile() const {
    return Env::DataPathAccountDbs();
}

QString PersistableRootObject::GetPathWithSuffix(const char* suffix) const {
    return PathForFile() + '/' + NameForFile() + suffix;
}

Task<> PersistableRootObject::OnLoaded() {
    co_return;
}

auto PersistableRootObject::BeginSave() -> EncodeFunction {
    if (!loaded_ || !dirty_)
        return {};
    dirty_ = false;
    return MakeEncoder();
}

FileReplacement PersistableRootObject::GetPathsForSave() const {
    return {NewPath(), CurPath(), OldPath(), keepDamagedFile_};
}

Task<bool> PersistableRootObject::FinishSave(std::vector<PendingSave> saves) {
    std::erase_if(saves, [](const PendingSave& save) { return !save.encode; });
    if (saves.empty())
        co_return false;
    std::vector<FileReplacement> files;
    std::vector<EncodeFunction> encoders;
    for (PendingSave& save : saves) {
        Env::Platform().Log("Saving " + save.root->NameForFile());
        files.push_back(save.root->GetPathsForSave());
        encoders.push_back(std::exchange(save.encode, {}));
    }
    std::exception_ptr failure;
    try {
        co_await OnPool([files, encoders = std::move(encoders)]() mutable {
            QByteArrayList contents;
            // Each function owns a snapshot of an object. With std::exchange, both are destroyed here, right after the
            // call. The snapshot may be the last owner of many old records, and freeing those takes too long for the
            // main thread.
            for (EncodeFunction& encode : encoders)
                contents << std::exchange(encode, {})();
            FileReplacement::WriteAllOrNone(files, contents);
        });
    } catch (...) {
        failure = std::current_exception();
    }
    // The program tries to save every second. Report only the first failure, for example of a full disk.
    if (failure && saves.front().root->saveError_.isEmpty())
        VL::ReportAppEvent(AppEvent::FileNotWritten, failure, files.front().curPath);
    for (const PendingSave& save : saves) {
        save.root->saveError_ = GetMessage(failure);
        if (failure)
            save.root->dirty_ = true;
        else
            save.root->keepDamagedFile_ = false;
    }
    co_return !failure;
}

Task<> PersistableRootObject::RecoverInterruptedSave(std::vector<PersistableRootObject*> roots) {
    std::vector<FileReplacement> files;
    for (const auto* root : roots)
        files.push_back(root->GetPathsForSave());
    if (std::ranges::any_of(files, [](const FileReplacement& file) { return QFile::exists(file.newPath); }))
        co_await OnPool([files] { FileReplacement::RecoverInterruptedWrite(files, IsCompleteRecordFile); });
}

Task<bool> PersistableRootObject::PersistToFile() {
    return FinishSave({{this, BeginSave()}});
}

auto PersistableRootObject::ReadFiles() -> Task<std::shared_ptr<ReadResult>> {
    return ReadFirstUsable({CurPath(), OldPath(), LegacyCurPath(), LegacyOldPath()});
}

auto PersistableRootObject::ReadFirstUsable(QStringList paths) -> Task<std::shared_ptr<ReadResult>> {
    const auto readResult = co_await OnPool([paths, expected = FileFormat(), parse = MakeParser()] {
        auto found = std::make_shared<ReadResult>();
        for (const QString& path : paths) {
            if (!QFile::exists(path))
                continue;
            try {
                const QByteArray bytes = InflateFile(ReadWholeFile(path));
                BinaryReader head(bytes, {});
                const PersistID stored = {head.ReadInt32()};
                ThrowIfWrongTypeOrVersion(stored, expected);
                ReadContext context;
                BinaryReader from(QByteArrayView(bytes).sliced(head.Position()), stored, &context);
                found->apply = parse(from);
                found->currentDamaged |= context.damaged && path == paths.first();
                found->outdated = stored.MajorVersion() < expected.MajorVersion();
                found->result = LoadResult::Loaded;
                return found;
            } catch (...) {
                ReportUnreadable(path, std::current_exception());
                found->result = LoadResult::Unreadable;
                found->currentDamaged |= path == paths.first();
                // If a newer version of the program has written the file, don't try an older copy. The copy lacks
                // everything that the newer version has stored since.
                if (IsFromNewerVersion(std::current_exception()))
                    return found;
            }
        }
        return found;
    });
    if (readResult->result == LoadResult::Unreadable || readResult->currentDamaged)
        ReportDbsFolderContents();
    co_return readResult;
}

bool PersistableRootObject::IsUnreadable(const std::shared_ptr<ReadResult>& readResult) {
    return readResult->result == LoadResult::Unreadable;
}

Task<LoadResult> PersistableRootObject::ApplyReadResult(std::shared_ptr<ReadResult> readResult) {
    if (readResult->result == LoadResult::Unreadable)
        co_return LoadResult::Unreadable;
    loaded_ = true;
    if (readResult->result == LoadResult::Missing)
        co_return LoadResult::Missing;
    readResult->apply();
    keepDamagedFile_ = readResult->currentDamaged;
    dirty_ |= readResult->outdated || keepDamagedFile_;
    co_await OnLoaded();
    co_return LoadResult::Loaded;
}

Task<LoadResult> PersistableRootObject::UnpersistFromFile() {
    co_return co_await ApplyReadResult(co_await ReadFiles());
}

Task<bool> PersistableRootObject::ReadFromFile(QString path) {
    const auto readResult = co_await ReadFirstUsable({path});
    if (readResult->result != LoadResult::Loaded)
        co_return false;
    readResult->apply();
    co_return true;
}

QByteArray CompressPartOfRecordFile(QByteArrayView bytes) {
    z_stream stream = {};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    // deflateBound doesn't count the bytes with which Z_FULL_FLUSH ends a part.
    constexpr qsizetype FlushMarkerSize = 16;
    QByteArray piece(qsizetype(deflateBound(&stream, bytes.size())) + FlushMarkerSize, Qt::Uninitialized);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = uInt(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(piece.data());
    stream.avail_out = uInt(piece.size());
    deflate(&stream, Z_FULL_FLUSH);
    piece.resize(qsizetype(stream.total_out));
    deflateEnd(&stream);
    return piece;
}

QByteArray DeflateFile(QByteArrayView bytes) {
    return CompressPartOfRecordFile(bytes).append(DeflateEnd);
}

QByteArray InflateFile(QByteArrayView file) {
    // Decompressed data can't be larger than the compressed data by more than this factor.
    constexpr qsizetype MaxGrowth = 1032;
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    // The file doesn't say how large its decompressed content is, so guess it generously. Unused memory costs nothing,
    // but with too little, the decompression has to start again.
    for (qsizetype capacity = file.size() * 12 + 1024;; capacity *= 4) {
        QByteArray bytes(capacity, Qt::Uninitialized);
        AdviseHugePages(bytes.constData(), size_t(capacity));
        size_t written = 0;
        const auto result = libdeflate_deflate_decompress(decompressor.get(), file.data(), file.size(), bytes.data(),
                                                          bytes.size(), &written);
        if (result == LIBDEFLATE_SUCCESS) {
            bytes.resize(qsizetype(written));
            return bytes;
        }
        if (result != LIBDEFLATE_INSUFFICIENT_SPACE || capacity > file.size() * MaxGrowth)
            throw RecordException(QStringLiteral("The file is damaged: it does not decompress"));
    }
}

} // namespace Velmora
