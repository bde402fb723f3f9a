#include "Cases.h"
#include "Measure.h"
#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "export/ExportFile.h"
#include "export/ExportText.h"
#include "support/Await.h"

#include <QTemporaryDir>

namespace Velmora {

static QString HoldAndTime(const std::function<Task<>()>& start) {
    double whole = 0;
    const auto measure = [&] {
        double hold = 0;
        whole = TimeOf([&] { hold = LongestHold(start); });
        return hold;
    };
    const double hold = Median(measure, 3);
    return QStringLiteral("%1, all in %2").arg(AsText(hold), AsText(whole));
}

static Task<> ExportAssets(QString path) {
    co_await WriteExportFile<Asset>(path);
}

/// A file of all assets with every field that there is.
QString ExportHold() {
    OpenCatalogue();
    Await(Dbs::Sales().AggregateAssetSales());
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [field, name] : EnumMembers<FieldDef>)
            f.FieldRestrictions.ByType[AssetAPIType::LumbrePhoto].Fields[field] = {};
    });
    const QTemporaryDir folder;
    return HoldAndTime([&] { return ExportAssets(folder.filePath("assets.csv")); });
}

/// All assets, as their list shows them.
QString CopyHold() {
    OpenCatalogue();
    return HoldAndTime(
        []() -> Task<> { co_await ExportColumns(ViewSectionID::Assets, Select(Dbs::Assets().AsList())); });
}

} // namespace Velmora
