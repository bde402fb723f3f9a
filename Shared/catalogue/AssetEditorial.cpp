#include "catalogue/Asset.h"
#include "catalogue/Dateline.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

bool Asset::HasTitleOrDescription(const QString& title, const QString& description, bool onlyIfEditable) const {
    const auto holds = [](const QString& own, const QString& text) {
        return !text.isEmpty() && own.contains(text, Qt::CaseInsensitive);
    };
    return (!onlyIfEditable || AllowEdit()) && (holds(Title(), title) || holds(Description(), description));
}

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
