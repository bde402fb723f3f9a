#include "Cases.h"
#include "Measure.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "grids/FilterData.h"
#include "runtime/Dbs.h"

namespace Velmora {

/// Typing keywords, known and new ones, into a vocabulary of a million terms.
QString KeywordEntry() {
    OpenCatalogue();
    auto& terms = Dbs::Terms();
    for (qint32 id = 10'000'000; terms.Count() < 1'000'000; ++id)
        terms.AddOrUpdate(std::make_shared<Term>(id, QStringLiteral("Keyword %1").arg(id)));
    terms.FindOrAddTerm("first");
    int typed = 0;
    const double milliseconds = Median([&] {
        return TimeOf([&] {
            terms.FindOrAddTerm(QStringLiteral("KEYWORD %1").arg(10'100'000 + typed));
            terms.FindOrAddTerm(QStringLiteral("new %1").arg(++typed));
        });
    });
    return QStringLiteral("%1 µs").arg(milliseconds * 1000, 0, 'f', 0);
}

/// Looking through all assets for a word that none of them has.
QString AssetSearch() {
    OpenCatalogue();
    const auto assets = Dbs::Assets().AsList();
    return AsText(Median([&] {
        return TimeOf([&] {
            const FilterData filter("xylophone");
            for (const auto& asset : assets)
                if (asset->PassesFilter(filter))
                    qFatal("No asset has this word");
        });
    }));
}

} // namespace Velmora
