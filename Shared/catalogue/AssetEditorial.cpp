#include "catalogue/Asset.h"
#include "catalogue/Dateline.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

bool Asset::HasTitleOrDescription(const QString& title, const QString& description, bool onlyIfEditable) const {
    const auto contains = [](const QString& own, const QString& text) {
        return !text.isEmpty() && own.contains(text, Qt::CaseInsensitive);
    };
    return (!onlyIfEditable || AllowEdit()) && (contains(Title(), title) || contains(Description(), description));
}

bool Asset::DetectAndHandleAsEditorial() {
    const auto inTitle = Dateline::Parse(Title());
    const auto dateline = inTitle ? inTitle : Dateline::Parse(Description());
    if (!dateline)
        return false;
    // Without a date, the text before the colon may belong to the title, as in "Lyon, France - Covid-19: An empty
    // square". So don't remove it.
    if (inTitle && inTitle->Date)
        SetTitle(inTitle->Caption);
    if (!ShootCountry() && dateline->Country) {
        SetShootCountry(dateline->Country);
        Dbs::Admin().SetShootCountry(dateline->Country);
    }
    // If the caption's date is uncertain, keep the date that the camera has stored.
    if (dateline->Date && (dateline->DateIsCertain || !ShootDate()))
        SetShootDate(dateline->Date);
    return true;
}

} // namespace Velmora
