/*
 * Turns the text lines of a metadata sheet into cells and typed values. The header line comes
 * first: it determines the separator and the position of each column, and the rows share it
 * through a pointer to look up their cells by column name. A row is split and cleaned when it is
 * constructed, but a getter interprets its cell when it is called. So a bad colour, timecode or
 * date throws at that moment, while an unknown country or boolean comes back as null or no value,
 * and the caller must compare it with the raw text.
 */
#include "exchange/CSV_Metadata.h"

#include "catalogue/Country.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "vocabulary/ControlledValues.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Returns the text of a cell without spaces and quotes around it.
QString StripQuotes(QString cell) {
    cell = cell.trimmed();
    qsizetype first = 0;
    qsizetype last = cell.size();
    // An unquoted cell can still have quotes here, for example if its closing quote is missing.
    // Quotes inside the text stay, and a cell of nothing but quotes becomes empty.
    while (first < last && cell[first] == '"')
        ++first;
    while (last > first && cell[last - 1] == '"')
        --last;
    return cell.mid(first, last - first).trimmed();
}

QStringList SplitIntoCells(QStringView line, QChar separator) {
    QStringList cells;
    // `<=` matters for a separator at the end of the line: "a;" gives "a" and an empty cell. The
    // increment steps over the separator at `cell.End`.
    for (qsizetype at = 0; at <= line.size(); ++at) {
        const SheetCell cell = FindSheetCell(line, at, separator);
        // In a quoted cell, a doubled quote stands for one quote. Such a cell must not go through
        // StripQuotes, which would also remove quotes that belong to the text.
        cells << (cell.IsQuoted ? cell.Text.toString().replace(QStringLiteral("\"\""), QStringLiteral("\"")).trimmed()
                                : StripQuotes(cell.Text.toString()));
        at = cell.End;
    }
    return cells;
}

/// Reads a year with four digits, or with only its last two, as German spreadsheets write it.
int ParseYear(const QString& text) {
    return Util::CompleteYear(text.toInt());
}

/// A date with slashes, such as "06/13/2020", or "13/06/2020" if the day comes first.
struct SlashedDate {
    int first = 0;
    int second = 0;
    int year = 0;

    static std::optional<SlashedDate> Parse(const QString& text) {
        // Checks the form but not the ranges, so "31/31/2020" matches too.
        static const QRegularExpression pattern(QStringLiteral(R"(^(\d{1,2})/(\d{1,2})/(\d{4}|\d{2})$)"));
        const auto found = pattern.match(text);
        if (!found.hasMatch())
            return {};
        return SlashedDate{found.captured(1).toInt(), found.captured(2).toInt(), ParseYear(found.captured(3))};
    }

    bool CanSwapDayAndMonth() const { return first <= 12 && second <= 12; }

    DateTime ToDate(bool dayFirst) const {
        return dayFirst ? DateTime(year, second, first) : DateTime(year, first, second);
    }
};

/// Reads a date that has only one meaning, such as "2020-06-13", "13.06.2020" or "13.06.20". Returns nothing for other
/// texts.
std::optional<DateTime> ParseUnambiguousDate(const QString& text) {
    // `\2` demands the same character in both places: "2020-06-13" matches, "2020-06/13" doesn't.
    static const QRegularExpression yearFirst(QStringLiteral(R"(^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$)"));
    static const QRegularExpression dayFirst(QStringLiteral(R"(^(\d{1,2})\.(\d{1,2})\.(\d{4}|\d{2})$)"));
    if (const auto found = yearFirst.match(text); found.hasMatch())
        return DateTime(found.captured(1).toInt(), found.captured(3).toInt(), found.captured(4).toInt());
    if (const auto found = dayFirst.match(text); found.hasMatch())
        return DateTime(ParseYear(found.captured(3)), found.captured(2).toInt(), found.captured(1).toInt());
    return {};
}

// Since this function doesn't return, Color() can end with a call to it. During an import,
// FieldSetter::TryStep catches the exception, so the other cells are still copied.
[[noreturn]] void ThrowInvalid(const QString& column, const QString& value, const QString& allowed) {
    throw Exception(Env::rsc(Phrase::InvalidValueFor, column) + ": " + value + ". "
                    + Env::rsc(Phrase::AllowedValues, allowed));
}

} // namespace

// Finds the cell that starts at `begin`. `End` is the index of the separator or line break after
// it, or the size of the sheet. The text of a quoted cell comes without its outer quotes, but with
// inner quotes still doubled.
SheetCell FindSheetCell(QStringView sheet, qsizetype begin, QChar separator) {
    const auto isEnd = [&](QChar c) { return c == separator || c == u'\n'; };
    const auto skipBlanks = [&](qsizetype at) {
        // The separator can itself be white space, such as a tab, so test for the end of the cell
        // as well.
        while (at < sheet.size() && sheet[at].isSpace() && !isEnd(sheet[at]))
            ++at;
        return at;
    };
    const qsizetype opening = skipBlanks(begin);
    if (sheet.sliced(opening).startsWith(u'"')) {
        qsizetype closing = sheet.indexOf(u'"', opening + 1);
        // Two quotes in a row belong to the text. In "a""b" with its outer quotes, the search
        // passes the pair at 2 and 3 and stops at 5.
        while (closing >= 0 && sheet.sliced(closing + 1).startsWith(u'"'))
            closing = sheet.indexOf(u'"', closing + 2);
        const qsizetype end = closing < 0 ? -1 : skipBlanks(closing + 1);
        // Quotes enclose a cell only if nothing but blanks follows the closing one. Then
        // separators and line breaks inside are text. Otherwise the cell is read as unquoted and
        // ends at the first separator or line break.
        if (end == sheet.size() || (end >= 0 && isEnd(sheet[end])))
            return {sheet.sliced(opening + 1, closing - opening - 1), end, true};
    }
    const qsizetype end = std::find_if(sheet.begin() + begin, sheet.end(), isEnd) - sheet.begin();
    return {sheet.sliced(begin, end - begin), end, false};
}

CSV_MetadataHeader::CSV_MetadataHeader(const QString& line, QString fileName)
    // The separator is a semicolon if splitting the line at semicolons yields the column "FileName". Don't just search
    // for a semicolon, since the names of other columns may contain one.
    : fileName_(std::move(fileName)), separator_(SplitIntoCells(line, ';').contains(u"FileName") ? ';' : ',') {
    const QStringList names = SplitIntoCells(line, separator_);
    columnCount_ = names.size();
    for (int i = 0; i < names.size(); ++i) {
        columns_.insert(names[i], i);
        // Columns without a name aren't reported, but they do count in `columnCount_`.
        if (!names[i].isEmpty() && std::ranges::count(SheetColumns, names[i].toStdString()) == 0)
            unknownColumns_ << names[i];
    }
}

// `cells_` needs the separator from `header_`, so `header_` must be declared before it in the
// class. The parameter `header` is already empty after the move.
CSV_Metadata::CSV_Metadata(std::shared_ptr<const CSV_MetadataHeader> header, const QString& line)
    : header_(std::move(header)), cells_(SplitIntoCells(line, header_->Separator())) {
    // In a cell, "|" stands for a comma. So texts with commas need no quotes.
    for (QString& cell : cells_)
        cell.replace('|', ',');
}

// Extra cells are tolerated if they are empty. With three columns, "a;b;c;;" is fine, but
// "a;b;c;d" is malformed. Shorter rows are accepted.
bool CSV_Metadata::IsMalformed() const {
    return std::ranges::any_of(cells_.sliced(std::min(cells_.size(), header_->ColumnCount())),
                               [](const QString& cell) { return !cell.isEmpty(); });
}

QString CSV_Metadata::GetValue(SheetColumn column) const {
    // `value` returns an empty text for an index outside the list, so cells missing at the end of
    // a row count as empty.
    return cells_.value(header_->Index(column));
}

// Returns nothing both for an empty cell and for an unknown word. FieldSetter::SetFlag also gets
// the raw text, to tell the two apart.
std::optional<bool> CSV_Metadata::GetBooleanValue(SheetColumn column) const {
    const QString value = GetValue(column);
    const auto isOneOf = [&](const QStringList& texts) { return texts.contains(value, Qt::CaseInsensitive); };
    if (isOneOf({"true", "yes", "1"}))
        return true;
    return isOneOf({"false", "no", "0"}) ? std::optional(false) : std::nullopt;
}

// The method name is also the column name, so renaming a method makes it read another column.
#define COLUMN(Name)                                                                                                   \
    QString CSV_Metadata::Name() const {                                                                               \
        return GetValue(#Name);                                                                                        \
    }
COLUMN(FileName)
COLUMN(Title)
COLUMN(Description)
COLUMN(Keywords)
COLUMN(BriefCode)
COLUMN(AlternateId)
COLUMN(City)
COLUMN(ProvinceState)
COLUMN(Copyright)
COLUMN(CreditLine)
COLUMN(SpecialInstructions)
COLUMN(Rank)
COLUMN(ProviderName)
COLUMN(ProviderTitle)
COLUMN(ParentSource)
COLUMN(RiskCategory)
COLUMN(ImageCollection)
COLUMN(CallForImage)
COLUMN(ExclusionRoutes)
COLUMN(InclusionRoutes)
COLUMN(SupplementalCategories)
COLUMN(PaidAssignment)
COLUMN(PaidAssignmentID)
COLUMN(PublicistApprovalRequired)
COLUMN(EditorialSource)
#undef COLUMN

QString CSV_Metadata::PreferredLicenseModel() const {
    const QString value = GetValue("PreferredLicenseModel");
    return value.isEmpty() ? GetValue("LicenseModel") : value;
}

std::optional<bool> CSV_Metadata::ExclusiveCoverage() const {
    return GetBooleanValue("ExclusiveCoverage");
}

std::optional<bool> CSV_Metadata::ReadyForSale() const {
    return GetBooleanValue("ReadyForSale");
}

std::optional<bool> CSV_Metadata::ExclusiveToQuarrin() const {
    return GetBooleanValue("ExclusiveToQuarrin");
}

QString CSV_Metadata::CountryName() const {
    return GetValue("Country");
}

const Country* CSV_Metadata::Country() const {
    return Velmora::Country::ParseCountry(CountryName());
}

qint32 CSV_Metadata::Color() const {
    const QString value = GetValue("Color");
    if (value.isEmpty())
        return 0;
    // The first entry of the list isn't offered as a colour. `i + 1` turns the position back into
    // an index of the full list, so 0 remains free to mean an empty cell.
    const QStringList colors = ControlledValues::GetValues(FieldDef::VisualColor).mid(1);
    for (qsizetype i = 0; i < colors.size(); ++i)
        if (Util::StringEquals(value, colors[i]))
            return qint32(i + 1);
    ThrowInvalid("Color", value, colors.join(", "));
}

QString CSV_Metadata::PosterTimecode() const {
    // Accepts three or four numbers with colons between them. Their ranges aren't checked, so
    // "99:99:99" passes.
    static const QRegularExpression timecode(QStringLiteral(R"(^(\s*[+-]?\d{1,9}\s*:){2,3}\s*[+-]?\d{1,9}\s*$)"));
    const QString value = GetValue("PosterTimecode");
    if (!value.isEmpty() && !timecode.match(value).hasMatch())
        ThrowInvalid("PosterTimecode", value, "hh:mm:ss, hh:mm:ss:ff");
    return value;
}

QString CSV_Metadata::CreatedDateText() const {
    // Drops a time after a space: "2020-06-13 14:30" becomes "2020-06-13".
    return GetValue("CreatedDate").section(' ', 0, 0);
}

std::optional<DateTime> CSV_Metadata::CreatedDate(const std::optional<DateTime>& fileDate) const {
    const QString date = CreatedDateText();
    if (date.isEmpty())
        return {};
    try {
        if (const auto unambiguous = ParseUnambiguousDate(date))
            return unambiguous;
        if (const auto slashedDate = SlashedDate::Parse(date)) {
            const bool dayFirst = header_->DayComesFirst();
            // If the file's own date equals the swapped reading, trust the file. With the month
            // first, "05/06/2024" means 6 May, but a file from 5 June wins and keeps its time of
            // day. CanSwapDayAndMonth() must come before ToDate(): swapping "05/31/2024" would ask
            // for month 31, and the exception would reject a valid date.
            if (fileDate && !header_->HasDayFirstDate && slashedDate->CanSwapDayAndMonth()
                && fileDate->Date() == slashedDate->ToDate(!dayFirst).Date())
                return fileDate;
            return slashedDate->ToDate(dayFirst);
        }
    } catch (const Exception&) {
        // This day doesn't exist, like the 31st of June. Throw the exception below, as for other invalid dates.
    }
    throw Exception(Env::rsc(Phrase::InvalidDate, GetValue("CreatedDate")) + ". "
                    + Env::rsc(Phrase::AllowedDateForms, header_->DayComesFirst()
                                                             ? QStringLiteral("2024-05-31, 31/05/2024, 31.05.2024")
                                                             : QStringLiteral("2024-05-31, 05/31/2024, 31.05.2024")));
}

std::optional<bool> CSV_Metadata::IsCreatedDateDayFirst() const {
    const auto slashed = SlashedDate::Parse(CreatedDateText());
    // One number must be above 12 and the other not: "13/06/2020" gives true, "06/13/2020" false.
    // "05/06/2020" and "13/13/2020" prove nothing.
    if (!slashed || (slashed->first > 12) == (slashed->second > 12))
        return {};
    return slashed->first > 12;
}

} // namespace Velmora
