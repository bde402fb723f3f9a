#pragma once

#include "operations/ImportFailures.h"
#include "operations/Macro.h"
#include "submission/Release.h"

#include <QSet>

#include <deque>

namespace Velmora {

class Asset;

/// Adds release documents to the catalogue, one after the other, and attaches them to assets. If one of the documents
/// can't be added, these assets leave the upload queue, so that they aren't submitted without it.
class Macro_AddReleases final : public Macro {
public:
    /// Adds documents of one type, and attaches them to the assets. The history gets an entry for each document, and an
    /// alert at the end lists those that couldn't be added. If an import is running, it adds these documents too, and
    /// this call returns immediately.
    Task<> ImportAsync(QStringList paths, ReleaseType type, std::vector<std::shared_ptr<Asset>> assets = {});

    /// True while documents for this asset are being added.
    bool IsAddingFor(const QUuid& assetID) const;

    /// Takes all assets that still wait for documents out of the upload queue. The program calls this when it quits and
    /// stops waiting for these documents, for example because their drive doesn't respond.
    void AbandonPendingImports();

    /// Shows an alert if documents couldn't be added. An import that is stopped doesn't show it, so the program calls
    /// this when it quits.
    void ShowFailures();

private:
    struct Job {
        QStringList paths;
        ReleaseType type;
        std::vector<std::shared_ptr<Asset>> assets;
        QSet<QUuid> assetIDs;
    };

    Task<> ImportJobAsync(std::shared_ptr<const Job> job, std::stop_token stop);
    /// Returns false if the document can't be added.
    Task<bool> ImportFileAsync(QString path, std::shared_ptr<const Job> job);
    void TakeOutOfUploadQueue(const Job& job);

    /// The first job is running, and the others wait.
    std::deque<std::shared_ptr<const Job>> jobs_;
    ImportFailures failures_;
    /// How many documents were added, and how many assets left the upload queue, since the user was last told.
    int addedCount_ = 0;
    int unqueuedCount_ = 0;
};

} // namespace Velmora
