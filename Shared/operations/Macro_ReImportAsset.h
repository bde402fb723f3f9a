#pragma once

#include "operations/IntakeFailures.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"

#include <QUuid>

namespace Velmora {

struct ReImport {
    QUuid assetID;
    QString path;
};

/// Replaces the file of an asset that stays what it is otherwise: with its texts, its batch and its numbers at the
/// agency.
class Macro_ReImportAsset final : public QueueMacro<ReImport> {
public:
    Macro_ReImportAsset() : QueueMacro(AppEvent::ReimportFailed) {}

    /// The job history tells how it went.
    void Request(const QUuid& assetID, const QString& path);

    /// At the end of the program: tells which files it has broken off.
    void ShowFailures() { failures_.ShowAlert(); }

private:
    Task<> HandleAsync(ReImport item) override;
    Task<> TellOfReplacementAsync(ReImport item);

    /// Returns what to tell the user beyond that it was done.
    Task<QString> ReplaceFileAsync(ReImport item);

    IntakeFailures failures_;
};

} // namespace Velmora
