#include "viewmodels/DateBaseVM.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Returns the short date format of the user's country, with numbers only and a year of four digits.
QString DisplayPattern() {
    static const QRegularExpression quoted(QStringLiteral("\\s*'[^']*'"));
    static const QRegularExpression monthName(QStringLiteral("MMM+"));
    static const QRegularExpression year(QStringLiteral("y+"));
    return QLocale()
        .dateFormat(QLocale::ShortFormat)
        .remove(quoted)
        .replace(monthName, QStringLiteral("MM"))
        .replace(year, QStringLiteral("yyyy"));
}

/// Returns the format of DisplayPattern without leading zeros, since the user needn't type them.
QString EntryPattern() {
    return DisplayPattern().replace(QStringLiteral("dd"), QStringLiteral("d")).replace("MM", "M");
}

/// Returns a hint how to write a date, with the letters of the user's language, such as T.M.JJJJ in German.
QString EntryHint() {
    const QString letters = Env::rsc(Phrase::DayMonthYearLetters);
    QString hint = EntryPattern().toUpper();
    for (QChar& character : hint)
        if (const auto index = QStringView(u"DMY").indexOf(character); index >= 0 && index < letters.size())
            character = letters[index];
    return hint;
}

struct DateParts {
    /// The numbers in the text. Digits of other scripts, such as Arabic ones, are converted to 0–9.
    QStringList numbers;
    QStringList words;
};

DateParts SplitDateText(const QString& text) {
    static const QRegularExpression part(QStringLiteral("(\\p{Nd}+)|(\\p{L}[\\p{L}\\p{M}]*)"));
    DateParts parts;
    for (auto matches = part.globalMatch(text); matches.hasNext();) {
        const auto match = matches.next();
        if (!match.hasCaptured(1)) {
            parts.words << match.captured(2);
            continue;
        }
        QString& number = parts.numbers.emplace_back();
        for (const char32_t digit : match.captured(1).toStdU32String())
            number += QString::number(QChar::digitValue(digit));
    }
    return parts;
}

/// Returns the number of the month that one of the words names. A word of at least three letters can also be the
/// beginning of the name. Returns 0 if there is none.
int FindMonth(const QStringList& words) {
    constexpr int ShortestName = 3;
    const QLocale locale;
    for (const QString& word : words)
        for (int month = 1; word.size() >= ShortestName && month <= 12; ++month)
            for (const QString& name : {locale.monthName(month), locale.standaloneMonthName(month)})
                if (name.startsWith(word, Qt::CaseInsensitive))
                    return month;
    return 0;
}

std::optional<DateTime> MakeDate(const QString& year, int month, const QString& day, bool allowShortYear) {
    const bool isYearComplete = year.size() == 4 || (allowShortYear && year.size() == 2);
    const QDate date(year.size() == 2 ? Util::CompleteYear(year.toInt()) : year.toInt(), month, day.toInt());
    return isYearComplete && day.size() <= 2 && date.isValid() ? std::optional(DateTime::FromDate(date)) : std::nullopt;
}

} // namespace

DateBaseVM::DateBaseVM() {
    const QLocale locale;
    const QStringList patterns = {Util::GetDatePatternWithoutWeekday(locale), DisplayPattern(), EntryPattern()};
    const auto isComplete = [](const QString& text) {
        return text.contains('d') && text.contains('M') && text.contains('y');
    };
    if (!std::ranges::all_of(patterns, isComplete))
        VL::ReportAppEvent(
            AppEvent::DatePatternIncomplete, nullptr,
            (QStringList{locale.name(), locale.dateFormat(QLocale::ShortFormat)} + patterns).join(" | "));
}

QString DateBaseVM::GetValueAsDateStr(const std::optional<DateTime>& value) {
    // Keep the pattern from call to call, because making it takes longer than formatting a date. For a large selection,
    // this function formats thousands of dates.
    thread_local std::pair<QLocale, QString> pattern = {QLocale(), DisplayPattern()};
    if (pattern.first != QLocale())
        pattern = {QLocale(), DisplayPattern()};
    return value ? QLocale().toString(value->Date(), pattern.second) : QString();
}

std::optional<DateTime> DateBaseVM::Parse(const QString& text, bool allowShortYear) {
    const auto [numbers, words] = SplitDateText(text);
    // In "Jun 10:15" and "Jun 5 10h15", the last two numbers are a time.
    if (text.contains(u':') || (numbers.size() == 3 && FindMonth(words) > 0))
        allowShortYear = false;
    if (numbers.size() == 2) {
        const bool yearIsFirst = numbers[0].size() == 4;
        return MakeDate(numbers[yearIsFirst ? 0 : 1], FindMonth(words), numbers[yearIsFirst ? 1 : 0], allowShortYear);
    }
    if (numbers.size() != 3)
        return std::nullopt;
    // If the year comes first, every country uses the same order: year, month, day.
    QString order = numbers[0].size() == 4 ? QStringLiteral("yMd") : EntryPattern();
    order.remove(QRegularExpression(QStringLiteral("[^yMd]|y(?=y)")));
    const auto part = [&](QChar letter) { return numbers.value(order.indexOf(letter)); };
    return part('M').size() <= 2 ? MakeDate(part('y'), part('M').toInt(), part('d'), allowShortYear) : std::nullopt;
}

void DateBaseVM::SetValue(std::optional<DateTime> value) {
    value_ = value;
    isEmpty_ = !value;
    ShowDate(GetValueAsDateStr(value));
    UpdateDateFeedback();
}

void DateBaseVM::OnTextChanged(const QString& text) {
    value_ = Parse(text);
    isEmpty_ = text.trimmed().isEmpty();
    UpdateDateFeedback();
    DoEvent(Changed);
}

void DateBaseVM::UpdateDateFeedback() {
    if (value_)
        ShowReflectedDate(QLocale().toString(value_->Date(), Util::GetDatePatternWithoutWeekday(QLocale())), true);
    else
        ShowReflectedDate(EntryHint(), false);
}

} // namespace Velmora
