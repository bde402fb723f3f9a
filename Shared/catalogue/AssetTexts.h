#pragma once

#include <QStringList>

namespace Velmora {

class Asset;
enum class FieldDef;

/// Fields of an asset in words, as exports and pages have them. Empty for one that has no value.
class AssetTexts {
public:
    /// A field that takes a value out of a list.
    static QString ControlledValueStr(const Asset& asset, FieldDef field);
    static QStringList SiteDestinations(const Asset& asset);
    static QString VideoFramerateStr(const Asset& asset);
    static QString StockDirtyStr(const Asset& asset);
    static QString HasReleaseStr(const Asset& asset);
};

} // namespace Velmora
