#include "catalogue/KeywordText.h"

#include "runtime/Dbs.h"
#include "settings/Options.h"

#include <QCollator>

namespace Velmora {

const Language& KeywordText::Language() {
    return Dbs::Options().KeywordLanguage();
}

QString KeywordText::ToLower(const QString& text, const Velmora::Language& language) {
    // In Turkish, the letter I becomes a dotless ı in lower case. For all other languages use QString::toLower, which
    // is much faster and doesn't copy a text that is already in lower case.
    static const QLocale Turkish("tr");
    return language.Locale == "tr" ? Turkish.toLower(text) : text.toLower();
}

QString KeywordText::Normalize(const QString& text, const Velmora::Language& language) {
    return ToLower(text, language).normalized(QString::NormalizationForm_C);
}

int KeywordText::Compare(const QString& a, const QString& b) {
    // Creating a collator takes long, so keep it until the keyword language changes.
    static QCollator collator;
    static const Velmora::Language* collatorLanguage = nullptr;
    if (const auto& language = Language(); collatorLanguage != &language) {
        collatorLanguage = &language;
        collator = QCollator(language.CultureInfo());
    }
    return collator.compare(a, b);
}

} // namespace Velmora
