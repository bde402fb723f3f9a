#include "Cases.h"
#include "Measure.h"
#include "StandIn/SampleVocabulary.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"
#include "support/WaitFor.h"

#include <QFile>

namespace Velmora {

/// Adds known and new keywords to a vocabulary of a million terms.
QString MeasureKeywordEntry() {
    OpenCatalogue();
    auto& terms = Dbs::Terms();
    for (qint32 id = 10'000'000; terms.Count() < 1'000'000; ++id)
        terms.AddOrUpdate(std::make_shared<Term>(id, QStringLiteral("Keyword %1").arg(id)));
    terms.FindOrAddTerm("first");
    int typedCount = 0;
    const double milliseconds = MeasureMedian([&] {
        return MeasureMs([&] {
            terms.FindOrAddTerm(QStringLiteral("KEYWORD %1").arg(10'100'000 + typedCount));
            terms.FindOrAddTerm(QStringLiteral("new %1").arg(++typedCount));
        });
    });
    return QStringLiteral("%1 µs").arg(milliseconds * 1000, 0, 'f', 0);
}

/// Searches all assets for a word that none of them contains.
QString MeasureAssetSearch() {
    OpenCatalogue();
    const auto assets = Dbs::Assets().AsList();
    return FormatMs(MeasureMedian([&] {
        return MeasureMs([&] {
            const FilterData filter("xylophone");
            for (const auto& asset : assets)
                if (asset->PassesFilter(filter))
                    qFatal("No asset has this word");
        });
    }));
}

/// Switches the keyword language to German and back. The vocabulary has 100,000 terms, and all of them are in the
/// catalogue.
QString MeasureVocabularyFreeze() {
    OpenCatalogue();
    const Language& english = Refs::Languages().DefaultLanguage();
    const Language& german = Refs::Languages().GetForLocale("de");
    qint32 lastKnownID = 10'100'000;
    for (const Language* language : {&english, &german}) {
        Terms::Vocabulary vocabulary;
        for (qint32 id = 10'000'001; id <= 10'100'002; ++id) {
            vocabulary[id].Text = QStringLiteral("%1 %2").arg(language->DisplayName).arg(id);
            if (id <= lastKnownID)
                Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, "Keyword"));
        }
        QFile file(Env::DataPathRuntime() + QStringLiteral("/tdata%1-1.data").arg(language->Index));
        if (!file.open(QFile::WriteOnly))
            return file.errorString();
        file.write(SampleVocabulary::MakeTermDataFile(vocabulary, *language));
    }
    Singleton<RuntimeItems>::Instance().ScanFolder();
    WaitFor(Macros::LoadTermData().LoadAsync());
    double longestFreeze = 0;
    for (const Language* language : {&german, &english}) {
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = language; });
        longestFreeze =
            std::max(longestFreeze, MeasureLongestFreeze([] { return Macros::LoadTermData().LoadAsync(); }));
        // Check that the vocabulary was loaded. This takes a term that isn't in the catalogue yet, since the others
        // keep their texts.
        const qint32 id = ++lastKnownID;
        if (Dbs::Terms()[id]->EnglishText() != QStringLiteral("%1 %2").arg(language->DisplayName).arg(id))
            return QStringLiteral("failed");
    }
    return FormatMs(longestFreeze);
}

} // namespace Velmora
