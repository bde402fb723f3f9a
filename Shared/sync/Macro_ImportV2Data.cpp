/*
 * Takes the old data over in a fixed order: a check of the keyword files, then releases, then
 * assets. ImportAsync looks for a cancellation before each stage, and V2Import calls back into
 * GetImportBatch to get the batches for what it imports. The date V2DataImportedOn ends the cycle,
 * because CanBeImported() returns false once it is set.
 */
#include "sync/Macro_ImportV2Data.h"

#include "exchange/V2Import.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

namespace Velmora {

bool Macro_ImportV2Data::CanBeImported() {
    return !Dbs::Admin().Data().V2DataImportedOn && V2Files::Exist();
}

Task<QString> Macro_ImportV2Data::ImportAsync(SyncRun run) {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return {};
    const Run running(*this);
    try {
        run.ShowAction(Env::rsc(Phrase::ImportingDataOfOlderVersion));
        run.ShowAction(Env::rsc(Phrase::ImportingKeywordsOfOlderVersion));
        // Runs before the first import stage, so damaged keyword files stop the import before
        // releases or assets are added.
        co_await V2Import::ThrowIfKeywordFilesDamaged();
        V2Import v2Import(GetImportBatch);
        if (!run.Cancelled()) {
            run.ShowAction(Env::rsc(Phrase::ImportingReleasesOfOlderVersion));
            co_await v2Import.ImportReleases(run.Token);
        }
        if (!run.Cancelled()) {
            run.ShowAction(Env::rsc(Phrase::ImportingAssetsOfOlderVersion));
            co_await v2Import.ImportAssets(run.Token);
        }
        if (!run.Cancelled()) {
            // This date prevents another import. So don't set it if every asset has failed, for example because the
            // disk is full. The next sync then tries again.
            if (v2Import.FailedCount() == 0 || v2Import.DoneCount() > 0)
                Dbs::Admin().Change([](AdminFields& f) { f.V2DataImportedOn = DateTime::Now(); });
            // If 3 of 10 assets fail, the date is set and the text names the 3. If all 10 fail,
            // the user gets the same kind of text, but the date stays empty.
            co_return v2Import.FailedCount() > 0 ? Env::rsc(Phrase::ImportPartlyFailed, v2Import.FailedCount())
                                                 : Env::rsc(Phrase::OlderDataImported);
        }
    } catch (...) {
        SyncRun{this}.ShowFailure();
        StepEntry(Phrase::Sync).LogFailure(AppEvent::OldDatesNotImported);
    }
    // Reached after a cancellation or a failure. Macro_Sync shows no alert for an empty text.
    co_return {};
}

std::shared_ptr<Batch> Macro_ImportV2Data::GetImportBatch(BatchType type, bool withFiles) {
    const BatchStatus status = withFiles ? BatchStatus::Ready : BatchStatus::Closed;
    // Takes any local batch with this type and status, so repeated calls share one batch, and a
    // repeated import can continue with it.
    for (const auto& batch : Dbs::Batches())
        if (batch->Type() == type && batch->IsLocal() && batch->Status() == status)
            return batch;
    const auto batch = std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.Type = type;
        f.Status = status;
        f.Name = Env::rsc(Phrase::ImportedCount, Batch::TypeAsStr(type));
        const QString today = QLocale().toString(DateTime::Today().ToQDateTime().date(), QLocale::ShortFormat);
        // The note matters beyond its text: Macro_GetPortfolio::ImportNeeded() ignores portfolio
        // batches that have one.
        f.Note = Env::rsc(Phrase::OlderBatchNote, today, Batch::TypeAsStr(type));
    });
    return Dbs::Batches().AddOrUpdate(batch);
}

} // namespace Velmora
