#pragma once

#include "catalogue/PendingUserDecision.h"
#include "operations/FileGroup.h"
#include "operations/ImportFailures.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

struct ReImport {
    QUuid assetID;
    QString path;
    std::shared_ptr<const PendingUserDecision> pendingDecision;
};

/// Replaces the file of an asset that stays what it is otherwise: with its texts, its batch and its numbers at the
/// agency. An illustration is a vector file with its picture, so it gets both if both are new.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// The job history tells how it went, and an alert if the asset keeps its file.
    void Request(const QUuid& assetID, const QString& path);

    /// Whether an asset comes back into the upload queue as soon as it has its new file.
    bool HasAssetsToRequeue() const { return !assetsToRequeue_.isEmpty(); }

    /// Tells the user of the files that were refused, or that the end of the program has cut off, and of illustrations
    /// that have an old file beside a new one.
    void ShowFailures();

private:
    /// An illustration got one new file, and none lay beside it for the other one.
    struct PartialReplacement {
        bool isPicture = false;
        /// Whoever queues the asset as it is has decided that its files belong together. That changes this number.
        qint32 uploadOrder = 0;
        /// The digests of the files that it had before. One of them may lie beside the other new file.
        QList<QByteArray> oldDigests;
        /// The file that was not replaced, until the user is told.
        QString unreplacedFile;
    };

    Task<> HandleAsync(ReImport item) override;
    void OnFinished() override;

    /// Whatever becomes of the new file, and of the program meanwhile, the old one is not submitted.
    void TakeOutOfQueue(const QUuid& assetID);

    /// Returns what to tell the user beyond that it was done. `files` gets all that are replaced.
    Task<QString> ReplaceFilesAsync(QUuid assetID, QString path, FileGroup* files);

    /// Adds the other file of an illustration, if there is a new one beside the first. Returns whether there is none
    /// although the asset needs one.
    Task<bool> AddPartnerFileAsync(std::shared_ptr<Asset> asset, FileGroup* files);

    void TrackPartialReplacement(const Asset& before, bool isPicture);

    ImportFailures failures_;
    QSet<QUuid> assetsToRequeue_;
    QHash<QUuid, PartialReplacement> partialReplacements_;
    /// Of the latest item.
    std::stop_token stopToken_;
};

} // namespace Velmora
