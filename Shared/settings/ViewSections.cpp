/*
 * Holds the column layout, sorting and preview sizes of the panes, and stores them as nested data:
 * sections contain views, and views contain columns. The stored data has no field names, so each
 * UnpersistData must read in exactly the order in which its PersistData writes, and fields that
 * older files lack are guarded by the minor version. The sort state lives in the columns
 * themselves, so the functions that edit or search a view work directly on its column list.
 */
#include "settings/ViewSections.h"

#include <cmath>

namespace Velmora {

ViewColumn::ViewColumn(Velmora::ColumnID id, qint32 sort) : ColumnID(id), Width(100), Sort(sort) {
    if (const auto* column = ColumnDef())
        Width = column->DefaultWidth;
}

// A column without a definition counts as removable. Otherwise it would be stuck in the view.
bool ViewColumn::CanBeRemoved() const {
    const auto* column = ColumnDef();
    return !column || column->CanBeRemoved();
}

void ViewColumn::PersistData(BinaryWriter& to) const {
    to.WriteEnum(ColumnID);
    to.WriteInt32(Width);
    to.WriteInt32(Sort);
}

bool ViewColumn::UnpersistData(BinaryReader& from) {
    ColumnID = ToColumnID(from.ReadInt32());
    Width = from.ReadInt32();
    Sort = from.ReadInt32();
    return true;
}

// The result points into `Columns`, so inserting or removing a column can make it invalid.
const ViewColumn* ViewColumns::FindColumn(ColumnID id) const {
    const auto found = std::ranges::find(Columns, id, &ViewColumn::ColumnID);
    return found == Columns.end() ? nullptr : &*found;
}

void ViewColumns::Remove(ColumnID id) {
    if (const auto found = std::ranges::find(Columns, id, &ViewColumn::ColumnID); found != Columns.end())
        Columns.erase(found);
}

// Removes the old column first, so `index` counts positions in the list without it. With the
// columns A, B, C, inserting A at 2 gives B, C, A. An index beyond the end appends.
void ViewColumns::Insert(qsizetype index, ViewColumn column) {
    Remove(column.ColumnID);
    Columns.insert(Columns.begin() + std::clamp<qsizetype>(index, 0, std::ssize(Columns)), std::move(column));
}

// The column keeps its position and its sort direction. Only the ID and the width change.
void ViewColumns::ReplaceWithID(ColumnID oldID, ColumnID newID, qint32 width) {
    if (ColumnExists(newID))
        return;
    for (ViewColumn& column : Columns)
        if (column.ColumnID == oldID) {
            column.ColumnID = newID;
            column.Width = width;
        }
}

// An index that matches no column, such as -1, clears the sorting of all columns.
void ViewColumns::SetSortIdx(qsizetype index, bool ascending) {
    for (qsizetype i = 0; i < std::ssize(Columns); ++i)
        Columns[i].Sort = i != index ? 0 : ascending ? 1 : -1;
}

// If no column has this property, no sorting remains, and GetSortColumnIdx falls back to its
// default.
void ViewColumns::SetSortProperty(QStringView property, bool ascending) {
    for (ViewColumn& column : Columns) {
        const auto* definition = column.ColumnDef();
        const bool sorts = definition && definition->Property == property;
        column.Sort = !sorts ? 0 : ascending ? 1 : -1;
    }
}

qsizetype ViewColumns::GetSortColumnIdx() const {
    const auto allowsSort = [](const ViewColumn& column) {
        const auto* definition = column.ColumnDef();
        return definition && definition->AllowSort;
    };
    // A chosen column wins even if its definition doesn't allow sorting. AllowSort only matters
    // for the fallback.
    auto found = std::ranges::find_if(Columns, &ViewColumn::SortIsWanted);
    if (found == Columns.end())
        found = std::ranges::find_if(Columns, allowsSort);
    return found == Columns.end() ? -1 : found - Columns.begin();
}

const ViewColumn* ViewColumns::GetSortColumn() const {
    const qsizetype index = GetSortColumnIdx();
    return index < 0 ? nullptr : &Columns[index];
}

void ViewColumns::AdaptToQRN() {
    using enum ColumnID;

    static constexpr struct {
        ColumnID oldID;
        ColumnID newID;
        qint32 width;
    } Replaced[] = {
        {AssetLumbreCollectionImg, AssetQuarrinCollectionName, 100},
        {AssetLumbreIDStr, AssetAlternateId, 100},
        {AssetNominationImg, AssetEditorialUseOnlyImg, 40},
        {AssetRecentViewsStr, AssetCollectionCode, 50},
        {AssetViewChangesStr, AssetAlternateId, 100},
        {AssetLastViewDate, AssetCity, 80},
        {AssetRecentInteractionsStr, AssetProvinceState, 100},
        {AssetInteractionChangesStr, AssetCopyright, 100},
        {AssetLastInteractionDate, AssetCreditLine, 100},
    };

    static constexpr ColumnID Removed[] = {AssetV2LastDownloadAt, AssetV2RoyaltyStr, AssetV2Views, AssetV2Downloads};

    for (const auto& [oldID, newID, width] : Replaced)
        ReplaceWithID(oldID, newID, width);
    // These columns have no counterpart in the table above, so they are dropped.
    std::erase_if(Columns, [](const ViewColumn& column) { return std::ranges::count(Removed, column.ColumnID) > 0; });
}

void ViewColumns::PersistData(BinaryWriter& to) const {
    PersistCollection(to, Columns);
}

bool ViewColumns::UnpersistData(BinaryReader& from) {
    Columns = UnpersistList<ViewColumn>(from);
    std::erase_if(Columns, [](const ViewColumn& column) { return column.ColumnID == ColumnID::None; });
    return true;
}

void ViewSetting::PersistData(BinaryWriter& to) const {
    to.WriteString(Name);
    // No count is written before these values. Changing the size of the array would shift
    // everything after it when older files are read.
    for (const bool extra : HeaderExtras)
        to.WriteBool(extra);
    Persist(to, Columns);
    to.WriteInt32(RowHeight);
}

bool ViewSetting::UnpersistData(BinaryReader& from) {
    Name = from.ReadString();
    for (bool& extra : HeaderExtras)
        extra = from.ReadBool();
    Unpersist(from, Columns);
    RowHeight = from.ReadInt32();
    return true;
}

size_t ViewSettings::GetActiveViewIndex() const {
    // The stored index may not fit the list. With three views, 5 gives the last one (2), and -1
    // gives the first.
    return size_t(std::clamp<qsizetype>(ActiveIndex, 0, std::ssize(Views) - 1));
}

void ViewSettings::PersistData(BinaryWriter& to) const {
    PersistCollection(to, Views);
    to.WriteInt32(ActiveIndex);
}

bool ViewSettings::UnpersistData(BinaryReader& from) {
    Views = UnpersistList<ViewSetting>(from);
    // Older files don't contain the index, so ActiveIndex keeps its value.
    if (from.MinorVersion() >= 7)
        ActiveIndex = from.ReadInt32();
    return true;
}

ViewSection::ViewSection(ViewSectionID id) : ID(id) {
    if (id == ViewSectionID::Stats)
        SetPreviewSize(PreviewSizeID::Charts, 50);
}

qint32 ViewSection::GetPreviewSize(PreviewSizeID id) const {
    // Halves go to the even neighbour in the default rounding mode: 44 and 45 give 40, but 55
    // gives 60. Rounding up near the largest qint32 would leave its range, so the result is
    // clamped before the cast.
    const double size = std::nearbyint(PreviewSizes[size_t(id)] / 10.0) * 10;
    return qint32(std::clamp<double>(size, std::numeric_limits<qint32>::min(), std::numeric_limits<qint32>::max()));
}

void ViewSection::PersistData(BinaryWriter& to) const {
    to.WriteEnum(ID);
    Persist(to, Settings);
    // The order follows the versions that added the fields, not PreviewSizeID. New fields must go
    // to the end, with a version check in UnpersistData.
    for (const size_t i : {0, 1, 4, 5})
        to.WriteInt32(PreviewSizes[i]);
    Persist(to, StatsOptions);
    to.WriteInt32(PreviewSizes[2]);
    to.WriteInt32(PreviewSizes[3]);
}

bool ViewSection::UnpersistData(BinaryReader& from) {
    const qint32 minor = from.MinorVersion();
    const qint32 id = from.ReadInt32();
    // The bound is the highest pane number. If a pane with a higher one is added, raise it, or
    // that pane is read as None.
    ID = id >= 0 && id <= qint32(ViewSectionID::QuarrinUploadQueue) ? ViewSectionID(id) : ViewSectionID::None;
    Unpersist(from, Settings);
    if (minor >= 9) {
        PreviewSizes[0] = from.ReadInt32();
        PreviewSizes[1] = from.ReadInt32();
    }
    if (minor >= 14) {
        PreviewSizes[4] = from.ReadInt32();
        PreviewSizes[5] = from.ReadInt32();
    }
    if (minor >= 15)
        Unpersist(from, StatsOptions);
    if (minor >= 16) {
        PreviewSizes[2] = from.ReadInt32();
        PreviewSizes[3] = from.ReadInt32();
    }
    return true;
}

void ViewSections::PersistData(BinaryWriter& to) const {
    // The keys aren't written, because each section stores its own ID.
    to.WriteInt32(qint32(Sections.size()));
    for (const auto& [id, section] : Sections)
        Persist(to, section);
}

bool ViewSections::UnpersistData(BinaryReader& from) {
    // A new object already has an entry with default settings for each pane. Remove these entries, so that
    // LoadDefaultsWhereNeeded can see which panes are missing in the file.
    Sections.clear();
    UnpersistCollection<ViewSection>(from, [&](ViewSection&& section) {
        const ViewSectionID id = section.ID;
        // If an ID occurs twice, the later section replaces the earlier one.
        Sections.insert_or_assign(id, std::move(section));
    });
    return true;
}

} // namespace Velmora
