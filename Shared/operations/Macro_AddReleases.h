#pragma once

#include "operations/ImportFailures.h"
#include "operations/Macro.h"
#include "submission/Release.h"

#include <QSet>

#include <deque>

namespace Velmora {

class Asset;

/// Brings release documents into the catalogue, one after the other, and puts them on the assets for which they are
/// meant. An asset that doesn't get all of its own leaves the upload queue: nobody means to submit it without them.
class Macro_AddReleases final : public Macro {
public:
    /// Adds documents of one type. Each becomes an entry of the job history; at the end the user is told of those that
    /// could not be taken in. While others are being added it returns at once, and these documents follow them.
    Task<> ImportAsync(QStringList paths, ReleaseType type, std::vector<std::shared_ptr<Asset>> assets = {});

    /// Whether the asset is still to get one of them.
    bool IsAddingFor(const QUuid& assetID) const;

    /// Waits no longer for a drive that hangs: what has not come in by now won't.
    void AbandonPendingImports();

    /// Tells what went wrong, if anything did. Of an import that was stopped, the end of the program tells it.
    void ShowFailures();

private:
    struct Job {
        QStringList paths;
        ReleaseType type;
        std::vector<std::shared_ptr<Asset>> assets;
        QSet<QUuid> assetIDs;
    };

    Task<> ImportJobAsync(std::shared_ptr<const Job> job, std::stop_token stop);
    /// False when it can't be taken in.
    Task<bool> ImportFileAsync(QString path, std::shared_ptr<const Job> job);
    void TakeOutOfQueue(const Job& job);

    /// The first is at work.
    std::deque<std::shared_ptr<const Job>> jobs_;
    ImportFailures failures_;
    /// Since the user was last told.
    int addedCount_ = 0;
    int unqueuedCount_ = 0;
};

} // namespace Velmora
