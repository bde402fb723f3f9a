#include "Cases.h"
#include "Measure.h"
#include "agency/Sales.h"
#include "catalogue/AssetDigest.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "support/WaitFor.h"

namespace Velmora {

QString MeasureAssetDigest() {
    OpenCatalogue();
    auto selection = Dbs::Assets().AsList();
    selection.resize(10'000);
    return FormatMs(MeasureMedian([&] {
        return MeasureMs([&] {
            // One question to each of its parts, which are worked out whole.
            const AssetDigest digest(selection);
            digest.Field<QString>(FieldDef::Title);
            digest.Terms();
            digest.GetReleaseErrorCount();
        });
    }));
}

namespace {

/// All sales in one array, each with the number of its asset, and the assets' terms likewise: what adding them up costs
/// when nothing has to be looked up.
class PlainTotals {
public:
    PlainTotals() {
        QHash<QString, int> numbers;
        QHash<qint32, int> terms;
        for (const auto& asset : Dbs::Assets()) {
            numbers.insert(asset->MasterID(), int(termsOf_.size()));
            auto& own = termsOf_.emplace_back();
            for (const qint32 id : asset->Data().TermRefs.IDs) {
                const auto known = terms.constFind(id);
                own.push_back(known != terms.cend() ? *known : *terms.insert(id, int(terms.size())));
            }
        }
        for (const auto& sale : Dbs::Sales())
            if (const int asset = numbers.value(sale->AssetMasterID(), -1); asset >= 0)
                lines_.emplace_back(asset, sale->Data());
        termCount_ = terms.size();
    }

    void AddUp() const {
        std::vector<AssetSaleAggregate> assets(termsOf_.size());
        for (const auto& [asset, sale] : lines_)
            assets[asset].Aggregate(sale, false, 1);
        std::vector<SaleAggregate> terms(termCount_);
        for (size_t i = 0; i < assets.size(); ++i)
            for (const int term : termsOf_[i])
                terms[term].Add(assets[i]);
    }

private:
    std::vector<std::pair<int, SaleFields>> lines_;
    std::vector<std::vector<int>> termsOf_;
    size_t termCount_ = 0;
};

} // namespace

QString MeasureSaleTotals() {
    OpenCatalogue();
    const PlainTotals array;
    const double plain = MeasureMedian([&] { return MeasureMs([&] { array.AddUp(); }); });
    const double totals = MeasureMedian([] {
        return MeasureMs([] {
            WaitFor(Dbs::Sales().AggregateAssetSales());
            WaitFor(Dbs::Sales().AggregateTermSales());
        });
    });
    return FormatComparison(totals, "a plain loop", plain);
}

} // namespace Velmora
