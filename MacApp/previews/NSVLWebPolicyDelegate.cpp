#include "previews/NSVLWebPolicyDelegate.h"

#include "previews/Html.h"
#include "previews/PageLinks.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"

#include <QFile>
#include <QFileInfo>
#include <QUrl>

namespace Velmora {

namespace {

void OpenFileInOS(const QString& path) {
    // The system's opener would fail where nobody hears of it.
    if (QFile file(path); !QFileInfo(path).isDir() && !file.open(QFile::ReadOnly))
        return VL::ReportAppEvent(AppEvent::OpenFileFailed, std::make_exception_ptr(Exception(file.errorString())));
    Env::Platform().ShowInOS(path);
}

} // namespace

void NSVLWebPolicyDelegate::DecidePolicyForNavigation(const QString& link, const QString& page) const {
    if (link.startsWith(PageLinks::ActionPrefix))
        ActionClicked(link.sliced(PageLinks::ActionPrefix.size()));
    else if (const QString address = PageLinks::Web(link); !address.isEmpty())
        Env::Platform().ShowInBrowser(address);
    else if (const QUrl url(link); url.isLocalFile() && page.contains(Html::Of(R"( href="{}")", link).ToString()))
        OpenFileInOS(url.toLocalFile());
}

} // namespace Velmora
