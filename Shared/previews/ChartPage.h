#pragma once

#include "previews/Html.h"

namespace Velmora {

class DateTime;
enum class ViewSectionID;

/// The page of charts, and the charts inside other pages. Their scripts lie in resources/charts/. Main thread.
class ChartPage {
public:
    /// It shows nothing until its function `setData` gets a text of SaleStats. Throws Exception when a file is missing.
    static QString GetChartHTML(ViewSectionID section);

    /// A chart of trends.js, of the kind "uploads" or "year". Its page must end with TrendScripts.
    static Html TrendChart(QStringView kind, const QByteArray& json, int height);
    static Html TrendScripts();

    /// As the scripts take a day: January is 0.
    static std::vector<int> DateToJSON(const DateTime& date);
};

} // namespace Velmora
