#include "runtime/Util.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QRegularExpression>

#include <map>
#include <set>

namespace Velmora {

namespace {

/// Checks the texts that the program shows. Line 7 of texten.txt has the English text of the phrase with the number 7,
/// and the same line of textde.txt has the German one.
class PhraseFilesTest : public TestWorld {
protected:
    static QStringList ReadLines(const QString& file) {
        QStringList lines = Util::FileReadAllText(Env::GetResourcePath(file)).split('\n');
        if (lines.last().isEmpty())
            lines.removeLast();
        return lines;
    }

    /// Returns the names of all phrases in the source code, by their numbers.
    static std::multimap<int, QString> ReadPhraseNames() {
        const QString header = Util::FileReadAllText(Env::GetResourcePath("../../Shared/runtime/Phrase.h"));
        std::multimap<int, QString> names;
        for (const auto& match : QRegularExpression(R"(\n    (\w+) = (\d+),)").globalMatch(header))
            names.emplace(match.captured(2).toInt(), match.captured(1));
        return names;
    }

    /// Returns the placeholders of a text, including their formats, such as "{0:d}". Single braces, which belong to no
    /// placeholder, are returned, too.
    static std::set<std::string> FindPlaceholders(const QString& text) {
        static const QRegularExpression placeholder(QStringLiteral(R"(\{\d+[^{}]*\}|[{}])"));
        std::set<std::string> found;
        for (const auto& match : placeholder.globalMatch(text))
            found.insert(match.captured().toStdString());
        return found;
    }
};

TEST_F(PhraseFilesTest, EveryPhraseOfTheSourceCodeHasAnEnglishText) {
    const QStringList englishTexts = ReadLines("texten.txt");
    const auto phraseNames = ReadPhraseNames();
    ASSERT_FALSE(phraseNames.empty());
    for (const auto& [number, name] : phraseNames) {
        // Only the phrase NoText is empty on purpose.
        EXPECT_EQ(englishTexts.value(number).isEmpty(), name == "NoText") << name.toStdString();
        EXPECT_EQ(phraseNames.count(number), 1u) << "two phrases have the number " << number;
    }
}

TEST_F(PhraseFilesTest, EveryEnglishTextBelongsToAPhraseOfTheSourceCode) {
    const QStringList englishTexts = ReadLines("texten.txt");
    const auto phraseNames = ReadPhraseNames();
    for (int number = 0; number < englishTexts.size(); ++number)
        EXPECT_TRUE(englishTexts[number].isEmpty() || phraseNames.contains(number))
            << "no phrase has the number " << number << ": " << englishTexts[number].toStdString();
}

TEST_F(PhraseFilesTest, EveryTranslationHasAllPhrasesWithTheSamePlaceholdersAsInEnglish) {
    const QStringList englishTexts = ReadLines("texten.txt");
    for (const QString& file : QDir(Env::GetResourcePath({})).entryList({"text*.txt"})) {
        SCOPED_TRACE(file.toStdString());
        const QStringList translations = ReadLines(file);
        EXPECT_EQ(translations.size(), englishTexts.size());
        for (int number = 0; number < std::min(translations.size(), englishTexts.size()); ++number) {
            const QString &translation = translations[number], &english = englishTexts[number];
            SCOPED_TRACE(QStringLiteral("Phrase %1: %2").arg(number).arg(english).toStdString());
            EXPECT_EQ(translation.trimmed().isEmpty(), english.trimmed().isEmpty()) << "only one of the texts is empty";
            // The program replaces placeholders such as {0} with values.
            EXPECT_EQ(FindPlaceholders(translation), FindPlaceholders(english));
        }
    }
}

} // namespace

} // namespace Velmora
