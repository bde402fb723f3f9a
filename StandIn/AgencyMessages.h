#pragma once

#include "base/HttpClient.h"

#include <QUrlQuery>

namespace Velmora {

/// A request to one of the simulated services.
struct AgencyRequest {
    QByteArray method = {};
    /// The decoded path without its first slash, such as "backend/events".
    QString path = {};
    QUrlQuery query = {};
    HttpHeaders headers = {};
    QByteArray body = {};
    /// The query before decoding. Services need it to split a list at its commas, because the items may contain encoded
    /// commas.
    QByteArray rawQuery = {};
};

/// An answer of a simulated service. Tests also create such answers to simulate failures.
struct AgencyAnswer {
    enum class Delivery {
        Complete,
        /// The connection ends in the middle of the body.
        CutOff,
        /// The answer is sent only when the test calls SimulatedAgency::SendHeldAnswers.
        HeldBack,
    };

    int status = 200;
    QByteArray body = {};
    HttpHeaders headers = {};
    Delivery delivery = Delivery::Complete;

    static AgencyAnswer Json(QByteArray text, int status = 200) {
        return {status, std::move(text), {{"Content-Type", "application/json"}}};
    }

    static AgencyAnswer Html(QByteArray text) {
        return {.body = std::move(text), .headers = {{"Content-Type", "text/html; charset=utf-8"}}};
    }

    static AgencyAnswer Redirect(const QString& address, int status = 302) {
        return {.status = status, .headers = {{"Location", address.toUtf8()}}};
    }

    static AgencyAnswer Unauthorized() { return Json(R"({"error":"access_denied"})", 401); }

    static AgencyAnswer Unavailable() { return {503, "Try again later"}; }

    static AgencyAnswer Stall() { return {.delivery = Delivery::HeldBack}; }

    static AgencyAnswer CutOff() { return {.body = R"({"items":[{"id":1},{"id)", .delivery = Delivery::CutOff}; }

    static AgencyAnswer Nonsense() { return {.body = "<html>\xff\xfe It works! {]", .headers = {{"ETag", ""}}}; }
};

/// A failure of a single request. With the first three, the service never gets the request. With the others, the
/// service carries out the request, but its answer is replaced, cut off or held back.
enum class ServiceFault {
    Unavailable,
    Unauthorized,
    SignInPage,
    UnavailableAfterWork,
    Stall,
    CutOff,
    Nonsense,
    EmptyObject
};

/// The simulation of one outside service. SimulatedAgency selects it by the first part of the request's path, and never
/// calls it for two requests at once.
class SimulatedService {
public:
    virtual ~SimulatedService() = default;

    virtual AgencyAnswer Answer(const AgencyRequest& request) = 0;
};

} // namespace Velmora
