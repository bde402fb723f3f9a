#pragma once

#include "catalogue/PendingUserDecision.h"
#include "operations/FileSizesAndTimes.h"
#include "operations/ImportFailures.h"
#include "operations/PartnerTracker.h"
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
    /// The size and time of the new file when the user chose it. This is a pointer because tasks can't be copied.
    std::shared_ptr<Task<FileSizesAndTimes>> chosenFile;
};

/// Replaces the file of an asset. The asset keeps its texts, its batch and its IDs at the agency.
///
/// If the asset is in the upload queue, it stays there, but isn't uploaded before its file is replaced. It leaves the
/// queue only if that fails, because the user no longer wants to sell the old file.
///
/// If an illustration has a vector file and a JPEG file, the user chooses only one of them. PartnerTracker finds out
/// what becomes of the other one.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// Queues the asset for the replacement. The history shows the result, and an alert appears if the file could not
    /// be replaced.
    void Request(const QUuid& assetID, const QString& path);

    /// Shows an alert with files that could not replace the old ones, and with illustrations for which only one of two
    /// files was replaced. If the program is quitting, it calls this after the last save. The alert then also names the
    /// assets whose files it hasn't replaced yet.
    void ShowFailures();

private:
    /// The files that an asset gets.
    struct NewFiles {
        /// The chosen file and, if the program also replaces the other file of an illustration, this one.
        FileGroup files;
        /// True if the chosen file is the new JPEG file of an illustration.
        bool isRaster = false;
        /// What becomes of the other file of an illustration.
        PartnerAction partnerAction = PartnerAction::Keep;
        /// The asset with its old files.
        std::shared_ptr<const Asset> before = {};
    };

    /// An illustration has got a new file, and the user has to decide whether its other file still matches.
    struct PartnerQuestion {
        /// The other file.
        QString path;
        /// Keeps the illustration from being uploaded until the alert appears. The user may replace the other file
        /// before, and then no alert is needed.
        std::shared_ptr<const PendingUserDecision> pendingDecision;
    };

    Task<> HandleAsync(ReImport item) override;
    void OnFinished() override;

    /// Returns the chosen file and, if the program also replaces the second file of an illustration, the new version of
    /// that one. Throws NotReplaced if the asset can't get the chosen file.
    Task<NewFiles> FindNewFilesAsync(QUuid assetID, QString chosenPath);

    /// Replaces the files. Returns false if the asset has changed during the import, so that it needs other files or
    /// previews. Then it still has its old files, and needs another attempt.
    Task<bool> ImportAndStoreAsync(NewFiles newFiles, FileSizesAndTimes chosenFile);

    /// The last step of ImportAndStoreAsync, with the same result. `newAsset` is a temporary asset with the new files.
    bool StoreNewFilesIfAssetIsUnchanged(const NewFiles& newFiles, const Asset& newAsset);

    /// Removes the mark FileBeingReplaced from the asset, unless the program still has to replace its file, or to ask
    /// about the other file of an illustration.
    void ClearFileBeingReplacedIfDone(const QUuid& assetID);

    PartnerTracker partners_;
    ImportFailures failures_;
    /// The asset of each request that hasn't finished. Contains an asset twice if the user replaces its file twice in a
    /// row.
    QList<QUuid> unfinishedAssets_;
    /// The questions that the next alert asks, by the ID of the illustration.
    QHash<QUuid, PartnerQuestion> partnerQuestions_;
    /// The messages of an alert that was closed because the user quit the program. The program shows them again before
    /// it ends.
    QStringList unreadMessages_;
    /// The stop token of the current item.
    std::stop_token stopToken_;
};

} // namespace Velmora
