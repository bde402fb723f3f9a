#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <QHash>
#include <QStringList>

#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

namespace Velmora {

struct Country;

/// The columns that a metadata CSV file may have.
// clang-format off
inline constexpr std::string_view SheetColumns[] = {
    "FileName", "Title", "Description", "Keywords", "Country", "ProvinceState", "City", "CreatedDate", "Releases",
    "BriefCode", "Copyright", "CreditLine", "AlternateId", "SpecialInstructions", "PosterTimecode", "Color",
    "PreferredLicenseModel", "LicenseModel", "ProviderName", "ProviderTitle", "ParentSource", "RiskCategory", "Rank",
    "ReadyForSale", "ExclusiveCoverage", "ExclusiveToQuarrin", "ImageCollection", "CallForImage", "ExclusionRoutes",
    "InclusionRoutes", "SupplementalCategories", "PaidAssignment", "PaidAssignmentID", "PublicistApprovalRequired",
    "EditorialSource", "ContentWarnings", "IptcCaptionWriter", "Category", "PulledReason", "SiteDestination",
};
// clang-format on

/// The name of one of them. Any other doesn't compile.
struct SheetColumn {
    consteval SheetColumn(const char* name) : Name(name) {
        if (std::ranges::count(SheetColumns, Name) == 0)
            throw "There is no such column.";
    }

    std::string_view Name;
};

/// A cell of a metadata CSV file.
struct SheetCell {
    /// Without the quotes around it. A quote within a quoted text is still doubled.
    QStringView Text;
    /// The position of the separator or line break behind the cell, or the size of the sheet.
    qsizetype End;
    bool IsQuoted;
};

/// Returns the cell that begins at this position. A separator or line break between quotes belongs to the text, as
/// spreadsheets write it. A quote that isn't the first and last character of its cell is an ordinary character.
SheetCell FindSheetCell(QStringView sheet, qsizetype begin, QChar separator);

/// The columns of a metadata CSV file, by the names in its first line.
class CSV_MetadataHeader {
public:
    /// The file's name is there for what the user is told.
    explicit CSV_MetadataHeader(const QString& line, QString fileName = {});

    const QString& FileName() const { return fileName_; }

    QChar Separator() const { return separator_; }

    /// -1 when the file lacks the column.
    int Index(SheetColumn column) const {
        return columns_.value(QString::fromLatin1(column.Name.data(), qsizetype(column.Name.size())), -1);
    }

    /// The columns without a name, too.
    qsizetype ColumnCount() const { return columnCount_; }

    /// The names that mean nothing here, as they stand there.
    const QStringList& UnknownColumns() const { return unknownColumns_; }

    /// Whether "06/03/2020" is a day in March. The month comes first, unless a date in the file says otherwise.
    bool DayComesFirst = false;

private:
    QString fileName_;
    QChar separator_;
    qsizetype columnCount_ = 0;
    QHash<QString, int> columns_;
    QStringList unknownColumns_;
};

/// What a line of a metadata CSV file says about a media file. A column that the file lacks, and a cell that the line
/// lacks, are empty. Getters of cells that make no sense throw Exception with a text for the user.
class CSV_Metadata {
public:
    CSV_Metadata(std::shared_ptr<const CSV_MetadataHeader> header, const QString& line);

    const CSV_MetadataHeader& Header() const { return *header_; }

    /// Whether something stands behind the last column. Then a text with a comma has no quotes around it, and what
    /// follows is not where it belongs.
    bool IsMalformed() const;

    QString GetValue(SheetColumn column) const;

    QString FileName() const;
    QString Title() const;
    QString Description() const;
    QString Keywords() const;
    QString BriefCode() const;
    QString AlternateId() const;
    QString City() const;
    QString ProvinceState() const;
    QString Copyright() const;
    QString CreditLine() const;
    QString SpecialInstructions() const;
    QString Rank() const;
    QString ProviderName() const;
    QString ProviderTitle() const;
    QString ParentSource() const;
    QString PreferredLicenseModel() const;
    QString RiskCategory() const;
    QString PosterTimecode() const;
    /// None for what is neither yes nor no, such as the "WAHR" that a spreadsheet in German makes of a true.
    std::optional<bool> ExclusiveCoverage() const;
    std::optional<bool> ReadyForSale() const;
    std::optional<bool> ExclusiveToQuarrin() const;
    /// As it stands there.
    QString CountryName() const;
    /// None for a name that nobody knows, too.
    const Velmora::Country* Country() const;
    /// The place in the field's value list, 0 when it says none.
    qint32 Color() const;
    /// Where day and month could change places, the media file's own date tells which one is meant.
    std::optional<DateTime> CreatedDate(const std::optional<DateTime>& fileDate = {}) const;
    /// Whether the created date can only begin with the day.
    bool IsCreatedDateDayFirst() const;

    /// The names of releases, with commas between them, and maybe within them.
    QString Releases() const { return GetValue("Releases"); }

    // Columns of the agency's sheet that no field of an asset takes.
    QString ImageCollection() const;
    QString CallForImage() const;
    QString ExclusionRoutes() const;
    QString InclusionRoutes() const;
    QString SupplementalCategories() const;
    QString PaidAssignment() const;
    QString PaidAssignmentID() const;
    QString PublicistApprovalRequired() const;
    QString EditorialSource() const;

private:
    /// Without the time behind it.
    QString CreatedDateText() const;
    std::optional<bool> GetBooleanValue(SheetColumn column) const;

    std::shared_ptr<const CSV_MetadataHeader> header_;
    QStringList cells_;
};

/// The metadata CSV files that were added together with media files.
class CSV_MetadataGroup {
public:
    /// Reads those among the paths that are such files. What is wrong with one of them is reported, and told in the
    /// result for the user; the others count all the same. Without any such file the result is empty.
    Task<QString> ParseFromPaths(QStringList paths);

    /// What could not be read: files, by name, and why, or which of their lines.
    const std::vector<std::pair<QString, QString>>& Problems() const { return problems_; }

    /// The line about this media file, or the one for all that no line names, or none. Names may lack a suffix, have
    /// another one, or be in another case: who is named as it is comes first, and of several such lines the first. But
    /// a metadata file that lay beside the media file comes before all others, as cameras number the photos of each
    /// folder alike. The picture of a drawing also goes by the name of its vector file. Whose own line is torn has
    /// none.
    const CSV_Metadata* GetForFilePath(const QString& path, const QString& vectorPath = {}) const;

    /// Those that were read and have no line about any of these media files, by name.
    QStringList FindUnrelatedSheets(const QStringList& mediaPaths) const;

    int ItemCount() const { return int(rows_.size()); }

private:
    std::vector<std::shared_ptr<const CSV_MetadataHeader>> headers_;
    std::vector<CSV_Metadata> rows_;
    /// Those of the files that were read.
    QSet<QString> folders_;
    /// By the folder of their file, and once more without one.
    QHash<std::pair<QString, QString>, size_t> rowsByFolderAndName_;
    std::vector<std::pair<QString, QString>> problems_;
};

} // namespace Velmora
