#pragma once

#include "catalogue/AssetEnums.h"
#include "submission/Release.h"

#include <QStringView>

#include <optional>

namespace Velmora {

/// Returns the names of the icons that lists and HTML pages show for a value. The files are in
/// `MacApp/resources/icons`. An empty name means that there is no icon.
class Icons {
public:
    static QStringView ForType(AssetType type);
    static QStringView ForType(ReleaseType type);

    /// Returns an icon with the number of errors. All numbers from 10 on have the same icon.
    static QStringView ForErrorCount(int count);
    /// Returns an icon with 1 to 5 filled stars. For any other number, none of the stars is filled.
    static QStringView ForRating(int rating);
    static QStringView ForNomination(AssetTPlusNomination nomination);
    static QStringView ForCollection(AssetLumbreCollection collection);
    static QStringView ForPopularity(AssetViewsIndication indication);

    /// Returns an icon for the sites that sell a published asset. `areSitesKnown` is false until the agency has
    /// reported these sites.
    static QStringView ForSellingSites(bool published, bool areSitesKnown, bool onLumbre, bool onQuarrin);

    /// Returns the icon of a check box. Without a value, the icon says that only some of several records are selected.
    static QStringView ForCheckBox(std::optional<bool> isChecked);

    static QStringView NameIf(bool on, QStringView name = u"Bullet") { return on ? name : QStringView(); }
};

} // namespace Velmora
