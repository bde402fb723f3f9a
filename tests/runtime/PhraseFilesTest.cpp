#include "runtime/Util.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QRegularExpression>

#include <set>

namespace Velmora {

namespace {

using PhraseFilesTest = TestWorld;

QStringList ReadLines(const QString& file) {
    QStringList lines = Util::FileReadAllText(Env::GetResourcePath(file)).split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

/// Returns the placeholders of a text, including their formats. Single braces, which belong to no placeholder, are
/// returned, too.
std::set<std::string> FindPlaceholders(const QString& text) {
    static const QRegularExpression placeholder(QStringLiteral(R"(\{\d+[^{}]*\}|[{}])"));
    std::set<std::string> found;
    for (const auto& match : placeholder.globalMatch(text))
        found.insert(match.captured().toStdString());
    return found;
}

TEST_F(PhraseFilesTest, EveryPhraseHasAnEnglishTextAndEveryEnglishTextAPhrase) {
    const QStringList english = ReadLines("texten.txt");
    const QString header = Util::FileReadAllText(Env::GetResourcePath("../../Shared/runtime/Phrase.h"));
    std::set<int> phraseNumbers;
    for (const auto& match : QRegularExpression(R"(\n    (\w+) = (\d+),)").globalMatch(header)) {
        const int number = match.captured(2).toInt();
        EXPECT_TRUE(phraseNumbers.insert(number).second) << "Two phrases have the line " << number;
        EXPECT_EQ(english.value(number).isEmpty(), match.captured(1) == "NoText") << qPrintable(match.captured(1));
    }
    ASSERT_FALSE(phraseNumbers.empty());
    for (int number = 0; number < english.size(); ++number)
        EXPECT_TRUE(english[number].isEmpty() || phraseNumbers.contains(number)) << "No phrase has the line " << number;
}

TEST_F(PhraseFilesTest, EveryTranslationHasAllPhrasesWithTheSamePlaceholders) {
    const QStringList english = ReadLines("texten.txt");
    for (const QString& file : QDir(Env::GetResourcePath({})).entryList({"text*.txt"})) {
        SCOPED_TRACE(file.toStdString());
        const QStringList lines = ReadLines(file);
        EXPECT_EQ(lines.size(), english.size());
        for (int number = 0; number < std::min(lines.size(), english.size()); ++number) {
            SCOPED_TRACE(QStringLiteral("Phrase %1: %2").arg(number).arg(english[number]).toStdString());
            EXPECT_EQ(lines[number].trimmed().isEmpty(), english[number].trimmed().isEmpty());
            EXPECT_EQ(FindPlaceholders(lines[number]), FindPlaceholders(english[number]));
        }
    }
}

} // namespace

} // namespace Velmora
