#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>

namespace Velmora {

struct HttpRequest;
struct HttpResponse;
enum class AppEvent;

/// Our own backend. All layers of the program report events to it. backend/VL.cpp implements this class.
class VL {
public:
    /// Reports an event to our backend, with the exception that has caused it and further details:
    ///
    ///     VL::ReportAppEvent(AppEvent::SyncFailed, std::current_exception(), "Step: reviews");
    ///
    /// Passwords and keys are removed from the details. Any thread may call this function. It returns at once and never
    /// throws an exception, even if the backend can't be reached.
    static void ReportAppEvent(AppEvent type, std::exception_ptr failure = nullptr, QString content = {});

    /// True if this function is called for the first time with this event and text. Check it before reporting something
    /// that may occur with every asset: the program only sends a limited number of failures per run. Any thread may
    /// call this.
    static bool IsFirstReportToBackend(AppEvent type, const QString& text);

    /// Reports the program's settings and usage. Called once per run, when the catalogue is loaded. Never throws an
    /// exception.
    static void RegStartup2();

    /// Reports an exception that no other code has caught. Env::Start passes this function to SetFailureHandler and
    /// SetForgottenFailureHandler.
    static void ReportFailureToBackend(const std::exception_ptr& failure);

    /// Raised on the main thread for each reported event, even if it isn't sent to the backend.
    static Event<AppEvent, std::exception_ptr, QString> Reported;

    /// Returns a text with the type and message of an exception and of all its inner ones, one per line.
    static QString ExceptionToLog(std::exception_ptr failure);

    /// Sends a request to our backend. The request has a relative address. If the backend answers with an error, the
    /// request is sent to the fallback address. If that answers with an error, too, the request is sent to the first
    /// address again some seconds later. Throws the same exceptions as HttpClient::Send.
    static Task<HttpResponse> ClientRequestWithFallbackAsync(HttpRequest request);

    /// Raised on the main thread when the program may have learned of a newer version.
    static Event<> LatestSoftVersionChanged;

    /// Raises LatestSoftVersionChanged. Any thread may call this.
    static void NotifyLatestSoftVersionChanged();

private:
    struct Client;

    static void SendAppEvent(AppEvent type, const std::exception_ptr& failure, QString content);
};

} // namespace Velmora
