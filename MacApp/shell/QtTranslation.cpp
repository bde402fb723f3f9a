#include "shell/QtTranslation.h"

#include "runtime/Dbs.h"
#include "runtime/Phrases.h"
#include "settings/Options.h"

#include <QCoreApplication>
#include <QLibraryInfo>

namespace Velmora {

QtTranslation::QtTranslation() {
    LoadTranslation();
    onLanguage_ = Phrases::Current().LanguageChanged.connect([this] { LoadTranslation(); });
}

void QtTranslation::LoadTranslation() {
    QCoreApplication::removeTranslator(&translator_);
    // With its country, since Qt's only Portuguese is Brazil's. Qt drops the country where no file has it.
    const QString name = "qtbase_" + QLocale(Dbs::Options().Data().UILanguage).name();
    if (translator_.load(name, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&translator_);
}

} // namespace Velmora
