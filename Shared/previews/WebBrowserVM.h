#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// A web view, as the core uses it. It shows a page, calls functions of the page once that has loaded, and receives the
/// messages that the page sends with `app.event_("kind:payload")`. The desktop implements the loading and the calls.
class WebBrowserVM : public VM, public IWebBrowserVM {
public:
    /// Passes on the kind and the payload of a message. This class handles the kinds "report" and "release" itself.
    Event<QString, QString> ScriptEvent;

    /// Calls a global function of the page with one text. While the page is still loading, only the latest call of each
    /// function is kept. The text is UTF-8, because the data of charts are so large that a conversion would take too
    /// long.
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

    /// Derived classes must call this before they load a page.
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
