#pragma once

#include "base/HttpClient.h"

#include <QUrlQuery>

namespace Velmora {

/// What the stand-in was sent.
struct AgencyRequest {
    QByteArray method = {};
    /// Decoded and without the slash in front: "backend/events".
    QString path = {};
    QUrlQuery query = {};
    HttpHeaders headers = {};
    QByteArray body = {};
    /// As it came, for lists whose items may hold their separator.
    QByteArray rawQuery = {};
};

/// What it answers, in good order or as a service in trouble would.
struct AgencyAnswer {
    enum class Delivery {
        Complete,
        /// The connection ends in the middle of the body.
        CutOff,
        /// Nothing comes until AgencyServer::Release, and this answer then.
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

/// What can go wrong with one request. With the first three its service never sees it, whatever the caller may think;
/// with the others the service does its work, and the caller doesn't learn of it.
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

/// One outside service. It lives under the first part of the path. The server lets one request in at a time.
class AgencyService {
public:
    virtual ~AgencyService() = default;

    virtual AgencyAnswer Answer(const AgencyRequest& request) = 0;
};

} // namespace Velmora
