#pragma once

#include "settings/ColumnDefs.h"
#include "settings/StatsOptions.h"

#include <map>

namespace Velmora {

/// The panes that show a list. Settings files keep the numbers.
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
    /// Charts alone: it has no grid.
    Stats = 12,
    Boards = 13,
    SyncHistory = 14,
    AssetListReleases = 15,
    MoveBatches = 16,
    Briefs = 17,
    // Lists of assets have other columns for accounts of the agency's own site. See Options::View.
    QuarrinAssets = 18,
    QuarrinUploadNew = 19,
    QuarrinUploadQueue = 20,
};

/// The panes that look different to accounts of the agency's own site, and as what they are stored for them.
inline constexpr std::pair<ViewSectionID, ViewSectionID> QuarrinSectionIDs[] = {
    {ViewSectionID::Assets, ViewSectionID::QuarrinAssets},
    {ViewSectionID::UploadNew, ViewSectionID::QuarrinUploadNew},
    {ViewSectionID::UploadQueue, ViewSectionID::QuarrinUploadQueue},
};

/// A pane's preview sizes: each way of previewing keeps its own, apart for one record and for several.
enum class PreviewSizeID { InfoSingle = 0, InfoMulti = 1, StatsSingle = 2, StatsMulti = 3, Charts = 4, Edit = 5 };

/// A column that a view shows.
struct ViewColumn : PersistableObject {
    Velmora::ColumnID ColumnID = Velmora::ColumnID::None;
    qint32 Width = 0;
    /// Rises above 0, falls below it, and does not sort at 0.
    qint32 Sort = 0;

    ViewColumn() = default;

    /// As wide as the column is by itself.
    explicit ViewColumn(Velmora::ColumnID id, qint32 sort = 0);

    /// What the catalogue says of it, or none.
    const ColumnBase* ColumnDef() const { return ColumnDefs::Find(ColumnID); }

    bool SortIsWanted() const { return Sort != 0; }

    bool SortIsAscending() const { return Sort > 0; }

    bool CanBeRemoved() const;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewColumn&) const = default;
};

/// The columns of a view, from the left.
struct ViewColumns : PersistableObject {
    std::vector<ViewColumn> Columns = {};

    bool ColumnExists(ColumnID id) const { return FindColumn(id); }

    const ViewColumn* FindColumn(ColumnID id) const;
    void Remove(ColumnID id);

    /// Puts a column there, in place of one with its ID elsewhere.
    void Insert(qsizetype index, ViewColumn column);

    /// Turns a column into another one, unless the view has that one already.
    void ReplaceWithID(ColumnID oldID, ColumnID newID, qint32 width);

    /// Makes this the one column that sorts.
    void SetSortIdx(qsizetype index, bool ascending);
    void SetSortProperty(QStringView property, bool ascending);

    /// The column to sort by: the one marked, else the first that can. -1 when none can.
    qsizetype GetSortColumnIdx() const;
    const ViewColumn* GetSortColumn() const;

    /// Swaps columns that mean nothing on the agency's own site for such as do.
    void AdaptToQRN();

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewColumns&) const = default;
};

/// A way to look at a list, with a name.
struct ViewSetting : PersistableObject {
    QString Name = {};
    std::array<bool, 3> HeaderExtras = {};
    ViewColumns Columns = {};
    qint32 RowHeight = 40;

    /// The three extras are switched together.
    bool ShowHeaderExtras() const { return HeaderExtraCount() > 0; }

    int HeaderExtraCount() const { return int(std::ranges::count(HeaderExtras, true)); }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSetting&) const = default;
};

/// The views of one pane, in the order of its chooser.
struct ViewSettings : PersistableObject {
    std::vector<ViewSetting> Views = {};
    qint32 ActiveIndex = 0;

    /// There must be a view. Every pane with a grid has one.
    const ViewSetting& Active() const { return Views[GetValidActiveIndex()]; }

    ViewSetting& Active() { return Views[GetValidActiveIndex()]; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSettings&) const = default;

private:
    size_t GetValidActiveIndex() const;
};

/// How one pane looks.
struct ViewSection : PersistableObject {
    ViewSectionID ID = ViewSectionID::Batches;
    ViewSettings Settings = {};
    Velmora::StatsOptions StatsOptions = {};
    /// By PreviewSizeID.
    std::array<qint32, 6> PreviewSizes = {40, 20, 40, 40, 20, 50};

    ViewSection() = default;

    explicit ViewSection(ViewSectionID id);

    /// In steps of 10.
    qint32 GetPreviewSize(PreviewSizeID id) const;

    void SetPreviewSize(PreviewSizeID id, qint32 size) { PreviewSizes[size_t(id)] = size; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSection&) const = default;
};

/// How all panes look. A new one holds the built-in views; every pane has its section at all times.
struct ViewSections : PersistableObject {
    std::map<ViewSectionID, ViewSection> Sections = {};

    ViewSections() { LoadDefaultsWhereNeeded({}); }

    ViewSection& operator[](ViewSectionID id) { return Sections.at(id); }

    const ViewSection& operator[](ViewSectionID id) const { return Sections.at(id); }

    /// Gives each pane what it lacks, and brings it up to date when this version of the program wrote it.
    void LoadDefaultsWhereNeeded(const QVersionNumber& writtenBy);

    void PersistData(BinaryWriter& to) const;
    /// Call LoadDefaultsWhereNeeded afterwards.
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ViewSections&) const = default;
};

} // namespace Velmora
