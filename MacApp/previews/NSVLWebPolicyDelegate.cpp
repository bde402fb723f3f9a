#include "previews/NSVLWebPolicyDelegate.h"

#include "previews/Html.h"
#include "previews/PageLinks.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

#include <QUrl>

namespace Velmora {

void NSVLWebPolicyDelegate::DecidePolicyForNavigation(const QString& link, const QString& page) const {
    if (link.startsWith(PageLinks::ActionPrefix))
        ActionClicked(link.sliced(PageLinks::ActionPrefix.size()));
    else if (const QString address = PageLinks::Web(link); !address.isEmpty())
        Env::Platform().ShowInBrowser(address);
    else if (const QUrl url(link); url.isLocalFile() && page.contains(Html::Of(R"( href="{}")", link).ToString()))
        Env::Platform().ShowInOS(url.toLocalFile());
}

} // namespace Velmora
