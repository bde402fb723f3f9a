#include "services/LBRCmd.h"

#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "services/QRN.h"
#include "services/ServiceProtocol.h"
#include "settings/Options.h"

namespace Velmora {

Task<QByteArray> LBRCmd::GetADPAsync(Kind kind, qint64 lumbreID, const Language& language, std::stop_token stop) {
    using namespace ServiceProtocol::Lumbre;
    const ServiceClient client(
        {.baseAddress = Dbs::Options().GetServiceAddress(Service::LBR),
         .headers = API::JsonAndHtmlHeaders(),
         .maxRedirects = 25,
         .maxAnswerBytes = 1'000'000,
         .timeout = 180'000},
        {.failureEvent = AppEvent::SecondBrandCallFailed, .retryDelaySeconds = QRN::GetRetryDelaySeconds()});
    const QString segment = kind == Kind::Photo ? PhotoKind : kind == Kind::Video ? VideoKind : "";
    const HttpRequest request{.address = ApiPath + segment + '/' + QString::number(lumbreID),
                              .headers = {{ServiceProtocol::LanguageHeader, language.Locale.toUtf8()}}};
    return ReportFailureAs(AppEvent::GetSecondBrandAssetFailed,
                           client.SendAndParseAsync<QByteArray>({request, std::move(stop)}));
}

} // namespace Velmora
