#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"
#include "base/Task.h"
#include "runtime/FormatValue.h"

#include <QLocale>
#include <QMap>
#include <QStringList>
#include <QVersionNumber>

#include <concepts>
#include <optional>
#include <span>
#include <vector>

namespace Velmora {

enum class Phrase;

/// Small functions that the whole program shares. They keep no state, and any thread may call them.
class Util {
public:
    // Searching texts. Case never counts, by the rules that Unicode has for all languages.

    static bool StringContains(const QString& text, const QString& part) {
        return text.contains(part, Qt::CaseInsensitive);
    }

    static bool StringContainsWholeWord(const QString& text, const QString& word);

    static bool StringEquals(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

    /// A text to compare with others that come from elsewhere: accents stand with their letters, which a Mac keeps
    /// apart, and Turkish has one i in place of four, since I and İ are the capitals of other letters there.
    static QString NormalizeForComparison(const QString& text);

    /// The words that a search text asks for. What stands in quotes is one word.
    static QStringList ParseFindString(const QString& text);

    // Keywords.

    /// The keywords in a text that somebody typed or pasted, or that a file brought along: lower-case, each once, in
    /// their order. With `smartSplit` it finds out what separates them.
    static QStringList ConditionKeywordString(const QString& text, bool smartSplit, const QLocale& keywordLanguage);
    static QString SmartKeywordSplit(const QString& text);

    /// Whether there is any Chinese, Japanese or Korean character, Hiragana aside.
    static bool IsCJKText(const QString& text);

    // Making texts.

    /// Fills in {0}, {1} … from the values, each with an alignment and a format if need be: "{0,-8}", "{1:N2}". Without
    /// values the text stays as it is, braces and all. So does a text that cannot be filled in; that is reported.
    static QString SafeFormat(const QString& format, const std::vector<FormatValue>& values);

    /// At most so many characters, and an ellipsis if there were more.
    static QString TruncateString(const QString& text, int maximum);

    /// The next name of its kind: "Sea" becomes "Sea 2", and that "Sea 3".
    static QString AppendStringSuffix(const QString& name);

    static Phrase PlurifyRscIndex(int count, Phrase singularPhrase, Phrase pluralPhrase) {
        return count == 1 ? singularPhrase : pluralPhrase;
    }

    static QString PlurifyLabel(int count, Phrase singularPhrase, Phrase pluralPhrase, bool lowerCase);

    /// Puts phrases into a page: {{123}} becomes phrase 123, safe as HTML.
    static QString ReplaceTokens(const QString& page);

    /// The text with an x for each letter and a 0 for each digit. A report may hold it although the text may name
    /// people: it still shows separators and quotes.
    static QString MaskLettersAndDigits(QString text);

    static QString StringDictToString(const QMap<QString, QString>& entries);

    /// The first three numbers of a version.
    static QString VersionAsVerboseString(const QVersionNumber& version);

    // Numbers. These texts have a point for the decimals and no groups, whatever the locale.

    static QString As5DecimalString(const Decimal& value) { return value.ToString(5); }

    static QString As2DecimalString(const Decimal& value) { return value.ToString(2); }

    /// 0.125 is "12%".
    static QString AsPercentString(const Decimal& fraction) { return (fraction * 100).ToString(0) + '%'; }

    /// 0.125 is "12.50".
    static QString As2DecimalPercentString(const Decimal& fraction) { return (fraction * 100).ToString(2); }

    /// -1 when it is no number.
    static int Extract1000SeparatedNumber(const QString& text);

    struct Trend {
        double RSquared = 0;
        double YIntercept = 0;
        double Slope = 0;
    };

    /// The straight line that fits the points best. It is not finite when all x are the same.
    static Trend LinearRegression(std::span<const double> x, std::span<const double> y);

    template <std::integral Bank>
    static constexpr Bank ApplyFlagToFlagBank(bool set, Bank bank, Bank mask) {
        return set ? bank | mask : bank & ~mask;
    }

    // Dates.

    /// How a locale writes a date, day, month and year without the weekday, as a pattern of QLocale.
    static QString GetDatePatternWithoutWeekday(const QLocale& locale);

    /// In the user's locale, with all digits of the year. Empty for no date.
    static QString GetSmartDateString(const std::optional<DateTime>& value);
    static QString GetSmartDateTimeString(const std::optional<DateTime>& value);

    /// Days since 1970 in 16 bits. 0, which is also what a date outside 1970 to 2149 becomes, stands for none.
    static quint16 DateToEpochDays(const std::optional<DateTime>& value);
    static std::optional<DateTime> EpochDaysToDate(quint16 days);

    /// Months since January 2000, which is also what earlier dates count as.
    static int MonthsSince2000(const DateTime& value);
    static DateTime DateSince2000(int months);

    /// Not before November 2016, when the agency's portal opened.
    static std::optional<DateTime> DateSinceKRT(const std::optional<DateTime>& value);

    /// What a value that has grown since a date makes per month.
    static Decimal ValuePerMonth(const Decimal& value, const std::optional<DateTime>& since);

    /// Reads "2021-07-31" and "07/31/2021", with any separator. Throws Exception for anything else.
    static DateTime ParseDateType_YYYY_MM_DD(const QString& text, QChar separator);
    static DateTime ParseDateType_MM_DD_YYYY(const QString& text, QChar separator);

    /// A place in a video: "01:02:03:12".
    static QString TimeSpanWithFrames(qint64 milliseconds, double frameRate);

    /// Keeps a place in a video off its first and last moments, where there is often nothing to see. In milliseconds.
    static qint64 BringTimecodeWithinBounds(qint64 timecode, qint64 duration);

    // Digests. None is an empty array.

    static QByteArray CalcMD5FileHash(const QString& path);

    /// In hexadecimal digits.
    static QString CalcMD5FileString(const QString& path);
    static QByteArray CalcMD5StringHash(const QString& text);
    static QByteArray CalcSHA2Hash(const QString& text);

    // Files. What goes wrong is thrown as Exception.

    static void CreateDirIfNotExists(const QString& path);

    /// Links are removed and never followed.
    static void DeleteDirectoryRecursive(const QString& path, bool withFolderItself);

    /// Replaces the target. The copy can be written to even if the source cannot.
    static void CopyFileAndClearReadOnly(const QString& source, const QString& target);
    static void MakeExecutable(const QString& path);

    /// The size of all files in a folder and those below it, and their number.
    static qint64 CalcDirectorySize(const QString& path, int& fileCount);

    static bool FilePathIsPDF(const QString& path) { return path.endsWith(".pdf", Qt::CaseInsensitive); }

    /// Fit for a page, whatever characters are in the path.
    static QString LocalFileURL(const QString& path);

    /// "1.5 MB", as the locale writes it.
    static QString ReadableFileSize(qint64 bytes);

    /// Text files are UTF-8, unless a byte-order mark says otherwise. A line that can't be that is in the encoding in
    /// which Windows writes the user's language, and so is one that makes no sense as UTF-8 among such lines.
    static QString FileReadAllText(const QString& path);

    /// Another text that doesn't tell its encoding, in either of the two.
    static QString DecodeText(QByteArrayView bytes);

    /// A text file of the program's resources.
    static QString GetData(const QString& name);

    static Task<QString> FileReadAllTextAsync(QString path);
    static Task<QStringList> FileReadAllLinesAsync(QString path);
    static Task<> FileWriteAllTextAsync(QString path, QString text);

    // Else.

    /// Starts a program and does not wait for it. A failure is reported.
    static void ExecProcess(const QString& program, const QStringList& arguments);

    /// How long to wait before the next request, that no more than so many start in a second.
    static qint64 MSToWaitForMaxRate(int perSecond, qint64 elapsedSincePrevious) {
        return std::max<qint64>(1000 / perSecond - elapsedSincePrevious, 0);
    }

    /// Groups of so many items, the last one smaller if need be.
    template <typename T>
    static std::vector<QList<T>> SplitInGroups(const QList<T>& items, int size) {
        std::vector<QList<T>> groups;
        for (qsizetype at = 0; at < items.size(); at += size)
            groups.push_back(items.mid(at, size));
        return groups;
    }
};

} // namespace Velmora
