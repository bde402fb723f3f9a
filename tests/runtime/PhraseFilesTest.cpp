#include "runtime/Util.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QRegularExpression>

#include <set>

namespace Velmora {

namespace {

using PhraseFilesTest = TestWorld;

QStringList LinesOf(const QString& file) {
    QStringList lines = Util::FileReadAllText(Env::GetResourcePath(file)).split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

/// With their formats, and the braces that belong to none.
std::set<std::string> PlaceholdersOf(const QString& text) {
    static const QRegularExpression placeholder(QStringLiteral(R"(\{\d+[^{}]*\}|[{}])"));
    std::set<std::string> found;
    for (const auto& match : placeholder.globalMatch(text))
        found.insert(match.captured().toStdString());
    return found;
}

TEST_F(PhraseFilesTest, EveryPhraseHasAnEnglishTextAndEveryEnglishTextAPhrase) {
    const QStringList english = LinesOf("texten.txt");
    const QString header = Util::FileReadAllText(Env::GetResourcePath("../../Shared/runtime/Phrase.h"));
    std::set<int> named;
    for (const auto& match : QRegularExpression(R"(\n    (\w+) = (\d+),)").globalMatch(header)) {
        const int number = match.captured(2).toInt();
        EXPECT_TRUE(named.insert(number).second) << "Two names for line " << number;
        EXPECT_EQ(english.value(number).isEmpty(), match.captured(1) == "NoText") << qPrintable(match.captured(1));
    }
    ASSERT_FALSE(named.empty());
    for (int number = 0; number < english.size(); ++number)
        EXPECT_TRUE(english[number].isEmpty() || named.contains(number)) << "No name for line " << number;
}

TEST_F(PhraseFilesTest, EveryTranslationHasAllPhrasesWithTheSamePlaceholders) {
    const QStringList english = LinesOf("texten.txt");
    for (const QString& file : QDir(Env::GetResourcePath({})).entryList({"text*.txt"})) {
        SCOPED_TRACE(file.toStdString());
        const QStringList lines = LinesOf(file);
        EXPECT_EQ(lines.size(), english.size());
        for (int number = 0; number < std::min(lines.size(), english.size()); ++number) {
            SCOPED_TRACE(QStringLiteral("Phrase %1: %2").arg(number).arg(english[number]).toStdString());
            EXPECT_EQ(lines[number].trimmed().isEmpty(), english[number].trimmed().isEmpty());
            EXPECT_EQ(PlaceholdersOf(lines[number]), PlaceholdersOf(english[number]));
        }
    }
}

} // namespace

} // namespace Velmora
