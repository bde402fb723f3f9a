/*
 * Turns an asset's values into display text, taking words from the resources and the controlled
 * value lists, and yields an empty string where there is nothing to show.
 */
#include "catalogue/AssetTexts.h"

#include "catalogue/Asset.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "vocabulary/ControlledValues.h"

#include <QStringBuilder>

#include <cmath>

namespace Velmora {

QString AssetTexts::GetLabel(const Asset& asset, bool isRaster) {
    const QString file = isRaster ? asset.RasterOrigName() : asset.FileOrRasterOrigName();
    if (asset.Title().isEmpty() || file.isEmpty())
        return asset.Title() + file;
    // Both arguments go in at once, so a "%2" inside a title isn't taken for a place marker.
    return QStringLiteral("%1 (%2)").arg(asset.Title(), file);
}

QString AssetTexts::DescribeAction(Phrase action, const Asset& asset) {
    return Env::rsc(action) % Literals::LabelSeparator % GetLabel(asset);
}

QString AssetTexts::GetTextOfFieldWithValueList(const Asset& asset, FieldDef field) {
    // The field must hold a qint32, or std::get throws.
    return ControlledValues::GetValue(field, std::get<qint32>(asset.GetField(field)));
}

QStringList AssetTexts::GetNamesOfSitesToSellOn(const Asset& asset) {
    QStringList sites;
    for (const qint32 site : asset.SiteDestination())
        sites << ControlledValues::GetValue(FieldDef::SiteDestination, site);
    // Drops codes whose name came back empty, so that a joined list has no gaps.
    sites.removeAll(QString());
    return sites;
}

QString AssetTexts::VideoFramerateStr(const Asset& asset) {
    const double rate = asset.VideoFramerate();
    // Keeps two decimals at most: 23.976 rounds to 23.98, and 25 stays "25" without trailing
    // zeros.
    return rate > 0 ? QLocale().toString(std::round(rate * 100) / 100, 'g', QLocale::FloatingPointShortest) : QString();
}

QString AssetTexts::StockDirtyStr(const Asset& asset) {
    return asset.StockDirty() ? Env::rsc(Phrase::UnsentChanges) : QString();
}

QString AssetTexts::HasReleaseStr(const Asset& asset) {
    return asset.HasRelease() ? Env::rsc(Phrase::SaleHasRelease) : QString();
}

} // namespace Velmora
