#include "services/BriefFeeds.h"

#include "backend/ServiceClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "services/ServiceWire.h"
#include "services/WEX.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

ServiceClient Feed(const QString& address) {
    return {{.baseAddress = address,
             .headers = API::JsonHeaders(),
             .redirects = 25,
             .largestAnswer = 50'000'000,
             .timeout = 300'000},
            {.failed = AppEvent::BriefFeedCallFailed,
             .waits = {5, 30},
             .failureText = WEX::GetErrorStr,
             .reportsCancellation = false,
             .reportsHeaders = true}};
}

} // namespace

Task<FIR_Briefs> FIRCmd::GetBriefs(std::stop_token stop) {
    const Options& options = Dbs::Options();
    return ReportingAs(AppEvent::GetBriefFeedFailed,
                       Feed(options.Map(Service::FIR))
                           .ReadAsync<FIR_Briefs>({{.address = options.Map(Service::FIRBRIEF)}, std::move(stop)}));
}

Task<DO_Briefs> DOCmd::GetBriefsAsync(std::stop_token stop) {
    return ReportingAs(AppEvent::GetOtherBriefsFailed,
                       Feed(Deployment::Current().addresses.Do)
                           .ReadAsync<DO_Briefs>({{.address = ServiceWire::Feed::ListPath}, std::move(stop)}));
}

} // namespace Velmora
