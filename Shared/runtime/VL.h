#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>

namespace Velmora {

struct HttpRequest;
struct HttpResponse;
enum class AppEvent;

/// The product's own backend. Every floor reports to it; the sending is in backend/VL.cpp.
class VL {
public:
    /// Reports an event, with the failure behind it and details that help to understand it. Any thread may call it; it
    /// returns at once and never fails, whatever becomes of the backend. Secrets in the details are left out.
    static void ReportAppEvent(AppEvent type, std::exception_ptr failure = nullptr, QString content = {});

    /// Whether nothing was reported of this text under this event yet: for what may come up with every asset, and would
    /// leave no room for other failures. Any thread may call it.
    static bool IsFirstReport(AppEvent type, const QString& text);

    /// Reports how the program is set up and used. Once a run, when the catalogue is loaded; it never fails.
    static void RegStartup2();

    /// For SetFailureHandler.
    static void ReportFailure(const std::exception_ptr& failure);

    /// Raised on the main thread for every event reported, whether or not it is sent.
    static Event<AppEvent, std::exception_ptr, QString> Reported;

    /// A failure and all that stand behind it, one a line.
    static QString ExceptionToLog(std::exception_ptr failure);

    /// Sends a request with a relative address. When the backend refuses, the fallback one gets it, and then the first
    /// one once more. Throws as HttpClient does.
    static Task<HttpResponse> ClientRequestWithFallbackAsync(HttpRequest request);

    /// What is known of the newest version may have changed. Raised on the main thread.
    static Event<> LatestSoftVersionChanged;

    /// Any thread may call it.
    static void NotifyLatestSoftVersionChanged();

private:
    struct Client;

    static void SendAppEvent(AppEvent type, const std::exception_ptr& failure, QString content);
};

} // namespace Velmora
