#include "services/BriefFeeds.h"

#include "backend/ServiceClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "services/ServiceProtocol.h"
#include "services/WEX.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

ServiceClient MakeFeedClient(const QString& address) {
    return {{.baseAddress = address,
             .headers = API::JsonHeaders(),
             .maxRedirects = 25,
             .maxAnswerBytes = 50'000'000,
             .timeout = 300'000},
            {.failureEvent = AppEvent::BriefFeedCallFailed,
             .retryDelaySeconds = {5, 30},
             .failureText = WEX::GetErrorStr,
             .reportsCancellation = false,
             .reportsHeaders = true}};
}

} // namespace

Task<FIR_Briefs> FIRCmd::GetBriefs(std::stop_token stop) {
    const Options& options = Dbs::Options();
    return ReportFailureAs(AppEvent::GetBriefFeedFailed,
                           MakeFeedClient(options.GetServiceAddress(Service::FIR))
                               .SendAndParseAsync<FIR_Briefs>(
                                   {{.address = options.GetServiceAddress(Service::FIRBRIEF)}, std::move(stop)}));
}

Task<DO_Briefs> DOCmd::GetBriefsAsync(std::stop_token stop) {
    return ReportFailureAs(
        AppEvent::GetOtherBriefsFailed,
        MakeFeedClient(Deployment::Current().addresses.Do)
            .SendAndParseAsync<DO_Briefs>({{.address = ServiceProtocol::Feed::ListPath}, std::move(stop)}));
}

} // namespace Velmora
