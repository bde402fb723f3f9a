#pragma once

#include <QStringList>

namespace Velmora {

class Asset;
enum class FieldDef;
enum class Phrase;

/// Converts fields of an asset to texts for exports and pages. A text is empty if the field has no value.
class AssetTexts {
public:
    /// Returns the text that stands for an asset in messages: its title and its file name, or the only one that it has.
    /// Photos of a series often have the same title. If `isRaster` is true, names the JPEG file of an illustration.
    static QString GetLabel(const Asset& asset, bool isRaster = false);

    /// Returns the text for an action with an asset, for example in the history: "Submitting: Harbor (harbor.jpg)".
    static QString DescribeAction(Phrase action, const Asset& asset);

    /// Returns the text of a field that has a fixed list of values (ControlledValues).
    static QString GetTextOfFieldWithValueList(const Asset& asset, FieldDef field);
    static QStringList GetNamesOfSitesToSellOn(const Asset& asset);
    static QString VideoFramerateStr(const Asset& asset);
    static QString StockDirtyStr(const Asset& asset);
    static QString HasReleaseStr(const Asset& asset);
};

} // namespace Velmora
