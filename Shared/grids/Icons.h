#pragma once

#include "catalogue/AssetEnums.h"
#include "submission/Release.h"

#include <QStringView>

#include <optional>

namespace Velmora {

/// Which icon of resources/icons stands for a value in lists and pages. Empty where there is nothing to show.
class Icons {
public:
    static QStringView ForType(AssetType type);
    static QStringView ForType(ReleaseType type);

    /// 1 to 10; more errors than that have no icon.
    static QStringView ForErrorCount(int count);
    /// 1 to 5 stars; any other number has five empty ones.
    static QStringView ForRating(int rating);
    static QStringView ForNomination(AssetTPlusNomination nomination);
    static QStringView ForCollection(AssetLumbreCollection collection);
    static QStringView ForViewsIndication(AssetViewsIndication indication);

    /// Where a published asset is on sale. It is unknown until the agency told.
    static QStringView ForPublished(bool published, bool known, bool onLumbre, bool onQuarrin);

    /// None for some of several records.
    static QStringView ForSelected(std::optional<bool> selected);

    static QStringView NameIf(bool on, QStringView name = u"Bullet") { return on ? name : QStringView(); }
};

} // namespace Velmora
