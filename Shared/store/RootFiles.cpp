#include "store/RootFiles.h"

#include "base/Exception.h"
#include "base/HugePages.h"
#include "store/PersistableRootObject.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <fcntl.h>
#include <filesystem>
#include <system_error>
#include <unistd.h>

namespace Velmora {

namespace {

namespace fs = std::filesystem;

fs::path ToNativePath(const QString& path) {
    return QFile::encodeName(path).toStdString();
}

[[noreturn]] void ThrowFileError(const QFileDevice& file) {
    throw Exception(file.fileName() + ": " + GetWriteError(file));
}

/// Keeps the file at `path` under the name `to`, because the caller is about to replace it. Makes a hard link, so that
/// there is always a file at `path`. If the file system has no hard links, moves the file.
void LinkOrMove(const QString& path, const QString& to) {
    std::error_code failure;
    fs::create_hard_link(ToNativePath(path), ToNativePath(to), failure);
    if (failure)
        fs::rename(ToNativePath(path), ToNativePath(to));
}

QString FindFreeName(const QString& preferred) {
    QString name = preferred;
    for (int i = 2; QFile::exists(name); ++i)
        name = preferred + QString::number(i);
    return name;
}

void WriteAndFlush(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        ThrowFileError(file);
    if (file.write(bytes) == bytes.size() && ::fsync(file.handle()) == 0)
        return;
    const QString reason = GetWriteError(file);
    file.remove();
    throw Exception(path + ": " + reason);
}

void ReplaceCurrentFile(const FileReplacement& file) {
    try {
        if (QFile::exists(file.curPath)) {
            if (!file.keepDamaged)
                fs::remove(ToNativePath(file.oldPath));
            LinkOrMove(file.curPath, file.keepDamaged ? FindFreeName(file.curPath + ".damaged") : file.oldPath);
        }
        fs::rename(ToNativePath(file.newPath), ToNativePath(file.curPath));
    } catch (const fs::filesystem_error& e) {
        throw Exception(file.curPath + ": " + QString::fromStdString(e.code().message()));
    }
    FlushFolderToDisk(QFileInfo(file.curPath).path());
}

/// Deletes the new files, beginning with the last. The program may be killed meanwhile, and RecoverInterruptedWrite
/// takes a missing first file as a sign that the files were already being replaced.
void DeleteNewFiles(const std::vector<FileReplacement>& files) {
    for (auto file = files.rbegin(); file != files.rend(); ++file)
        QFile::remove(file->newPath);
}

} // namespace

QByteArray ReadWholeFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        ThrowFileError(file);
    QByteArray bytes(file.size(), Qt::Uninitialized);
    AdviseHugePages(bytes.constData(), size_t(bytes.size()));
    bytes.truncate(file.read(bytes.data(), bytes.size()));
    if (file.error() != QFile::NoError)
        ThrowFileError(file);
    return bytes;
}

bool IsCompleteRecordFile(const QString& path) {
    try {
        InflateFile(ReadWholeFile(path));
        return true;
    } catch (const Exception&) {
        return false;
    }
}

bool HasNewerFormat(const QString& path, PersistID ownFormat) {
    try {
        const QByteArray bytes = InflateFile(ReadWholeFile(path));
        const PersistID stored = {BinaryReader(bytes, {}).ReadInt32()};
        return stored.FileID() == ownFormat.FileID() && stored.MajorVersion() > ownFormat.MajorVersion();
    } catch (const Exception&) {
        return false;
    }
}

void WriteFileAtomically(const QString& path, const QByteArray& bytes) {
    QSaveFile file(path);
    // Check `write` and `flush`, too. On a full disk, `commit` alone would accept an incomplete file.
    if (!file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush() || !file.commit())
        ThrowFileError(file);
}

void FlushFolderToDisk(const QString& folder) {
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return;
    ::fsync(handle);
    ::close(handle);
}

void FileReplacement::WriteAllOrNone(const std::vector<FileReplacement>& files, const QByteArrayList& contents) {
    try {
        for (size_t i = 0; i < files.size(); ++i)
            WriteAndFlush(files[i].newPath, contents[qsizetype(i)]);
        ReplaceCurrentFile(files.front());
    } catch (const Exception&) {
        DeleteNewFiles(files);
        throw;
    }
    std::for_each(files.begin() + 1, files.end(), ReplaceCurrentFile);
}

void FileReplacement::RecoverInterruptedWrite(const std::vector<FileReplacement>& files,
                                              bool (*isComplete)(const QString&)) {
    if (!QFile::exists(files.front().newPath))
        for (const FileReplacement& file : files)
            if (QFile::exists(file.newPath) && isComplete(file.newPath))
                ReplaceCurrentFile(file);
    DeleteNewFiles(files);
}

} // namespace Velmora
