/*
 * Compresses a whole byte array at once with libdeflate.
 */
#include "base/GZip.h"

#include <libdeflate.h>

#include <memory>

namespace Velmora {

QByteArray GZip(const QByteArray& bytes) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(6), libdeflate_free_compressor);
    // The bound is the largest size the result can have, so the compression has enough room. The
    // array is then cut to the size really written.
    QByteArray file(qsizetype(libdeflate_gzip_compress_bound(compressor.get(), bytes.size())), Qt::Uninitialized);
    file.resize(
        qsizetype(libdeflate_gzip_compress(compressor.get(), bytes.data(), bytes.size(), file.data(), file.size())));
    return file;
}

} // namespace Velmora
