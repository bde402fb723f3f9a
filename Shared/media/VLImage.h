#pragma once

#include "store/Records.h"

#include <optional>

class QIODevice;

namespace Velmora {

/// A picture file that a record can store. So far, no record does.
class VLImage {
public:
    virtual ~VLImage() = default;

    /// Returns the bytes of the picture file, or nothing if no picture is loaded.
    const std::optional<QByteArray>& ImageStream() const { return bytes_; }

    virtual void LoadFromStream(QIODevice& stream);

    /// Throws Exception if the file can't be read.
    void LoadFromFile(const QString& path);

    /// Throws RecordException if no picture is loaded.
    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);

private:
    std::optional<QByteArray> bytes_;
};

} // namespace Velmora
