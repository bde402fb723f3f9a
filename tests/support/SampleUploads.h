#pragma once

#include "catalogue/Asset.h"
#include "submission/Batch.h"
#include "submission/Release.h"

/// Adds batches, assets and releases to the open account that are ready for upload. This is much faster than an import.
namespace Velmora::SampleUploads {

std::shared_ptr<Batch> AddBatch(const QString& name, BatchType type = BatchType::Photo);

/// Fills in all metadata that an asset needs before it can be queued for upload.
void FillInMetadata(const std::shared_ptr<Asset>& asset, const QString& title);

/// Adds an asset with this file. The original file doesn't exist, only the copy in the catalogue.
std::shared_ptr<Asset> AddAsset(const Batch& batch, const QString& title, const QByteArray& file);

/// Adds a property release with this document.
std::shared_ptr<Release> AddRelease(const QString& name, const QByteArray& document);

/// Returns an XMP packet, such as cameras write into their files. `properties` begins inside the opening tag of the
/// description, and must close that tag: "dc:rights='Jonas'>".
QByteArray MakeXmpPacket(const QByteArray& properties);

/// Returns random bytes. Since they never repeat, tests notice when parts of a file are swapped.
QByteArray MakeRandomBytes(qint64 size, quint32 seed = 1);

void WriteFile(const QString& path, const QByteArray& bytes);

/// Returns the digest by which assets recognise their files.
QByteArray ComputeDigest(const QByteArray& file);

} // namespace Velmora::SampleUploads
