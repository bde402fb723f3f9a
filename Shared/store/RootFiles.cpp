#include "store/RootFiles.h"

#include "base/Exception.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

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

[[noreturn]] void ThrowFor(const QFile& file) {
    throw Exception(file.fileName() + ": " + file.errorString());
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

/// Makes renamed files last through a power cut.
void SyncFolder(const QString& folder) {
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return;
    ::fsync(handle);
    ::close(handle);
}

void WriteAndSync(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        ThrowFor(file);
    if (file.write(bytes) == bytes.size() && ::fsync(file.handle()) == 0)
        return;
    const QString reason = file.error() == QFile::NoError ? qt_error_string() : file.errorString();
    file.remove();
    throw Exception(path + ": " + reason);
}

} // namespace

QByteArray ReadFileWhole(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        ThrowFor(file);
    QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        ThrowFor(file);
    return bytes;
}

void FileReplacement::Write(const QByteArray& bytes, bool keepCurrent) const {
    const QString folder = QFileInfo(curPath).path();
    QDir().mkpath(folder);
    WriteAndSync(newPath, bytes);
    try {
        if (QFile::exists(curPath)) {
            if (!keepCurrent)
                fs::remove(Native(oldPath));
            LinkOrMove(curPath, keepCurrent ? FreeName(curPath + ".damaged") : oldPath);
        }
        fs::rename(Native(newPath), Native(curPath));
    } catch (const fs::filesystem_error& e) {
        throw Exception(curPath + ": " + QString::fromStdString(e.code().message()));
    }
    SyncFolder(folder);
}

} // namespace Velmora
