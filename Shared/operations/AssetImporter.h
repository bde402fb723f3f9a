#pragma once

#include "catalogue/Asset.h"
#include "exchange/CSV_Metadata.h"
#include "media/EmbeddedMetaData.h"
#include "media/FilesOfUnsavedRecords.h"
#include "operations/FileGroup.h"

namespace Velmora {

/// Thrown if a picture or video can't be used, for example because it is too small for the agency. The message tells
/// the user why.
class PictureRefused : public Exception {
public:
    using Exception::Exception;
};

class ClipTooShort : public Exception {
public:
    using Exception::Exception;
};

/// Creates an asset from files. Its functions throw Exception with a message for the user.
///
/// Keep the importer until the asset is in the catalogue. If the program is killed before that, `unsavedFiles_` lets
/// the next start of the program delete the files that were written for the asset.
class AssetImporter {
public:
    /// `asset` is new and not in the catalogue yet. Its copies and previews are stored under its ID.
    AssetImporter(std::shared_ptr<Asset> asset, FileGroup group, qint64 minPixels);

    AssetImporter(std::shared_ptr<Asset> asset, const FileGroup& group)
        : AssetImporter(std::move(asset), group, MinPixels(group.Type, !group.MainPath.isEmpty())) {}

    const std::shared_ptr<Asset>& Result() const { return asset_; }

    /// Call this if the video replaces another one. `milliseconds` is the time of the poster frame that the user has
    /// chosen for the old video. The new video gets the same one, unless it is too short or its metadata name another.
    void SetPreviousPosterTime(qint64 milliseconds) { previousPosterTime_ = milliseconds; }

    /// Checks the files, and reads their sizes and embedded metadata.
    Task<> ReadFiles();

    /// Fills in the asset's fields from the portal's default values, then from the embedded metadata, then from the row
    /// of a metadata sheet, if there is one. Later sources overwrite earlier ones. If neither the files nor the row
    /// contains a country, the asset gets `defaultCountry`. Returns a message for each cell of the row that can't be
    /// used.
    Task<QStringList> FillInFields(const CSV_Metadata* row, const CSV_MetadataGroup* rows,
                                   const Country* defaultCountry);

    /// Makes the previews, and computes the digests of the files. Also copies the files into the data folder if the
    /// account's settings ask for copies. A file that is already in the data folder belongs to another asset, so it is
    /// always copied. Throws TaskCancelled after a stop is requested.
    Task<> MakePreviewsAndCopyFiles(std::stop_token stop);

    /// Returns a message for the user if the metadata sheet has a poster timecode behind the end of the video.
    /// Otherwise, and before MakePreviewsAndCopyFiles has read the video, it is empty.
    const QString& PosterTimecodeError() const { return posterTimecodeError_; }

    /// Deletes the copies and previews that were written for the asset. Call this if the asset won't be stored.
    Task<> DeleteWrittenFiles() const;

    /// Returns a remark for the history. It says that an added file may be the same as the file of `other`.
    static QString GetDuplicateWarning(const Asset& other);

    /// Returns how many pixels a picture needs for the agency to accept it.
    static qint64 MinPixels(BatchType type, bool hasVectorFile);

private:
    struct FileDetails {
        EmbeddedMetaData MetaData;
        qint64 MainSize = 0;
        qint64 RasterSize = 0;
        /// The day on which the file was created, without the time. With a time, the day could change in another time
        /// zone.
        DateTime CreatedOn;
    };

    /// Reads the properties of the video, and makes the previews from one of its frames.
    Task<> ReadVideo();

    Task<> MakePreviews();

    static FileDetails Read(const FileGroup& group);
    /// Copies the embedded metadata into the asset. Returns true if they contain a country, even one that the program
    /// doesn't know.
    bool FillInEmbeddedMetadata();

    std::shared_ptr<Asset> asset_;
    const FilesOfUnsavedRecords unsavedFiles_;
    FileGroup group_;
    qint64 minPixels_;
    qint64 previousPosterTime_ = 0;
    FileDetails fileDetails_;
    QString posterTimecodeError_;
};

} // namespace Velmora
