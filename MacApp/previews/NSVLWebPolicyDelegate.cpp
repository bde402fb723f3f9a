/*
 * Tries a clicked link as a command, a web address and a local file, in this order, and acts on
 * the first match. A link that fits none is ignored. Files are opened in a coroutine that isn't
 * awaited, so it reports an unreadable file itself.
 */
#include "previews/NSVLWebPolicyDelegate.h"

#include "base/PathCheck.h"
#include "previews/Html.h"
#include "previews/PageLinks.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"

#include <QUrl>

namespace Velmora {

namespace {

// The path is passed by value, because the caller's string may be gone when the coroutine resumes
// after the check.
Task<> OpenFileInOS(QString path) {
    // Check the file first, because ShowInOS doesn't report whether the file could be opened.
    if (!(co_await CheckPath(path)).IsReadable)
        co_return VL::ReportAppEvent(AppEvent::OpenFileFailed,
                                     std::make_exception_ptr(Exception(path + " cannot be read")));
    Env::Platform().ShowInOS(path);
}

} // namespace

void NSVLWebPolicyDelegate::DecidePolicyForNavigation(const QString& link, const QString& page) const {
    if (link.startsWith(PageLinks::ActionPrefix))
        ActionClicked(link.sliced(PageLinks::ActionPrefix.size()));
    else if (const QString address = PageLinks::GetIfWebAddress(link); !address.isEmpty())
        Env::Platform().ShowInBrowser(address);
    else if (const QUrl url(link); url.isLocalFile() && page.contains(Html::Format(R"( href="{}")", link).ToString()))
        Forget(OpenFileInOS(url.toLocalFile()));
}

} // namespace Velmora
