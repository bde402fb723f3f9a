#pragma once

#include "catalogue/Asset.h"
#include "submission/Batch.h"
#include "submission/Release.h"

/// Fills the open account with batches, assets and releases that can be uploaded. This is much faster than importing
/// files.
namespace Velmora::SampleUploads {

std::shared_ptr<Batch> AddBatch(const QString& name, BatchType type = BatchType::Photo);

/// Fills in all metadata that an asset needs before it can be queued for upload.
void FillInMetadata(const std::shared_ptr<Asset>& asset, const QString& title);

/// Adds an asset with this file. Writes only the copy that an import would make. There is no original file.
std::shared_ptr<Asset> AddAsset(const Batch& batch, const QString& title, const QByteArray& file);

/// Adds a property release with this document.
std::shared_ptr<Release> AddRelease(const QString& name, const QByteArray& document);

/// Returns an XMP packet, the XML text with which programs store metadata in pictures and videos. `properties` begins
/// inside the opening tag of an element, so it must contain the end of that tag: "dc:rights='Jonas'>".
QByteArray MakeXmpPacket(const QByteArray& properties);

/// Returns random bytes. Since they never repeat, tests notice when parts of a file are swapped.
QByteArray MakeRandomBytes(qint64 size, quint32 seed = 1);

void WriteFile(const QString& path, const QByteArray& bytes);

/// Returns the digest by which assets recognise their files.
QByteArray ComputeDigest(const QByteArray& file);

} // namespace Velmora::SampleUploads
