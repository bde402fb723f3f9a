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

/// What a list of all assets reads before the pool sorts it: by title, and by the column that takes longest. A list
/// reads in short turns, so this is no hold.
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

/// The sales figures of all batches, which together have all assets.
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
