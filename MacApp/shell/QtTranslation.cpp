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
    // The name includes the country, because Qt's only Portuguese translation is the Brazilian one. If there is no file
    // for the country, Qt looks for one without it.
    const QString name = "qtbase_" + QLocale(Dbs::Options().Data().UILanguage).name();
    if (translator_.load(name, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&translator_);
}

} // namespace Velmora
