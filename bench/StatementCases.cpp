#include "Cases.h"
#include "Measure.h"
#include "StandIn/SampleStatement.h"
#include "agency/Sales.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"
#include "support/WaitFor.h"

#include <QTemporaryDir>

namespace Velmora {

namespace {

constexpr int LineCount = 50'000;

/// Writes a royalty statement with the sales of a busy month. Returns its path.
QString MakeFile(const QTemporaryDir& folder) {
    SampleStatement statement;
    for (int i = 0; i < LineCount; ++i)
        statement.AddSale({{"InvoiceNumber", QString::number(90'000'000 + i)},
                           {"AssetNumber", QString::number(1'100'000'000 + 13 * (i % 7'000))},
                           {"SalesDate", QStringLiteral("%1-Jul-21").arg(1 + i % 31)},
                           {"GrossRoyalty", QStringLiteral("%1.%2").arg(i % 40).arg(10 + i % 90)}});
    return statement.WriteTo(folder.filePath("july.txt"));
}

/// The values of a sale in the simplest possible form. The import is compared with a loop that only reads these.
struct PlainSale {
    static constexpr int AmountCount = 3;

    double amounts[AmountCount];
    QString texts[12];
};

std::vector<PlainSale> ReadPlainly(const QString& path) {
    const QString text = Util::FileReadAllText(path);
    const auto lines = QStringView(text).split(u'\n', Qt::SkipEmptyParts);
    std::vector<PlainSale> sales;
    sales.reserve(size_t(lines.size()));
    for (const QStringView line : lines) {
        const auto cells = line.split(u'\t');
        PlainSale& sale = sales.emplace_back();
        for (int i = 0; i < PlainSale::AmountCount; ++i)
            sale.amounts[i] = cells[18 + i].toDouble();
        for (int i = 0; QString & each : sale.texts)
            each = cells[4 + i++].toString();
    }
    return sales;
}

} // namespace

QString MeasureStatementImport() {
    OpenCatalogue();
    const QTemporaryDir folder;
    const QString path = MakeFile(folder);
    const qsizetype previousCount = Dbs::Sales().Count();
    const double plainTime = MeasureMedian([&] { return MeasureMs([&] { ReadPlainly(path); }); });
    const double importTime = MeasureMs([&] { WaitFor(Macros::AddStatements().ImportAsync({path})); });
    if (Dbs::Sales().Count() != previousCount + LineCount)
        return QStringLiteral("failed");
    return FormatComparison(importTime, "reading its lines alone", plainTime);
}

QString MeasureStatementImportFreeze() {
    OpenCatalogue();
    const QTemporaryDir folder;
    const QString path = MakeFile(folder);
    const double firstFreeze = MeasureLongestFreeze([&] { return Macros::AddStatements().ImportAsync({path}); });
    // The second import of the same file must first delete the sales of the first one.
    return FormatMs(
        std::max(firstFreeze, MeasureLongestFreeze([&] { return Macros::AddStatements().ImportAsync({path}); })));
}

} // namespace Velmora
