#pragma once

#include "catalogue/PendingUserDecision.h"
#include "operations/FileGroup.h"
#include "operations/ImportFailures.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// A request to replace the file of an asset.
struct ReImport {
    QUuid assetID;
    /// The new file.
    QString path;
    /// Keeps the asset from being uploaded until its file is replaced.
    std::shared_ptr<const PendingUserDecision> pendingDecision;
};

/// Replaces the file of an asset. The asset keeps its texts, its batch and its IDs at the agency.
///
/// If an illustration has a vector file and a picture, the user chooses only one of them. The other one is replaced,
/// too, if it is in the same folder, has the same name, and has changed since the asset got it from there.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// Queues the asset for the replacement. The history shows the result, and an alert appears if the file could not
    /// be replaced.
    void Request(const QUuid& assetID, const QString& path);

    /// True if an asset will return to the upload queue when its file has been replaced.
    bool HasAssetsToRequeue() const { return !assetsToRequeue_.isEmpty(); }

    /// Shows an alert with files that could not replace the old ones, and with illustrations for which only one of two
    /// files was replaced. If the program is quitting, it calls this after the last save.
    void ShowFailures();

private:
    /// The user has replaced only the vector file or only the picture of an illustration. The other file comes from
    /// another folder or has another name, so the program can't know whether it still matches.
    struct PartialReplacement {
        bool isPicture = false;
        /// The asset's UploadOrder when the file was replaced. This number changes when the user queues the asset
        /// again, and so accepts one new and one old file. Then the replacement is finished, although the other file is
        /// still the old one.
        qint32 uploadOrder = 0;
        /// The digests of the files that were replaced. For example, the user has replaced the picture, and now
        /// replaces the vector file. If the old picture is beside the new vector file, no alert is needed, because the
        /// asset already has a newer one.
        QList<QByteArray> oldDigests;
        /// The path of the vector file if only the picture was replaced, and the reverse. Empty after an alert has
        /// shown this path.
        QString unreplacedFile;
    };

    /// What the user has to know about a successful replacement.
    struct Replacement {
        /// A warning for the history, or an empty text.
        QString warning;
        /// Empty unless the video has got another poster frame.
        QString newPosterTimecode;
    };

    Task<> HandleAsync(ReImport item) override;
    void OnFinished() override;

    /// Takes the asset out of the upload queue. Otherwise, its old file would be submitted if the replacement failed or
    /// the program was killed.
    void TakeOutOfUploadQueue(const QUuid& assetID);

    /// Replaces the asset's file, and stores the paths of all new files in `files`.
    Task<Replacement> ReplaceFilesAsync(QUuid assetID, QString path, FileGroup* files);

    /// An illustration can have two files, a vector file and a picture, and `files` contains a new version of one of
    /// them. Adds the other one if the asset should get it, too. Returns true if the asset keeps its other file
    /// although that may not match the new one. Then the user has to decide.
    Task<bool> AddOtherFileOfIllustrationAsync(std::shared_ptr<Asset> asset, FileGroup* files);

    void PrepareAlertOnHalfReplacedIllustration(const Asset& before, bool replacedPictureNotVector);

    ImportFailures failures_;
    QSet<QUuid> assetsToRequeue_;
    QHash<QUuid, PartialReplacement> partialReplacements_;
    /// The stop token of the current item.
    std::stop_token stopToken_;
};

} // namespace Velmora
