#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// A web view as the core sees it: it shows a page, calls the page's functions as soon as the page can take it, and
/// hears what the page says with `app.event_("kind:payload")`. The desktop does the loading and the calling.
class WebBrowserVM : public VM, public IWebBrowserVM {
public:
    /// The kind and the payload of each message that is not answered here.
    Event<QString, QString> ScriptEvent;

    /// Calls a global function of the page with one text. While a page loads, the latest call of each function waits.
    /// The text comes in UTF-8: the data of charts are too large to be converted on the way.
    void InvokeScript(const QString& function, const QByteArray& argument);

    void SendInvokeScript(const QString& function, const QString& argument) final {
        SendInvokeScript(function, argument.toUtf8());
    }

    /// Shows nothing until the next page is there.
    virtual void ClearPage() = 0;

    void OnLoadCompleted();
    void OnBrowserScriptEvent(const QString& message);

protected:
    virtual void SendInvokeScript(const QString& function, const QByteArray& argument) = 0;

    /// The first thing that NavigateToString does.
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
