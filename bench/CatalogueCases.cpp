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
            // An AssetDigest summarises the fields, keywords and releases of the selected assets. It does so when they
            // are first needed, so query one of each.
            const AssetDigest digest(selection);
            digest.Field<QString>(FieldDef::Title);
            digest.Terms();
            digest.GetReleaseErrorCount();
        });
    }));
}

namespace {

/// The fastest way to add up the sales of assets and terms, as a baseline. Arrays replace all lookups: each sale has
/// the index of its asset, and each asset the indexes of its terms.
class PlainSaleTotals {
public:
    PlainSaleTotals() {
        QHash<QString, int> assetIndexes;
        QHash<qint32, int> termIndexes;
        for (const auto& asset : Dbs::Assets()) {
            assetIndexes.insert(asset->MasterID(), int(termsByAsset_.size()));
            auto& assetTerms = termsByAsset_.emplace_back();
            for (const qint32 id : asset->Data().TermRefs.IDs) {
                const auto knownIndex = termIndexes.constFind(id);
                assetTerms.push_back(
                    knownIndex != termIndexes.cend() ? *knownIndex : *termIndexes.insert(id, int(termIndexes.size())));
            }
        }
        for (const auto& sale : Dbs::Sales())
            if (const int asset = assetIndexes.value(sale->AssetMasterID(), -1); asset >= 0)
                sales_.emplace_back(asset, sale->Data());
        termCount_ = termIndexes.size();
    }

    void AddUp() const {
        std::vector<AssetSaleAggregate> assets(termsByAsset_.size());
        for (const auto& [asset, sale] : sales_)
            assets[asset].Aggregate(sale, false, 1);
        std::vector<SaleAggregate> terms(termCount_);
        for (size_t i = 0; i < assets.size(); ++i)
            for (const int term : termsByAsset_[i])
                terms[term].Add(assets[i]);
    }

private:
    std::vector<std::pair<int, SaleFields>> sales_;
    std::vector<std::vector<int>> termsByAsset_;
    size_t termCount_ = 0;
};

} // namespace

QString MeasureSaleTotals() {
    OpenCatalogue();
    const PlainSaleTotals plainTotals;
    const double plain = MeasureMedian([&] { return MeasureMs([&] { plainTotals.AddUp(); }); });
    const double totals = MeasureMedian([] {
        return MeasureMs([] {
            WaitFor(Dbs::Sales().AggregateAssetSales());
            WaitFor(Dbs::Sales().AggregateTermSales());
        });
    });
    return FormatComparison(totals, "a plain loop", plain);
}

} // namespace Velmora
