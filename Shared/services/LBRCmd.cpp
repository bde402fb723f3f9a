#include "services/LBRCmd.h"

#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "services/QRN.h"
#include "services/ServiceWire.h"
#include "settings/Options.h"

namespace Velmora {

Task<QByteArray> LBRCmd::GetADPAsync(Kind kind, qint64 lumbreID, const Language& language, std::stop_token stop) {
    using namespace ServiceWire::Lumbre;
    const ServiceClient client({.baseAddress = Dbs::Options().Map(Service::LBR),
                                .headers = API::MixedHeaders(),
                                .redirects = 25,
                                .largestAnswer = 1'000'000,
                                .timeout = 180'000},
                               {.failed = AppEvent::SecondBrandCallFailed, .waits = QRN::Waits()});
    const QString segment = kind == Kind::Photo ? PhotoKind : kind == Kind::Video ? VideoKind : "";
    const HttpRequest request{.address = ApiPath + segment + '/' + QString::number(lumbreID),
                              .headers = {{ServiceWire::LanguageHeader, language.Locale.toUtf8()}}};
    return ReportingAs(AppEvent::GetSecondBrandAssetFailed, client.ReadAsync<QByteArray>({request, std::move(stop)}));
}

} // namespace Velmora
