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

/// The columns that a metadata sheet may have. A metadata sheet is a CSV file with titles, keywords and other values
/// for media files.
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

/// The name of a column. A name that isn't in SheetColumns causes a compiler error.
struct SheetColumn {
    consteval SheetColumn(const char* name) : Name(name) {
        if (std::ranges::count(SheetColumns, Name) == 0)
            throw "There is no such column.";
    }

    std::string_view Name;
};

/// A cell of a metadata sheet.
struct SheetCell {
    /// The text without the quotes around it. A quote character in a quoted text is still doubled.
    QStringView Text;
    /// The position of the separator or line break behind the cell, or the size of the sheet.
    qsizetype End;
    bool IsQuoted;
};

/// Returns the cell that begins at this position. If the cell is in quotes, its text may contain separators and line
/// breaks, as spreadsheets write them. A quote character in any other place is an ordinary character.
SheetCell FindSheetCell(QStringView sheet, qsizetype begin, QChar separator);

/// The first line of a metadata sheet, which contains the names of the columns.
class CSV_MetadataHeader {
public:
    /// `fileName` is only needed for messages to the user.
    explicit CSV_MetadataHeader(const QString& line, QString fileName = {});

    const QString& FileName() const { return fileName_; }

    QChar Separator() const { return separator_; }

    /// Returns the position of a column, or -1 if the sheet lacks it.
    int Index(SheetColumn column) const {
        return columns_.value(QString::fromLatin1(column.Name.data(), qsizetype(column.Name.size())), -1);
    }

    /// Returns the number of columns, including those without a name.
    qsizetype ColumnCount() const { return columnCount_; }

    /// Returns the column names that the program doesn't know.
    const QStringList& UnknownColumns() const { return unknownColumns_; }

    /// True if "06/03/2020" means the 6th of March, and false if it means the 3rd of June. If no other date in the
    /// sheet shows this, the day comes first in sheets with semicolons: only spreadsheets in countries with a decimal
    /// comma write them.
    bool DayComesFirst() const { return HasDayFirstDate || (separator_ == ';' && !HasMonthFirstDate); }

    /// True if the sheet has a date such as "13/06/2020", which can only begin with the day.
    bool HasDayFirstDate = false;
    /// True if the sheet has a date such as "06/13/2020", which can only begin with the month.
    bool HasMonthFirstDate = false;

private:
    QString fileName_;
    QChar separator_;
    qsizetype columnCount_ = 0;
    QHash<QString, int> columns_;
    QStringList unknownColumns_;
};

/// A row of a metadata sheet, which describes a media file. A value is empty if the sheet lacks its column or the row
/// is too short. PosterTimecode, Color and CreatedDate throw Exception, with a message for the user, if their cell is
/// invalid.
class CSV_Metadata {
public:
    CSV_Metadata(std::shared_ptr<const CSV_MetadataHeader> header, const QString& line);

    const CSV_MetadataHeader& Header() const { return *header_; }

    /// True if the row has text after the last column. Probably, a text that contains the separator has no quotes
    /// around it, so all cells after it are in the wrong columns.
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
    /// These three functions accept true, yes, 1, false, no and 0. For any other text, they return nothing: a German
    /// spreadsheet, for example, writes "WAHR" for "true".
    std::optional<bool> ExclusiveCoverage() const;
    std::optional<bool> ReadyForSale() const;
    std::optional<bool> ExclusiveToQuarrin() const;
    /// Returns the text of the cell, even if there is no such country.
    QString CountryName() const;
    /// Returns null if the cell is empty or there is no such country.
    const Velmora::Country* Country() const;
    /// Returns the position of the color type in its list (see ControlledValues), or 0 if the cell is empty.
    qint32 Color() const;
    /// Returns the created date. A date such as "06/03/2020" may be in June or in March.
    /// CSV_MetadataHeader::DayComesFirst decides, unless the other meaning is `fileDate`, the date of the media file
    /// itself. If another date in the sheet can only begin with the day, `fileDate` doesn't matter.
    std::optional<DateTime> CreatedDate(const std::optional<DateTime>& fileDate = {}) const;
    /// Returns true if the created date can only begin with the day, as in "13/06/2020", and false if it can only begin
    /// with the month. Returns nothing for all other texts.
    std::optional<bool> IsCreatedDateDayFirst() const;

    /// Returns the names of releases, separated by commas. A name may contain commas, too, so AddNamedReleases compares
    /// the text with the names of existing releases.
    QString Releases() const { return GetValue("Releases"); }

    // So far, the program ignores these columns. A sheet may contain them without a warning about unknown columns.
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
    /// Returns the created date without the time that may follow it.
    QString CreatedDateText() const;
    std::optional<bool> GetBooleanValue(SheetColumn column) const;

    std::shared_ptr<const CSV_MetadataHeader> header_;
    QStringList cells_;
};

/// The metadata sheets that the user has added together with media files.
class CSV_MetadataGroup {
public:
    /// Reads the metadata sheets among these files, and ignores all other files. Returns a text for the user, with the
    /// number of rows and all problems. The text is empty if there is no sheet. An unreadable sheet is reported to our
    /// backend, and the others are still used.
    Task<QString> ParseFromPaths(QStringList paths);

    /// Returns the names of the sheets that couldn't be read completely, each with a text for the user that describes
    /// the problem.
    const std::vector<std::pair<QString, QString>>& Problems() const { return problems_; }

    /// Returns the row that describes a media file, or null if there is none.
    ///
    /// The row may contain the file's name without its extension, with another extension, or with other upper and lower
    /// case. If several rows match, the one with the most similar name is returned, and the first of several equal
    /// names. If no row matches, the row with the name "*" is returned, which is for all files. For the picture of an
    /// illustration, pass the path of its EPS file as `vectorPath`, so that a row with the name of the EPS file also
    /// matches.
    ///
    /// If a sheet is in the folder of the media file, the sheets of other folders are ignored: cameras use the same
    /// file names in each folder. If the row for the media file is malformed (see CSV_Metadata::IsMalformed), the
    /// result is null.
    const CSV_Metadata* GetForFilePath(const QString& path, const QString& vectorPath = {}) const;

    /// Returns the names of the sheets that have no row for any of these media files.
    QStringList FindUnrelatedSheets(const QStringList& mediaPaths) const;

    int ItemCount() const { return int(rows_.size()); }

private:
    std::vector<std::shared_ptr<const CSV_MetadataHeader>> headers_;
    std::vector<CSV_Metadata> rows_;
    /// The folders that contain the sheets.
    QSet<QString> folders_;
    /// The positions of the rows in `rows_`. The keys consist of a folder and the name of a media file. Each row is
    /// stored with the folder of its sheet, and again with an empty folder, for media files without a sheet in their
    /// folder.
    QHash<std::pair<QString, QString>, size_t> rowsByFolderAndName_;
    std::vector<std::pair<QString, QString>> problems_;
};

} // namespace Velmora
