#pragma once

#include "catalogue/PendingUserDecision.h"
#include "operations/ChosenFiles.h"
#include "operations/FileGroup.h"
#include "operations/IllustrationPartner.h"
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
    /// Remembers the file from the moment when the user has chosen it. This is a pointer because tasks can't be copied.
    std::shared_ptr<Task<ChosenFiles>> chosenFile;
};

/// Replaces the file of an asset. The asset keeps its texts, its batch and its IDs at the agency.
///
/// If an illustration has a vector file and a picture, the user chooses only one of them. DecideOnPartner tells what
/// becomes of the other one.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// Queues the asset for the replacement. The history shows the result, and an alert appears if the file could not
    /// be replaced. If the asset is in the upload queue, it stays there, but isn't uploaded before its file is
    /// replaced. It leaves the upload queue only if that fails.
    void Request(const QUuid& assetID, const QString& path);

    /// Shows an alert with files that could not replace the old ones, and with illustrations for which only one of two
    /// files was replaced. If the program is quitting, it calls this after the last save. The alert then also names the
    /// assets whose files it hasn't replaced yet.
    void ShowFailures();

private:
    /// The last time that the user chose a new vector file or a new picture for an illustration. The other file often
    /// follows.
    struct LastReplacement {
        bool isPicture = false;
        /// The asset's UploadOrder when the file was replaced. This number changes when the user queues the asset
        /// again, and so accepts its two files. If the user then replaces the other file, this is a new version, and
        /// the file that was replaced here may be outdated.
        qint32 uploadOrder = 0;
        /// The digests of the files that were replaced, and of the pictures in them. For example, the user has replaced
        /// the picture, and now replaces the vector file. If the old picture is beside the new vector file, no alert is
        /// needed, because the asset already has a newer one.
        QList<QByteArray> oldDigests;
    };

    /// An illustration has got a new file, and the user has to decide whether its other file still matches.
    struct PartnerQuestion {
        /// The other file.
        QString path;
        /// Keeps the illustration from being uploaded until the alert appears. The user may replace the other file
        /// before, and then no alert is needed.
        std::shared_ptr<const PendingUserDecision> pendingDecision;
    };

    /// What the user has to know about a successful replacement.
    struct Replacement {
        /// A warning for the history, or an empty text.
        QString warning;
        /// Empty unless the video has got another poster frame.
        QString newPosterTimecode;
        /// The other file of an illustration, if the user has to decide whether it still matches the new one.
        QString partnerToAskAbout;
    };

    Task<> HandleAsync(ReImport item) override;
    void OnFinished() override;

    /// Lets the asset be uploaded again, unless the program still has to replace its file, or to ask about it.
    void AllowUploadIfDone(const QUuid& assetID);

    /// Replaces the asset's file, and stores the paths of all new files in `files`.
    Task<Replacement> ReplaceFilesAsync(QUuid assetID, QString path, ChosenFiles chosenFile, FileGroup* files);

    /// `files` contains a new version of one of an illustration's two files. Adds the other one if the program has to
    /// read it, too.
    Task<PartnerAction> AddPartnerAsync(std::shared_ptr<Asset> asset, FileGroup* files);

    /// Returns the digests of the asset's old vector files if `isPicture` is true and the user has replaced the vector
    /// file just before, and the reverse.
    QList<QByteArray> GetReplacedPartners(const Asset& asset, bool isPicture) const;

    void RememberReplacement(const Asset& before, bool isPicture, PartnerAction action);

    ImportFailures failures_;
    /// The asset of each request that hasn't finished. Contains an asset twice if the user replaces its file twice in a
    /// row.
    QList<QUuid> unfinishedAssets_;
    QHash<QUuid, PartnerQuestion> partnerQuestions_;
    QHash<QUuid, LastReplacement> lastReplacements_;
    /// The stop token of the current item.
    std::stop_token stopToken_;
};

} // namespace Velmora
