#include "StandIn/SimulatedProductSite.h"

namespace Velmora {

AgencyAnswer SimulatedProductSite::Answer(const AgencyRequest& request) {
    const auto page = request.path.section('/', 1).replace('-', ' ').toHtmlEscaped();
    return AgencyAnswer::Html(QStringLiteral("<!doctype html><title>Velmora</title>"
                                             "<body style='font: 17px sans-serif; margin: 4em auto; max-width: 36em'>"
                                             "<h1>Velmora</h1><p>This is where the product's page “%1” will be found. "
                                             "The stand-in for the outside services shows it on this machine.</p>")
                                  .arg(page.isEmpty() ? QStringLiteral("home") : page)
                                  .toUtf8());
}

} // namespace Velmora
