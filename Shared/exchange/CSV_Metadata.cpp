#include "exchange/CSV_Metadata.h"

#include "catalogue/Country.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "submission/Releases.h"
#include "vocabulary/ControlledValues.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Without the quotes around it.
QString Clean(QString cell) {
    cell = cell.trimmed();
    qsizetype first = 0;
    qsizetype last = cell.size();
    while (first < last && cell[first] == '"')
        ++first;
    while (last > first && cell[last - 1] == '"')
        --last;
    return cell.mid(first, last - first).trimmed();
}

qsizetype SkipSpaces(QStringView line, qsizetype at) {
    while (at < line.size() && line[at].isSpace())
        ++at;
    return at;
}

/// The text between the quotes of the cell that begins here, as spreadsheets write it: a quote in it stands there
/// twice. `at` moves to the cell's end. None for a cell without quotes around it.
std::optional<QString> TakeQuoted(QStringView line, QChar separator, qsizetype& at) {
    const qsizetype opening = SkipSpaces(line, at);
    if (!line.sliced(opening).startsWith(u'"'))
        return {};
    qsizetype closing = line.indexOf(u'"', opening + 1);
    while (closing >= 0 && line.sliced(closing + 1).startsWith(u'"'))
        closing = line.indexOf(u'"', closing + 2);
    const qsizetype end = closing < 0 ? line.size() : SkipSpaces(line, closing + 1);
    if (closing < 0 || (end < line.size() && line[end] != separator))
        return {};
    at = end;
    return line.sliced(opening + 1, closing - opening - 1)
        .toString()
        .replace(QStringLiteral("\"\""), QStringLiteral("\""))
        .trimmed();
}

QStringList SplitIntoCells(QStringView line, QChar separator) {
    QStringList cells;
    for (qsizetype at = 0; at <= line.size(); ++at) {
        if (const auto quoted = TakeQuoted(line, separator, at)) {
            cells << *quoted;
            continue;
        }
        const qsizetype next = line.indexOf(separator, at);
        const qsizetype end = next < 0 ? line.size() : next;
        cells << Clean(line.sliced(at, end - at).toString());
        at = end;
    }
    return cells;
}

[[noreturn]] void ThrowInvalid(const QString& column, const QString& value, const QString& allowed) {
    throw Exception(Env::rsc(Phrase::InvalidValueFor, column) + ": " + value + ". "
                    + Env::rsc(Phrase::AllowedValues, allowed));
}

} // namespace

CSV_MetadataHeader::CSV_MetadataHeader(const QString& line) : separatorIsSemicolon_(line.contains(';')) {
    static const QRegularExpression separator(QStringLiteral("[,;]"));
    const QStringList names = line.split(separator);
    for (int i = 0; i < names.size(); ++i)
        columns_.insert(Clean(names[i]), i);
}

CSV_Metadata::CSV_Metadata(std::shared_ptr<const CSV_MetadataHeader> header, const QString& line)
    : header_(std::move(header)), cells_(SplitIntoCells(line, header_->SeparatorIsSemicolon() ? ';' : ',')) {
    // Where cells are parted by commas and have no quotes, this stands for one.
    for (QString& cell : cells_)
        cell.replace('|', ',');
}

QString CSV_Metadata::GetValue(const QString& column) const {
    return cells_.value(header_->Index(column));
}

std::optional<bool> CSV_Metadata::GetBooleanValue(const QString& column) const {
    const QString value = GetValue(column);
    if (value.isEmpty())
        return {};
    return QStringList({"true", "yes", "1"}).contains(value, Qt::CaseInsensitive);
}

#define COLUMN(Name)                                                                                                   \
    QString CSV_Metadata::Name() const {                                                                               \
        return GetValue(QStringLiteral(#Name));                                                                        \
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

const Country* CSV_Metadata::Country() const {
    return Velmora::Country::ParseCountry(GetValue("Country"));
}

bool CSV_Metadata::NamesCountry() const {
    return !GetValue("Country").isEmpty();
}

qint32 CSV_Metadata::Color() const {
    const QString value = GetValue("Color");
    if (value.isEmpty())
        return 0;
    const QStringList colors = ControlledValues::GetValues(FieldDef::VisualColor).mid(1);
    for (qsizetype i = 0; i < colors.size(); ++i)
        if (Util::StringEquals(value, colors[i]))
            return qint32(i + 1);
    ThrowInvalid("Color", value, colors.join(", "));
}

QString CSV_Metadata::PosterTimecode() const {
    static const QRegularExpression timecode(QStringLiteral(R"(^(\s*[+-]?\d{1,9}\s*:){2,3}\s*[+-]?\d{1,9}\s*$)"));
    const QString value = GetValue("PosterTimecode");
    if (!value.isEmpty() && !timecode.match(value).hasMatch())
        ThrowInvalid("PosterTimecode", value, "hh:mm:ss, hh:mm:ss:ff");
    return value;
}

std::optional<DateTime> CSV_Metadata::CreatedDate() const {
    const QString value = GetValue("CreatedDate");
    const QString date = value.section(' ', 0, 0);
    try {
        if (date.count('-') == 2)
            return Util::ParseDateType_YYYY_MM_DD(date, '-');
        if (date.count('/') == 2)
            return Util::ParseDateType_MM_DD_YYYY(date, '/');
    } catch (const Exception&) {
        throw Exception(Env::rsc(Phrase::InvalidDate, value) + ". "
                        + Env::rsc(Phrase::AllowedDateForms, QStringLiteral("yyyy-mm-dd, mm/dd/yyyy")));
    }
    return {};
}

std::vector<std::shared_ptr<Release>> CSV_Metadata::Releases() const {
    std::vector<std::shared_ptr<Release>> found;
    for (const QString& name : GetValue("Releases").split(',', Qt::SkipEmptyParts))
        if (const auto release = Dbs::Releases().GetForName(name.trimmed());
            release && std::ranges::find(found, release) == found.end())
            found.push_back(release);
    return found;
}

} // namespace Velmora
