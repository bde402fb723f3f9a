#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// A web view of the main window. It shows a page, calls the page's functions after the page has loaded, and receives
/// the messages that the page sends with `app.event_("kind:payload")`. WebViewHost in the folder MacApp implements the
/// loading and the calls.
class WebBrowserVM : public VM, public IWebBrowserVM {
public:
    /// Raised with the kind and the payload of each message from the page, except for the kinds "report" and "release",
    /// which this class handles itself.
    Event<QString, QString> ScriptEvent;

    /// Calls a global JavaScript function of the page with this text. If the page is still loading, the call waits, and
    /// only the latest call of each function is kept. The text is UTF-8, because the data of charts are so large that a
    /// conversion would take too long.
    void InvokeScript(const QString& function, const QByteArray& argument);

    void SendInvokeScript(const QString& function, const QString& argument) final {
        SendInvokeScript(function, argument.toUtf8());
    }

    /// Hides the page until the next one has been painted.
    virtual void ClearPage() = 0;

    void OnLoadCompleted();
    void OnBrowserScriptEvent(const QString& message);

protected:
    virtual void SendInvokeScript(const QString& function, const QByteArray& argument) = 0;

    /// Derived classes must call this before they load a page. Calls of the page's functions then wait until
    /// OnLoadCompleted.
    void OnLoadStarted() { pageLoaded_ = false; }

private:
    struct ScriptData {
        QString Function;
        QByteArray Argument;
    };

    void SendPendingScripts();

    std::vector<ScriptData> pendingScripts_;
    bool pageLoaded_ = false;
};

} // namespace Velmora
