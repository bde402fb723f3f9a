#pragma once

#include "settings/ColumnDefs.h"
#include "settings/StatsOptions.h"

#include <map>

namespace Velmora {

/// The panes that show a list. Settings files contain these numbers, so never change their meaning.
enum class ViewSectionID {
    None = -1,
    Batches = 0,
    Assets = 1,
    Releases = 2,
    UploadNew = 3,
    UploadQueue = 4,
    History = 5,
    AssetsWindowReleases = 6,
    UploadHistory = 7,
    Reviews = 8,
    Sales = 9,
    Statements = 10,
    Terms = 11,
    /// This pane shows only charts and no list.
    Stats = 12,
    Boards = 13,
    SyncHistory = 14,
    AssetListReleases = 15,
    MoveBatches = 16,
    Briefs = 17,
    // The panes Assets, UploadNew and UploadQueue for accounts of the site Quarrin, where assets have other columns.
    // Options::View chooses the right ones.
    QuarrinAssets = 18,
    QuarrinUploadNew = 19,
    QuarrinUploadQueue = 20,
};

/// The panes that have other columns for accounts of the site Quarrin. The second ID stands for the same pane with
/// these columns.
inline constexpr std::pair<ViewSectionID, ViewSectionID> QuarrinSectionIDs[] = {
    {ViewSectionID::Assets, ViewSectionID::QuarrinAssets},
    {ViewSectionID::UploadNew, ViewSectionID::QuarrinUploadNew},
    {ViewSectionID::UploadQueue, ViewSectionID::QuarrinUploadQueue},
};

/// The ways to show details beside a list. The user can choose a size for each of them, in some cases separately for
/// one selected record and for several.
enum class PreviewSizeID { InfoSingle = 0, InfoMulti = 1, StatsSingle = 2, StatsMulti = 3, Charts = 4, Edit = 5 };

/// A column that a view shows.
struct ViewColumn : PersistableObject {
    Velmora::ColumnID ColumnID = Velmora::ColumnID::None;
    qint32 Width = 0;
    /// 1 if the list is sorted by this column in ascending order, -1 for descending order, and otherwise 0.
    qint32 Sort = 0;

    ViewColumn() = default;

    /// Creates a column with its default width.
    explicit ViewColumn(Velmora::ColumnID id, qint32 sort = 0);

    /// Returns the column's definition, or null if there is none.
    const ColumnBase* ColumnDef() const { return ColumnDefs::Find(ColumnID); }

    bool SortIsWanted() const { return Sort != 0; }

    bool SortIsAscending() const { return Sort > 0; }

    bool CanBeRemoved() const;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewColumn&) const = default;
};

/// The columns of a view, from left to right.
struct ViewColumns : PersistableObject {
    std::vector<ViewColumn> Columns = {};

    bool ColumnExists(ColumnID id) const { return FindColumn(id); }

    const ViewColumn* FindColumn(ColumnID id) const;
    void Remove(ColumnID id);

    /// Inserts a column. If the view already has it, the old one is removed.
    void Insert(qsizetype index, ViewColumn column);

    /// Replaces a column by another one. Changes nothing if the view already has the new column.
    void ReplaceWithID(ColumnID oldID, ColumnID newID, qint32 width);

    /// Sorts the list by this column, and no longer by any other.
    void SetSortIdx(qsizetype index, bool ascending);
    void SetSortProperty(QStringView property, bool ascending);

    /// Returns the index of the column by which the list is sorted. If the user has chosen none, returns the first
    /// column by which the list can be sorted. Returns -1 if there is none.
    qsizetype GetSortColumnIdx() const;
    const ViewColumn* GetSortColumn() const;

    /// Replaces columns that only make sense for accounts of Lumbre by columns for Quarrin.
    void AdaptToQRN();

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewColumns&) const = default;
};

/// A named view of a list. The user can change its columns.
struct ViewSetting : PersistableObject {
    QString Name = {};
    /// Nothing uses these values, but settings files contain them.
    std::array<bool, 3> HeaderExtras = {};
    ViewColumns Columns = {};
    qint32 RowHeight = 40;

    /// Nothing uses this function or the next one.
    bool ShowHeaderExtras() const { return HeaderExtraCount() > 0; }

    int HeaderExtraCount() const { return int(std::ranges::count(HeaderExtras, true)); }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSetting&) const = default;
};

/// The views of one pane, in the order in which the user sees them.
struct ViewSettings : PersistableObject {
    std::vector<ViewSetting> Views = {};
    qint32 ActiveIndex = 0;

    /// Returns the chosen view. Only call this for a pane with a list, because other panes have no views.
    const ViewSetting& Active() const { return Views[GetActiveViewIndex()]; }

    ViewSetting& Active() { return Views[GetActiveViewIndex()]; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSettings&) const = default;

private:
    size_t GetActiveViewIndex() const;
};

/// The views, charts and preview sizes of one pane.
struct ViewSection : PersistableObject {
    ViewSectionID ID = ViewSectionID::Batches;
    ViewSettings Settings = {};
    Velmora::StatsOptions StatsOptions = {};
    /// The sizes, in the order of PreviewSizeID.
    std::array<qint32, 6> PreviewSizes = {40, 20, 40, 40, 20, 50};

    ViewSection() = default;

    explicit ViewSection(ViewSectionID id);

    /// Returns the size, rounded to a multiple of 10.
    qint32 GetPreviewSize(PreviewSizeID id) const;

    void SetPreviewSize(PreviewSizeID id, qint32 size) { PreviewSizes[size_t(id)] = size; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSection&) const = default;
};

/// The views, charts and preview sizes of all panes. `Sections` has an entry for each pane at any time. In a new
/// object, all panes have the built-in views.
struct ViewSections : PersistableObject {
    std::map<ViewSectionID, ViewSection> Sections = {};

    ViewSections() { LoadDefaultsWhereNeeded({}); }

    ViewSection& operator[](ViewSectionID id) { return Sections.at(id); }

    const ViewSection& operator[](ViewSectionID id) const { return Sections.at(id); }

    /// Adds missing panes and built-in views, and columns that older versions didn't have. `writtenBy` is the version
    /// of the program that has stored the settings.
    void LoadDefaultsWhereNeeded(const QVersionNumber& writtenBy);

    void PersistData(BinaryWriter& to) const;
    /// Reads the stored panes. Call LoadDefaultsWhereNeeded afterwards, because some may be missing.
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSections&) const = default;
};

} // namespace Velmora
