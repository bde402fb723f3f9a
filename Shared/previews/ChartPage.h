#pragma once

#include "previews/Html.h"

namespace Velmora {

class DateTime;
enum class ViewSectionID;

/// Builds the page of charts, and the charts inside other pages. Their scripts are in MacApp/resources/charts/. Main
/// thread only.
class ChartPage {
public:
    /// Returns the page of charts. The page draws the charts when the program calls its function `setData` with the
    /// text that SaleStats::Create returns. Throws Exception if a resource file is missing.
    static QString GetChartHTML(ViewSectionID section);

    /// Returns an element in which trends.js draws a chart. `kind` is "uploads" or "year", and `json` contains the
    /// data. The page must end with TrendScripts.
    static Html TrendChart(QStringView kind, const QByteArray& json, int height);
    static Html TrendScripts();

    /// Returns the year, month and day as JavaScript expects them: January is month 0.
    static std::vector<int> DateToJSON(const DateTime& date);
};

} // namespace Velmora
