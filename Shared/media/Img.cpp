#include "media/Img.h"

#include "base/Task.h"
#include "media/FileKind.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "store/GuidTools.h"

#include <QFile>
#include <QLocale>

#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace Velmora {

namespace {

/// Deletes a file. Returns false if it doesn't exist, and throws Exception if it can't be deleted.
bool DeleteFile(const QString& path) {
    QFile file(path);
    if (!file.exists())
        return false;
    if (!file.remove())
        throw Exception(path + QStringLiteral(": ") + file.errorString());
    return true;
}

/// Copies a file in chunks and checks `stop` before each one. A long video takes so long that the user may quit the
/// program meanwhile.
void CopyBytes(QFile& source, QFile& target, const std::stop_token& stop) {
    constexpr qint64 ChunkSize = 4 << 20;
    for (;;) {
        ThrowIfStopped(stop);
        const QByteArray bytes = source.read(ChunkSize);
        if (source.error() != QFile::NoError)
            throw Exception(source.errorString());
        if (bytes.isEmpty())
            return;
        if (target.write(bytes) != bytes.size())
            throw Exception(GetWriteError(target));
    }
}

} // namespace

void Img::Copy(const QString& from, const QString& to, const std::stop_token& stop) {
    QFile source(from), target(to);
    if (!source.open(QFile::ReadOnly | QFile::Unbuffered))
        throw Exception(source.errorString());
    if (!target.open(QFile::WriteOnly | QFile::Unbuffered))
        throw Exception(target.errorString());
    // Some file systems can make a copy that shares the data of the original. This takes almost no time, even for a
    // long video.
    if (::ioctl(target.handle(), FICLONE, source.handle()) != 0)
        CopyBytes(source, target, stop);
    // Keep the time of the last change. It shows later whether the user has changed the original since. If the disk
    // can't store it, the program must compare the contents.
    target.setFileTime(source.fileTime(QFile::FileModificationTime), QFile::FileModificationTime);
    if (::fsync(target.handle()) != 0)
        throw Exception(GetWriteError(target));
    ThrowIfStopped(stop);
}

QString Img::GetFilePathForImgSize(ImgSize size) {
    return Env::DataPathAccountAssets() + '/' + Enum<ImgSize>::GetName(size).toString();
}

QString Img::GetFilePathForImage(ImgSize size, const QUuid& owner, ImgType type) {
    return GetFilePathForImgSize(size) + '/' + GuidTools::ToBase64(owner) + '.'
           + Enum<ImgType>::GetName(type).toString();
}

bool Img::ImageExists(ImgSize size, const QUuid& owner, ImgType type) {
    return QFile::exists(GetFilePathForImage(size, owner, type));
}

ImgType Img::ImgTypeFromPath(const QString& path) {
    switch (GetFileKind(path)) {
    case FileKind::Tiff:
        return ImgType::tif;
    case FileKind::Vector:
        return ImgType::eps;
    case FileKind::Video:
        return ImgType::mov;
    case FileKind::Pdf:
        return ImgType::pdf;
    default:
        return ImgType::jpg;
    }
}

void Img::DeleteIfExists(const QString& path) {
    try {
        DeleteFile(path);
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::FileNotDeleted, std::current_exception(), path);
    }
}

void Img::Delete(ImgSize size, const QUuid& owner, ImgType type) {
    try {
        if (DeleteFile(GetFilePathForImage(size, owner, type)) && size == ImgSize::Small)
            Env::Platform().InvalidateForAssetID(owner);
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::ImageNotDeleted, std::current_exception(), owner.toString(QUuid::WithoutBraces));
    }
}

void Img::DeleteAll(const QUuid& owner, ImgType type) {
    try {
        for (const auto& [size, name] : EnumMembers<ImgSize>)
            Delete(size, owner, type);
    } catch (const std::exception&) {
        // Delete has already reported the files that can't be deleted. Catch all other exceptions, too, so that the
        // caller can finish deleting the record.
        VL::ReportAppEvent(AppEvent::ImagesNotDeleted, std::current_exception(), owner.toString(QUuid::WithoutBraces));
    }
}

void Img::DeleteAll(const QUuid& owner) {
    for (const auto& [type, name] : EnumMembers<ImgType>)
        DeleteAll(owner, type);
}

void Img::CopyAll(const QUuid& fromRecordID, const QUuid& toRecordID, const std::stop_token& stop) {
    for (const auto& [type, typeName] : EnumMembers<ImgType>)
        for (const auto& [size, sizeName] : EnumMembers<ImgSize>)
            if (const QString source = GetFilePathForImage(size, fromRecordID, type); QFile::exists(source))
                Copy(source, GetFilePathForImage(size, toRecordID, type), stop);
}

void Img::MoveAllFiles(const QUuid& fromRecordID, const QUuid& toRecordID) {
    for (const auto& [type, typeName] : EnumMembers<ImgType>)
        for (const auto& [size, sizeName] : EnumMembers<ImgSize>) {
            const QString source = GetFilePathForImage(size, fromRecordID, type);
            if (!QFile::exists(source))
                continue;
            const QString target = GetFilePathForImage(size, toRecordID, type);
            DeleteIfExists(target);
            if (QFile file(source); !file.rename(target))
                VL::ReportAppEvent(AppEvent::ImagesNotCopied, std::make_exception_ptr(Exception(file.errorString())),
                                   source + QStringLiteral(" to ") + target);
        }
    Env::Platform().InvalidateForAssetID(toRecordID);
}

Decimal Img::GetMP(qint64 pixels) {
    return (Decimal(pixels) / Decimal(1'000'000)).Round(2);
}

QString Img::GetMPAsString(qint64 pixels) {
    const Decimal megapixels = GetMP(pixels);
    return QLocale().toString(megapixels.ToDouble(), 'f', megapixels.Scale()) + QStringLiteral(" MP");
}

} // namespace Velmora
