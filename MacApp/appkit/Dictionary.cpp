#include "appkit/Dictionary.h"

#include <QDir>
#include <QLocale>
#include <QStandardPaths>
#include <QStringDecoder>
#include <QStringEncoder>

#include <hunspell.hxx>

namespace Velmora {

std::shared_ptr<const Dictionary> Dictionary::Load(const QString& language) {
    const QLocale locale(language);
    // The program checks only words in Latin letters. A Greek dictionary, for example, would reject all of them.
    if (locale.script() != QLocale::LatinScript)
        return nullptr;
    const QString code = locale.name().section('_', 0, 0);
    // If the code has no country, prefer the country with the same code: "pt" means Portugal here, while QLocale
    // assumes Brazil.
    const QString name = language == code ? code + '_' + code.toUpper() : locale.name();
    const QStringList folders =
        QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, "hunspell", QStandardPaths::LocateDirectory);
    // The last pattern finds the dictionaries of all other countries, because a similar one is better than none.
    for (const QString& pattern : QStringList{name, locale.name(), code, code + "_??"})
        for (const QString& folder : folders)
            for (const QFileInfo& file : QDir(folder).entryInfoList({pattern + ".dic"}, QDir::Files | QDir::Readable))
                if (const QString path = folder + '/' + file.completeBaseName(); QFile::exists(path + ".aff"))
                    return std::make_shared<Dictionary>(path);
    return nullptr;
}

Dictionary::Dictionary(const QString& path)
    : hunspell_(std::make_unique<Hunspell>(QFile::encodeName(path + ".aff").constData(),
                                           QFile::encodeName(path + ".dic").constData())),
      encoding_(QByteArray::fromStdString(hunspell_->get_dict_encoding())) {
    if (!QStringEncoder(encoding_.constData()).isValid())
        encoding_ = "ISO-8859-1";
}

Dictionary::~Dictionary() = default;

std::string Dictionary::EncodeWord(QString word) const {
    word.replace(u'’', u'\'');
    return QByteArray(QStringEncoder(encoding_.constData()).encode(word)).toStdString();
}

bool Dictionary::Knows(const QString& word) const {
    const std::scoped_lock lock(mutex_);
    return hunspell_->spell(EncodeWord(word));
}

QStringList Dictionary::GetGuesses(const QString& word) const {
    const std::scoped_lock lock(mutex_);
    QStringList guesses;
    for (const std::string& guess : hunspell_->suggest(EncodeWord(word)))
        guesses << QString(QStringDecoder(encoding_.constData()).decode(QByteArrayView(guess)));
    return guesses;
}

} // namespace Velmora
