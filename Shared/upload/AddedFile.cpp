/*
 * Checks that a file on disk still matches its asset's recorded data, comparing the size first and
 * the MD5 digest only if the sizes differ; a mismatch ends in an exception.
 */
#include "upload/AddedFile.h"

#include "runtime/Util.h"
#include "upload/ChunkedUpload.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

AddedFile::AddedFile(const Asset& asset, bool isRaster)
    : asset_(asset),
      isRaster_(isRaster),
      path_(isRaster ? asset.RasterPath() : asset.FilePath()),
      size_(isRaster ? asset.RasterFileSize() : asset.FileSize()),
      digest_(DigestNow()) {}

std::vector<AddedFile> AddedFile::Of(const Asset& asset) {
    std::vector<AddedFile> files;
    for (const bool isRaster : {false, true})
        if (const AddedFile file(asset, isRaster); !file.path_.isEmpty())
            files.push_back(file);
    return files;
}

Task<qint64> AddedFile::LookAsync() const {
    const qint64 length = co_await ChunkedUpload::LengthOf(path_);
    // A recorded size of 0 accepts a file of any length, without a look at the digest.
    if (size_ == 0 || length == size_)
        co_return length;
    // Older versions have left the size as it was when a file was replaced.
    if (digest_.isEmpty())
        Refuse();
    RequireDigest(co_await OnPool([path = path_] { return Util::CalcMD5FileHash(path); }));
    co_return length;
}

// An empty recorded digest passes here, so LookAsync has to refuse that case before it calls this.
void AddedFile::RequireDigest(const QByteArray& digest) const {
    if (!digest_.isEmpty() && digest != digest_)
        Refuse();
}

void AddedFile::Refuse() const {
    const QString name = isRaster_ ? asset_.RasterOrigName() : asset_.FileOrigName();
    // The constructor stored digest_. A different digest now means that the asset changed in the
    // meantime, which is reported as Exception, not as UnusableFile.
    if (DigestNow() != digest_)
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, name));
    throw UnusableFile(Env::rsc(Phrase::FileIsAnother, name));
}

} // namespace Velmora
