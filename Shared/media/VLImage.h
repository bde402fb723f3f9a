#pragma once

#include "store/Records.h"

#include <optional>

class QIODevice;

namespace Velmora {

/// The bytes of a picture's file, as a field of a record.
class VLImage {
public:
    virtual ~VLImage() = default;

    /// None until a picture is loaded.
    const std::optional<QByteArray>& ImageStream() const { return bytes_; }

    virtual void LoadFromStream(QIODevice& stream);

    /// Throws Exception for a file that can't be read.
    void LoadFromFile(const QString& path);

    /// Throws RecordException while it has no picture.
    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);

private:
    std::optional<QByteArray> bytes_;
};

} // namespace Velmora
