/*
 * Unpacks an archive entry by entry, in the archive's order. Each entry's name and Unix type are
 * checked before anything is created for it, then its folder is made, its data copied in blocks
 * and its executable permission restored. The first failure throws and ends the loop, while the
 * archive and entry handles are released by their owners.
 */
#include "base/Unzip.h"

#include "base/Exception.h"

#include <QDir>
#include <QFile>

#include <memory>
#include <zip.h>

namespace Velmora {

namespace {

// The file type is in the top four bits of the mode: 0100755 & 0170000 gives 0100000, a regular
// file, while a symbolic link gives 0120000.
constexpr quint32 UnixTypeMask = 0170000;
constexpr quint32 UnixFile = 0100000;
constexpr quint32 UnixFolder = 0040000;
constexpr quint32 UnixExecutable = 0100;

/// Returns the type and the permissions that an entry had on a Unix system. Returns 0 if the archive comes from another
/// system.
quint32 GetUnixMode(zip_t* archive, zip_uint64_t index) {
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    const bool known = zip_file_get_external_attributes(archive, index, 0, &system, &attributes) == 0;
    // The mode is in the upper 16 bits: 0x81ED0000 becomes 0x81ED, which is 0100755.
    return known && system == ZIP_OPSYS_UNIX ? attributes >> 16 : 0;
}

// Expects backslashes to be replaced already. Whole parts are compared, so "a..b/c" passes and
// "a/../c" doesn't.
bool IsInsideFolder(const QString& name) {
    // On some systems, a name with a colon leads to another drive or into another file.
    return !name.startsWith('/') && !name.contains(':') && !name.split('/').contains("..");
}

void ExtractEntry(zip_t* archive, zip_uint64_t index, QFile& file) {
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> entry(zip_fopen_index(archive, index, 0), &zip_fclose);
    if (!entry)
        throw Exception(QString::fromUtf8(zip_strerror(archive)));
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate))
        throw Exception(file.errorString());
    QByteArray buffer(256 * 1024, Qt::Uninitialized);
    zip_int64_t count = 0;
    while ((count = zip_fread(entry.get(), buffer.data(), buffer.size())) > 0)
        if (file.write(buffer.constData(), count) != count)
            throw Exception(GetWriteError(file));
    // The loop ends on 0 at the end of the data as well as on a negative count, which means a read
    // error.
    if (count < 0)
        throw Exception(QString::fromUtf8(zip_file_strerror(entry.get())));
    // QFile buffers writes, so a full disk may not show until here.
    if (!file.flush())
        throw Exception(GetWriteError(file));
}

} // namespace

void Unzip(const QString& path, const QString& folder) {
    int error = 0;
    const std::unique_ptr<zip_t, decltype(&zip_discard)> archive(
        zip_open(QFile::encodeName(path).constData(), ZIP_RDONLY, &error), &zip_discard);
    if (!archive)
        throw Exception(QStringLiteral("%1 is no readable ZIP archive (%2)").arg(path).arg(error));

    const auto entries = zip_get_num_entries(archive.get(), 0);
    for (zip_int64_t i = 0; i < entries; ++i) {
        const auto name = QString::fromUtf8(zip_get_name(archive.get(), i, ZIP_FL_ENC_GUESS)).replace('\\', '/');
        const auto mode = GetUnixMode(archive.get(), i);
        const auto type = mode & UnixTypeMask;
        // Type 0 passes, as archives from other systems carry no Unix mode. A name that can't be
        // read comes out empty and is refused.
        if (name.isEmpty() || !IsInsideFolder(name) || (type && type != UnixFile && type != UnixFolder))
            throw Exception(QStringLiteral("%1 has an entry that is not allowed: %2").arg(path, name));

        const QString target = folder + '/' + name;
        // For "a/b/" this makes a/b, for "a/b.txt" just a, so files work without a folder entry of
        // their own.
        if (!QDir().mkpath(name.endsWith('/') ? target : QFileInfo(target).path()))
            throw Exception(QStringLiteral("The folder of %1 cannot be made").arg(target));
        if (name.endsWith('/'))
            continue;
        QFile file(target);
        ExtractEntry(archive.get(), i, file);
        if (mode & UnixExecutable)
            file.setPermissions(file.permissions() | QFile::ExeOwner | QFile::ExeGroup | QFile::ExeOther);
    }
}

} // namespace Velmora
