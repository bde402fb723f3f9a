#pragma once

#include "catalogue/Asset.h"
#include "exchange/CSV_Metadata.h"
#include "media/EmbeddedMetaData.h"
#include "media/PendingFiles.h"
#include "operations/FileGroup.h"

namespace Velmora {

/// The picture is not good enough for the agency. Nothing has failed.
class PictureRefused : public Exception {
public:
    using Exception::Exception;
};

class ClipTooShort : public Exception {
public:
    using Exception::Exception;
};

/// Makes an asset out of files. What fails is thrown as Exception, with a message for the user. It goes in the same
/// moment as the asset comes into the catalogue.
class AssetImporter {
public:
    /// The asset is not in the catalogue yet; its ID is that of the files in the cache.
    AssetImporter(std::shared_ptr<Asset> asset, FileGroup group, qint64 minPixels);

    AssetImporter(std::shared_ptr<Asset> asset, const FileGroup& group)
        : AssetImporter(std::move(asset), group, MinPixels(group.Type, !group.MainPath.isEmpty())) {}

    const std::shared_ptr<Asset>& Result() const { return asset_; }

    /// Checks the files, and reads what they say about themselves.
    Task<> ReadFiles();

    /// Fills in what the portal, the files and the line of a metadata file (if there is one) say, in this order: the
    /// later ones know better. Where none of them names a country, it is the usual one. Returns what in the line
    /// makes no sense.
    Task<QStringList> FillInFields(const CSV_Metadata* row, const CSV_MetadataGroup* rows,
                                   const Country* defaultCountry);

    /// Makes the previews. Beside that the files are copied, if the account wants that, and get their digests. Throws
    /// TaskCancelled once it was told to stop.
    Task<> MakePreviewsAndCopyFiles(std::stop_token stop);

    /// Deletes what was written so far: for an asset that won't be stored.
    Task<> DeleteWrittenFiles() const;

    /// What the history adds about a file that this asset has already.
    static QString GetDuplicateWarning(const Asset& other);

    /// The smallest picture that the agency takes.
    static qint64 MinPixels(BatchType type, bool hasVectorFile);

private:
    struct FileDetails {
        EmbeddedMetaData MetaData;
        qint64 MainSize = 0;
        qint64 RasterSize = 0;
        /// A mere day, since a moment is another day elsewhere.
        DateTime CreatedOn;
    };

    /// Asks the probe tool about the video, and takes a frame out of it.
    Task<> ReadVideo();

    Task<> MakePreviews();

    static FileDetails Read(const FileGroup& group);
    /// Tells whether the files name a country, be it one that isn't known here.
    bool FillInEmbeddedMetadata();

    std::shared_ptr<Asset> asset_;
    const PendingFiles pendingFiles_;
    FileGroup group_;
    qint64 minPixels_;
    FileDetails fileDetails_;
};

} // namespace Velmora
