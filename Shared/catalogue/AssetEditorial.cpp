#include "catalogue/Asset.h"
#include "catalogue/Dateline.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

void Asset::DetectAndHandleAsEditorial() {
    const auto inTitle = Dateline::Parse(Title());
    const auto dateline = inTitle ? inTitle : Dateline::Parse(Description());
    if (!dateline)
        return;
    if (inTitle)
        SetTitle(inTitle->Caption);
    if (!ShootCountry() && dateline->Country) {
        SetShootCountry(dateline->Country);
        Dbs::Admin().SetShootCountry(dateline->Country);
    }
    if (dateline->Date)
        SetShootDate(dateline->Date);
}

} // namespace Velmora
