#include "Cases.h"
#include "Measure.h"
#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "grids/Sorts.h"
#include "runtime/Dbs.h"
#include "submission/BatchStatistics.h"
#include "submission/Batches.h"
#include "support/WaitFor.h"

namespace Velmora {

/// Reads the values by which a list of all assets is sorted: their titles, and those of the column that takes longest.
/// A real list reads them in short time slices, so this isn't a freeze.
QString MeasureSortKeys() {
    OpenCatalogue();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const auto assets = Dbs::Assets().AsList();
    const auto measureSortKeys = [&](QStringView property) {
        const AssetSort sort(+1, property);
        return MeasureMs([&] {
            std::vector<SortKey> keys;
            keys.reserve(assets.size());
            for (const auto& asset : assets)
                keys.push_back(sort.GetSortKey(*asset));
        });
    };
    double longestTime = 0;
    QStringView slowestProperty;
    for (const auto& column : Columns<Asset>::All()) {
        const QStringView property = ColumnDefs::Find(column.ID)->Property;
        if (const double time = measureSortKeys(property); time > longestTime) {
            longestTime = time;
            slowestProperty = property;
        }
    }
    return QStringLiteral("%1, %2 %3").arg(FormatMs(measureSortKeys(u"Title")), slowestProperty, FormatMs(longestTime));
}

/// Calculates the sales statistics of all batches.
QString MeasureBatchStatistics() {
    OpenCatalogue();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    return FormatMs(MeasureMedian([] {
        Dbs::Batches().NotifyReset(false);
        return MeasureMs([] {
            for (const auto& batch : Dbs::Batches())
                BatchStatistics::GetForBatch(*batch);
        });
    }));
}

} // namespace Velmora
