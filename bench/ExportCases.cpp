#include "Cases.h"
#include "Measure.h"
#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "export/ExportFile.h"
#include "export/ExportText.h"
#include "support/WaitFor.h"

#include <QTemporaryDir>

namespace Velmora {

static QString MeasureFreezeAndTime(const std::function<Task<>()>& start) {
    double totalTime = 0;
    const auto measure = [&] {
        double freeze = 0;
        totalTime = MeasureMs([&] { freeze = MeasureLongestFreeze(start); });
        return freeze;
    };
    const double freeze = MeasureMedian(measure, 3);
    return QStringLiteral("%1, all in %2").arg(FormatMs(freeze), FormatMs(totalTime));
}

static Task<> ExportAssets(QString path) {
    co_await WriteExportFile<Asset>(path);
}

/// Exports all assets to a file, with all fields that exist.
QString MeasureExportFreeze() {
    OpenCatalogue();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [field, name] : EnumMembers<FieldDef>)
            f.FieldRestrictions.ByType[AssetAPIType::LumbrePhoto].Fields[field] = {};
    });
    const QTemporaryDir folder;
    return MeasureFreezeAndTime([&] { return ExportAssets(folder.filePath("assets.csv")); });
}

/// Copies the list of all assets as text, with the columns that it shows.
QString MeasureCopyFreeze() {
    OpenCatalogue();
    return MeasureFreezeAndTime(
        []() -> Task<> { co_await ExportColumns(ViewSectionID::Assets, MakeSharedList(Dbs::Assets().AsList())); });
}

} // namespace Velmora
