#pragma once

#include "settings/StatsOptions.h"

#include <map>

namespace Velmora {

/// The user's settings for the charts, in the JSON form that the page of charts receives and sends back. Enum values
/// are numbers. The keys of `charts` are the numbers of ChartID, written as text.
struct StatsOptionJson {
    struct Chart {
        bool show = false;
        qint32 xMetricID = 0;
        std::vector<qint32> yMetricIDs = {};
        qint32 zMetricID = 0;
        qint32 sortMetricID = 0;
        qint32 sortDirection = 0;
        qint32 maxItems = -1;

        template <class V>
        void Fields(V& v) {
            v("show", show)("xMetricID", xMetricID)("yMetricIDs", yMetricIDs)("zMetricID", zMetricID);
            v("sortMetricID", sortMetricID)("sortDirection", sortDirection)("maxItems", maxItems);
        }
    };

    qint32 type = 0;
    QString name = {};
    std::map<QString, Chart> charts = {};

    template <class V>
    void Fields(V& v) {
        v("type", type)("name", name)("charts", charts);
    }

    static StatsOptionJson FromOption(const StatsOption& option);

    /// Converts the settings back. Unknown numbers become 0, as they do when the settings file is read.
    StatsOption ToOption() const;
};

} // namespace Velmora
