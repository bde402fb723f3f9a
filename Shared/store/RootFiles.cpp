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

fs::path Native(const QString& path) {
    return QFile::encodeName(path).toStdString();
}

[[noreturn]] void ThrowFor(const QFileDevice& file) {
    throw Exception(file.fileName() + ": " + WriteErrorOf(file));
}

/// Some file systems know no second names; there the file is moved.
void LinkOrMove(const QString& path, const QString& to) {
    std::error_code failure;
    fs::create_hard_link(Native(path), Native(to), failure);
    if (failure)
        fs::rename(Native(path), Native(to));
}

QString FreeName(const QString& wanted) {
    QString name = wanted;
    for (int i = 2; QFile::exists(name); ++i)
        name = wanted + QString::number(i);
    return name;
}

void WriteAndSync(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        ThrowFor(file);
    if (file.write(bytes) == bytes.size() && ::fsync(file.handle()) == 0)
        return;
    const QString reason = WriteErrorOf(file);
    file.remove();
    throw Exception(path + ": " + reason);
}

void PutInPlace(const FileReplacement& file) {
    try {
        if (QFile::exists(file.curPath)) {
            if (!file.keepCurrent)
                fs::remove(Native(file.oldPath));
            LinkOrMove(file.curPath, file.keepCurrent ? FreeName(file.curPath + ".damaged") : file.oldPath);
        }
        fs::rename(Native(file.newPath), Native(file.curPath));
    } catch (const fs::filesystem_error& e) {
        throw Exception(file.curPath + ": " + QString::fromStdString(e.code().message()));
    }
    SyncFolder(QFileInfo(file.curPath).path());
}

/// The first goes last: its absence says that it has taken its place.
void DropNew(const std::vector<FileReplacement>& files) {
    for (auto file = files.rbegin(); file != files.rend(); ++file)
        QFile::remove(file->newPath);
}

} // namespace

QByteArray ReadFileWhole(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        ThrowFor(file);
    QByteArray bytes(file.size(), Qt::Uninitialized);
    ExpectFilling(bytes.constData(), size_t(bytes.size()));
    bytes.truncate(file.read(bytes.data(), bytes.size()));
    if (file.error() != QFile::NoError)
        ThrowFor(file);
    return bytes;
}

bool IsWholeRecordFile(const QString& path) {
    try {
        InflateFile(ReadFileWhole(path));
        return true;
    } catch (const Exception&) {
        return false;
    }
}

bool IsOfNewerFormat(const QString& path, PersistID own) {
    try {
        const QByteArray bytes = InflateFile(ReadFileWhole(path));
        const PersistID stored = {BinaryReader(bytes, {}).ReadInt32()};
        return stored.FileID() == own.FileID() && stored.MajorVersion() > own.MajorVersion();
    } catch (const Exception&) {
        return false;
    }
}

void WriteFileWhole(const QString& path, const QByteArray& bytes) {
    QSaveFile file(path);
    // On a full disk a commit alone would take half the bytes for all of them.
    if (!file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush() || !file.commit())
        ThrowFor(file);
}

void SyncFolder(const QString& folder) {
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return;
    ::fsync(handle);
    ::close(handle);
}

void FileReplacement::WriteTogether(const std::vector<FileReplacement>& files, const QByteArrayList& contents) {
    try {
        for (size_t i = 0; i < files.size(); ++i)
            WriteAndSync(files[i].newPath, contents[qsizetype(i)]);
        PutInPlace(files.front());
    } catch (const Exception&) {
        DropNew(files);
        throw;
    }
    std::for_each(files.begin() + 1, files.end(), PutInPlace);
}

void FileReplacement::Settle(const std::vector<FileReplacement>& files, bool (*isWhole)(const QString&)) {
    if (!QFile::exists(files.front().newPath))
        for (const FileReplacement& file : files)
            if (QFile::exists(file.newPath) && isWhole(file.newPath))
                PutInPlace(file);
    DropNew(files);
}

} // namespace Velmora
