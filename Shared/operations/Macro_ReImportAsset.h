#pragma once

#include "catalogue/AwaitedUser.h"
#include "operations/IntakeFailures.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

struct ReImport {
    QUuid assetID;
    QString path;
    std::shared_ptr<const AwaitedUser> mark;
};

/// Replaces the file of an asset that stays what it is otherwise: with its texts, its batch and its numbers at the
/// agency.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// The job history tells how it went, and an alert if the asset keeps its file.
    void Request(const QUuid& assetID, const QString& path);

    /// Whether an asset comes back into the upload queue as soon as it has its new file.
    bool HoldsQueued() const { return !toQueue_.isEmpty(); }

    /// Tells the user of the files that were refused, or that the end of the program has cut off.
    void ShowFailures() { failures_.ShowAlert(); }

private:
    Task<> HandleAsync(ReImport item) override;
    void WhenDone() override;

    /// Whatever becomes of the new file, and of the program meanwhile, the old one is not submitted.
    void TakeOutOfQueue(const QUuid& assetID);

    /// Returns what to tell the user beyond that it was done.
    Task<QString> ReplaceFileAsync(QUuid assetID, QString path);

    IntakeFailures failures_;
    QSet<QUuid> toQueue_;
    /// Of the latest item.
    std::stop_token token_;
};

} // namespace Velmora
