/*
 * Starts the report of old upload dates in the background, unless it is running, already done or
 * switched off.
 */
#include "sync/Macro_ImportV2Dates.h"

#include "exchange/V2Import.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

void Macro_ImportV2Dates::SendOldUploadDatesToBackend() {
    if (!Running() && !Dbs::Admin().Data().Flags.Is(AdminFlag::V2DatesImported)
        && !Dbs::Options().Is(Switch::SkipImportV2Dates))
        Forget(ImportAsync());
}

Task<> Macro_ImportV2Dates::ImportAsync() {
    const Run run(*this);
    try {
        co_await ReportV2UploadDatesToBackend(run.Token());
        // Set only after the report has succeeded. After a failure or cancellation, the flag stays
        // unset, and a later call sends the dates again.
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::V2DatesImported, true); });
    } catch (const TaskCancelled&) {
        throw;
    } catch (...) {
        VL::ReportAppEvent(AppEvent::OldDatesNotImported, std::current_exception());
    }
}

} // namespace Velmora
