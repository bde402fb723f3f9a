#include "runtime/Phrases.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QFile>
#include <QRegularExpression>
#include <QSet>

#include <mutex>

namespace Velmora {

namespace {

const QString English = QStringLiteral("en");

/// Reports a missing text, but only once, because lists get the same text again and again.
void ReportMissingOnce(const QString& language, Phrase phrase) {
    static std::mutex mutex;
    static QSet<std::pair<QString, int>> reported;
    {
        const std::scoped_lock lock(mutex);
        const auto known = reported.size();
        reported.insert({language, int(phrase)});
        if (reported.size() == known)
            return;
    }
    VL::ReportAppEvent(AppEvent::PhraseMissing, nullptr, QStringLiteral("%1: %2").arg(language).arg(int(phrase)));
}

QStringList ReadLines(const QString& path) {
    static const QRegularExpression lineEnd(QStringLiteral("\r\n|\r|\n"));
    // Don't call Util::FileReadAllText. To decode a damaged file, it uses the program's language, which isn't known
    // before this file is loaded.
    const QByteArray bytes = ReadWholeFile(path);
    QStringDecoder decode(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8),
                          QStringConverter::Flag::Stateless);
    auto lines = QString(decode(bytes)).split(lineEnd);
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

} // namespace

Phrases::Phrases() {
    Load(English);
}

Phrases& Phrases::Current() {
    static Phrases phrases;
    return phrases;
}

void Phrases::Load(const QString& language) {
    auto texts = std::make_unique<Texts>(language, LoadStrings(language));
    if (language != English)
        texts->english = LoadStrings(English);
    currentTexts_ = allTexts_.emplace_back(std::move(texts)).get();
    const bool hasSpaceBeforeColon = GetInterfaceLanguage(language).hasSpaceBeforeColon;
    Literals::LabelSeparator = Literals::FrenchLabelSeparator.sliced(hasSpaceBeforeColon ? 0 : 1);
    Literals::LabelColon = Literals::LabelSeparator.chopped(1);
}

void Phrases::Reset(const QString& language) {
    Load(language);
    LanguageChanged();
}

QString Phrases::operator[](Phrase phrase) const {
    const Texts& texts = *currentTexts_.load();
    if (const QString text = texts.translated.value(int(phrase)); !text.isEmpty())
        return text;
    if (const QString text = texts.english.value(int(phrase)); !text.isEmpty())
        return text;
    ReportMissingOnce(texts.language, phrase);
    return Literals::UnknownCode.toString();
}

QStringList Phrases::LoadStrings(const QString& language) {
    QStringList texts;
    try {
        texts = ReadLines(Env::GetResourcePath("text" + language + ".txt"));
        const auto& find = Env::Current().FindDownloadedPhrases;
        const QString downloaded = find ? find(language) : QString();
        if (!QFile::exists(downloaded))
            return texts;
        // The downloaded file is usually newer than the one in the resources, so its texts have priority. But after an
        // upgrade of the program, it may lack some texts.
        const QStringList newer = ReadLines(downloaded);
        texts.resize(std::max(texts.size(), newer.size()));
        for (qsizetype i = 0; i < newer.size(); ++i)
            if (!newer[i].isEmpty())
                texts[i] = newer[i];
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::PhrasesNotLoaded, std::current_exception());
    }
    return texts;
}

} // namespace Velmora
