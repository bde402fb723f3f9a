/*
 * Holds back calls of the page's functions until the page has loaded, and sorts the messages that
 * come from the page.
 */
#include "previews/WebBrowserVM.h"

#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

void WebBrowserVM::InvokeScript(const QString& function, const QByteArray& argument) {
    // The new call goes to the end, even if it replaces an earlier one.
    std::erase_if(pendingScripts_, [&](const ScriptData& call) { return call.Function == function; });
    pendingScripts_.push_back({function, argument});
    if (pageLoaded_)
        SendPendingScripts();
}

void WebBrowserVM::OnLoadCompleted() {
    pageLoaded_ = true;
    SendPendingScripts();
}

void WebBrowserVM::OnBrowserScriptEvent(const QString& message) {
    // Only the first colon separates: "report:a:b" has the payload "a:b".
    const qsizetype colon = message.indexOf(u':');
    if (colon < 0)
        return;
    const QString kind = message.first(colon);
    const QString payload = message.sliced(colon + 1);
    if (kind == "report")
        VL::ReportAppEvent(AppEvent::ChartPageReport, nullptr, payload);
    else if (kind == "release")
        SendPendingScripts();
    else
        ScriptEvent(kind, payload);
}

void WebBrowserVM::SendPendingScripts() {
    // The list is emptied before the first call, so calls added meanwhile wait in a new list.
    for (const auto& [function, argument] : std::exchange(pendingScripts_, {}))
        SendInvokeScript(function, argument);
}

} // namespace Velmora
