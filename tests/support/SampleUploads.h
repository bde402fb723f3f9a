#pragma once

#include "catalogue/Asset.h"
#include "submission/Batch.h"
#include "submission/Release.h"

/// Work that is ready to be uploaded, put into the open account without the time that an import takes.
namespace Velmora::SampleUploads {

std::shared_ptr<Batch> AddBatch(const QString& name, BatchType type = BatchType::Photo);

/// Gives an asset of the catalogue all that it needs to be queued.
void FillInMetadata(const std::shared_ptr<Asset>& asset, const QString& title);

/// Its only file is the catalogue's copy.
std::shared_ptr<Asset> AddAsset(const Batch& batch, const QString& title, const QByteArray& file);

/// Of a property.
std::shared_ptr<Release> AddRelease(const QString& name, const QByteArray& document);

/// An XMP packet, as a camera or another program writes it into a file. It says what stands in the tag of its
/// description and behind that: "dc:rights='Jonas'>".
QByteArray MakeXmpPacket(const QByteArray& properties);

/// Bytes that never repeat, so that no part can stand in for another.
QByteArray MakeRandomBytes(qint64 size, quint32 seed = 1);

void WriteFile(const QString& path, const QByteArray& bytes);

/// As assets know their files by it.
QByteArray ComputeDigest(const QByteArray& file);

} // namespace Velmora::SampleUploads
