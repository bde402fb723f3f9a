#pragma once

#include "operations/IntakeFailures.h"
#include "operations/Macro.h"
#include "submission/Release.h"

#include <deque>

namespace Velmora {

class HistoryItem;

/// Brings release documents into the catalogue, one after the other.
class Macro_AddReleases final : public Macro {
public:
    /// Adds documents of one type. Each becomes an entry of the job history; at the end the user is told of those that
    /// could not be taken in. The asset for which they are meant, if any, goes with the news of each new release. While
    /// others are being added it returns at once, and these documents follow them.
    Task<> ImportAsync(QStringList paths, ReleaseType type, std::optional<QUuid> assetID = {});

    /// Tells what went wrong, if anything did. Of an import that was stopped, the end of the program tells it.
    void ShowFailures() { failures_.ShowAlert(); }

private:
    struct Job {
        QStringList paths;
        ReleaseType type;
        std::optional<QUuid> assetID;
    };

    Task<> ImportJobAsync(Job job, std::stop_token stop);
    Task<> ImportFileAsync(QString path, Job job);

    std::deque<Job> jobs_;
    IntakeFailures failures_;
};

} // namespace Velmora
