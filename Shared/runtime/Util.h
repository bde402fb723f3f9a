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
#include <stop_token>
#include <vector>

namespace Velmora {

enum class Phrase;

/// Small functions for the whole program. They keep no state, and any thread may call them.
class Util {
public:
    // Searching texts. Upper and lower case make no difference.

    static bool StringContains(const QString& text, const QString& part) {
        return text.contains(part, Qt::CaseInsensitive);
    }

    static bool StringContainsWholeWord(const QString& text, const QString& word);

    static bool StringEquals(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

    /// Changes a text so that it can be compared with texts from other sources. Combines each letter with its accent,
    /// because macOS stores them as two characters. Replaces the Turkish letters İ and ı with i, because ignoring upper
    /// and lower case isn't enough to make them equal.
    static QString NormalizeForComparison(const QString& text);

    /// Returns the words of a search text. Words in quotes count as one.
    static QStringList ParseFindString(const QString& text);

    // Keywords.

    /// Returns the keywords in a text that the user has typed or pasted, or that comes from a file. They are in lower
    /// case, in their order and without duplicates. With `smartSplit`, guesses which characters separate them.
    static QStringList ConditionKeywordString(const QString& text, bool smartSplit, const QLocale& keywordLanguage);
    /// Guesses which characters separate the keywords of a text, and replaces them with commas.
    static QString SmartKeywordSplit(const QString& text);

    /// True if the text contains a character from U+30A0 to U+2FA1F. These are mostly Chinese, Japanese and Korean
    /// ones, without Hiragana. Some others, such as emoji, are among them, too.
    static bool IsCJKText(const QString& text);

    // Creating texts.

    /// Replaces {0}, {1} … with the values. A placeholder may contain a width and a format: "{0,-8}", "{1:N2}". Without
    /// values, the text stays unchanged, including all braces. If a placeholder is invalid, the text stays unchanged,
    /// too, and the error is reported to our backend.
    static QString SafeFormat(const QString& format, const std::vector<FormatValue>& values);

    /// Cuts a text off after this many characters and appends an ellipsis. Doesn't change shorter texts.
    static QString TruncateString(const QString& text, int maximum);

    /// Joins names in alphabetical order, for a warning. If there are more than 20, lists the first 20 and adds the
    /// number of the others: "Moon, Rocket, …, Venus, +9".
    static QString JoinNamesUpToLimit(QStringList names);

    /// Returns the next name in a series: "Sea" becomes "Sea 2", and "Sea 2" becomes "Sea 3".
    static QString AppendStringSuffix(const QString& name);

    /// Returns the phrase that the user's language needs for this count. Some languages use the singular for zero, too.
    /// So don't pass 0 if the singular phrase itself contains the digit 1, such as "1 file added".
    static Phrase PlurifyRscIndex(int count, Phrase singularPhrase, Phrase pluralPhrase);

    static QString PlurifyLabel(int count, Phrase singularPhrase, Phrase pluralPhrase, bool lowerCase);

    /// Inserts texts into an HTML page: {{123}} becomes the escaped text of phrase 123.
    static QString ReplaceTokens(const QString& page);

    /// Replaces each letter with x and each digit with 0. So a report can show the separators and quotes of a text, but
    /// not the names of people in it.
    static QString MaskLettersAndDigits(QString text);

    /// Returns all entries as one text: "{name=value,other=value}".
    static QString StringDictToString(const QMap<QString, QString>& entries);

    /// Returns the first three numbers of a version, such as "4.2.1".
    static QString VersionAsVerboseString(const QVersionNumber& version);

    // Numbers. All functions that return a text use a decimal point and no group separators, whatever the locale.

    static QString As5DecimalString(const Decimal& value) { return value.ToString(5); }

    static QString As2DecimalString(const Decimal& value) { return value.ToString(2); }

    /// Converts 0.125 to "12%".
    static QString AsPercentString(const Decimal& fraction) { return (fraction * 100).ToString(0) + '%'; }

    /// Converts 0.125 to "12.50".
    static QString As2DecimalPercentString(const Decimal& fraction) { return (fraction * 100).ToString(2); }

    /// Returns the number in a text that may contain group separators, such as "1,234". Returns -1 if the text is no
    /// number.
    static int Extract1000SeparatedNumber(const QString& text);

    struct Trend {
        double RSquared = 0;
        double YIntercept = 0;
        double Slope = 0;
    };

    /// Returns the straight line that fits the points best. Its values aren't finite if all x are equal.
    static Trend LinearRegression(std::span<const double> x, std::span<const double> y);

    template <std::integral Bank>
    static constexpr Bank ApplyFlagToFlagBank(bool set, Bank bank, Bank mask) {
        return set ? bank | mask : bank & ~mask;
    }

    // Dates.

    /// Returns the pattern, as QLocale uses it, for a date with day, month and year but no weekday: "d MMMM yyyy".
    static QString GetDatePatternWithoutWeekday(const QLocale& locale);

    /// Returns a date in the format of the user's locale, but always with four digits for the year. Returns an empty
    /// text if there is no date.
    static QString GetSmartDateString(const std::optional<DateTime>& value);
    static QString GetSmartDateTimeString(const std::optional<DateTime>& value);

    /// Converts a date to the number of days since 1970. Returns 0 if there is no date, or if it isn't between 1970 and
    /// 2149.
    static quint16 DateToEpochDays(const std::optional<DateTime>& value);
    static std::optional<DateTime> EpochDaysToDate(quint16 days);

    /// Returns the number of months since January 2000. Returns 0 for earlier dates.
    static int MonthsSince2000(const DateTime& value);
    static DateTime DateSince2000(int months);

    /// Returns the date, or November 1, 2016 if the date is earlier. On that day, the agency's portal opened.
    static std::optional<DateTime> DateSinceKRT(const std::optional<DateTime>& value);

    /// Returns the average per month of a value that has grown from zero since this date. Returns 0 if there is no date
    /// or less than a day has passed.
    static Decimal ValuePerMonth(const Decimal& value, const std::optional<DateTime>& since);

    /// These two functions read dates such as "2021-07-31" and "07/31/2021", with any separator. They throw Exception
    /// if the text is no date.
    static DateTime ParseDateType_YYYY_MM_DD(const QString& text, QChar separator);
    static DateTime ParseDateType_MM_DD_YYYY(const QString& text, QChar separator);

    /// Returns the full year if `year` has only its last two digits: 21 becomes 2021. But 98 becomes 1998, because
    /// nobody has photos of 2098. Doesn't change years from 100 on.
    static int CompleteYear(int year) { return year >= 100 ? year : year + (year < 50 ? 2000 : 1900); }

    /// Returns a time in a video as hours, minutes, seconds and frames: "01:02:03:12".
    static QString TimeSpanWithFrames(qint64 milliseconds, double frameRate);

    /// Moves a time away from the beginning and the end of a video, where the picture is often black. Both parameters
    /// are in milliseconds.
    static qint64 BringTimecodeWithinBounds(qint64 timecode, qint64 duration);

    // Digests. The result is empty if the file doesn't exist or an error occurs.

    /// A stop ends the calculation early, with an empty result.
    static QByteArray CalcMD5FileHash(const QString& path, const std::stop_token& stop = {});

    /// Returns the digest in hexadecimal digits.
    static QString CalcMD5FileString(const QString& path);
    static QByteArray CalcMD5StringHash(const QString& text);
    static QByteArray CalcSHA2Hash(const QString& text);

    // Files. If one of these functions fails, it throws a std::exception, which isn't always of our own class
    // Exception.

    static void CreateDirIfNotExists(const QString& path);

    /// Deletes everything in a folder and, if requested, the folder itself. If it contains a link, the link is deleted,
    /// but not the file that it leads to.
    static void DeleteDirectoryRecursive(const QString& path, bool withFolderItself);

    /// Copies a file and replaces the target. The copy is writable even if the source is read-only.
    static void CopyFileAndClearReadOnly(const QString& source, const QString& target);
    static void MakeExecutable(const QString& path);

    /// Returns the total size of all files in a folder and its subfolders, and stores their number in `fileCount`.
    static qint64 CalcDirectorySize(const QString& path, int& fileCount);

    static bool FilePathIsPDF(const QString& path) { return path.endsWith(".pdf", Qt::CaseInsensitive); }

    /// Returns the path as a file:// address for an HTML page. Special characters are escaped.
    static QString LocalFileURL(const QString& path);

    /// Returns a size such as "1.5 MB" in the format of the user's locale.
    static QString ReadableFileSize(qint64 bytes);

    /// Reads a text file. It is decoded as UTF-8, unless it begins with a byte order mark of another encoding. Lines
    /// that are clearly not UTF-8 are decoded with the old Windows encoding of the user's language. If there are many
    /// such lines, this also applies to lines in which UTF-8 gives nonsense, such as an Arabic letter at the end of an
    /// English word.
    static QString FileReadAllText(const QString& path);

    /// Decodes a text of unknown encoding. It is either UTF-8 or the old Windows encoding of the user's language.
    static QString DecodeText(QByteArrayView bytes);

    /// Reads a text file from the program's resources.
    static QString GetData(const QString& name);

    static Task<QString> FileReadAllTextAsync(QString path);
    static Task<QStringList> FileReadAllLinesAsync(QString path);
    static Task<> FileWriteAllTextAsync(QString path, QString text);

    // Other functions.

    /// Starts a program and doesn't wait for it. Reports a failure to our backend.
    static void ExecProcess(const QString& program, const QStringList& arguments);

    /// Returns how many milliseconds to wait before the next request, so that at most `perSecond` requests start in a
    /// second.
    static qint64 MSToWaitForMaxRate(int perSecond, qint64 elapsedSincePrevious) {
        return std::max<qint64>(1000 / perSecond - elapsedSincePrevious, 0);
    }

    /// Splits a list into groups of this size. The last group may be smaller.
    template <typename T>
    static std::vector<QList<T>> SplitInGroups(const QList<T>& items, int size) {
        std::vector<QList<T>> groups;
        for (qsizetype at = 0; at < items.size(); at += size)
            groups.push_back(items.mid(at, size));
        return groups;
    }
};

} // namespace Velmora
