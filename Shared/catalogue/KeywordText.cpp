#include "catalogue/KeywordText.h"

#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "runtime/Options.h"

#include <QCollator>

namespace Velmora {

namespace {

/// A locale and a collator take long to make.
struct Culture {
    const Language* language = nullptr;
    QLocale locale;
    QCollator collator;

    static const Culture& Current() {
        static Culture culture;
        const Language& wanted = KeywordText::Language();
        if (culture.language != &wanted)
            culture = {&wanted, wanted.CultureInfo(), QCollator(wanted.CultureInfo())};
        return culture;
    }
};

} // namespace

const Language& KeywordText::Language() {
    return Refs::Languages().GetForLocale(Dbs::Options().Data().KeywordLanguage);
}

QString KeywordText::Lower(const QString& text) {
    return Culture::Current().locale.toLower(text);
}

QString KeywordText::Fold(const QString& text) {
    return Lower(text).normalized(QString::NormalizationForm_C);
}

int KeywordText::Compare(const QString& a, const QString& b) {
    return Culture::Current().collator.compare(a, b);
}

} // namespace Velmora
