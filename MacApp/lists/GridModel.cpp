#include "lists/GridModel.h"

#include "catalogue/Assets.h"
#include "grids/Icons.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

Qt::Alignment ToQtAlignment(ColumnGridAlign align) {
    switch (align) {
    case ColumnGridAlign::Centre:
        return Qt::AlignCenter;
    case ColumnGridAlign::Right:
        return Qt::AlignRight | Qt::AlignVCenter;
    case ColumnGridAlign::Left:
        break;
    }
    return Qt::AlignLeft | Qt::AlignVCenter;
}

/// Screen readers speak a text in place of a thumbnail. In lists of releases, batches, boards and briefs, this is the
/// name of the record, and this function returns the column with the name. In other lists, it is the title of the asset
/// in the picture, and this function returns None.
ColumnID GetNameColumn(ColumnID thumbnail) {
    switch (thumbnail) {
    case ColumnID::ReleaseThumb:
        return ColumnID::ReleaseName;
    case ColumnID::BatchThumb:
        return ColumnID::BatchName;
    case ColumnID::BoardThumb:
        return ColumnID::BoardName;
    case ColumnID::BriefThumb:
        return ColumnID::BriefTitle;
    default:
        return ColumnID::None;
    }
}

/// Returns the text of the value that has this icon, or an empty text if no value has it.
template <typename Value>
QString FindTextForIcon(const QString& icon, QStringView (*getIcon)(Value), QString (*getText)(Value)) {
    for (const auto& [value, name] : EnumMembers<Value>)
        if (getIcon(value) == icon)
            return getText(value);
    return {};
}

QString GetSpokenIconText(const ColumnBase& column, const QString& icon) {
    if (icon.isEmpty())
        return {};
    // "TypeImg" is the column with the icon of the record's type. Several lists have such a column, each with its own
    // ID, so compare the property instead of the ID.
    if (column.Property == u"TypeImg") {
        if (const QString type = FindTextForIcon<AssetType>(icon, Icons::ForType, Asset::TypeAsStr); !type.isEmpty())
            return type;
        for (const auto type : {ReleaseType::Model, ReleaseType::Property})
            if (Icons::ForType(type) == icon)
                return Release::TypeAsStr(type);
    }
    QString value;
    if (column.Property == u"ErrorCountImg") {
        // Counts above 9 share one icon, which shows "9+".
        value = QStringLiteral("9+");
        for (int count = 1; count <= 9; ++count)
            if (Icons::ForErrorCount(count) == icon)
                value = QString::number(count);
    }
    if (column.ID == ColumnID::AssetViewsIndicationImg)
        value = FindTextForIcon(icon, Icons::ForPopularity, Asset::ViewsIndicationAsStr);
    if (column.ID == ColumnID::AssetLumbreCollectionImg)
        value = FindTextForIcon(icon, Icons::ForCollection, Asset::LumbreCollectionAsStr);
    return value.isEmpty() ? column.Caption() : column.Caption() + Literals::LabelSeparator.toString() + value;
}

} // namespace

void GridModel::SetColumns(std::vector<const ColumnBase*> columns) {
    beginResetModel();
    columns_ = std::move(columns);
    endResetModel();
}

void GridModel::Reset() {
    beginResetModel();
    endResetModel();
}

void GridModel::NotifyRowChanged(int row) {
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
}

QVariant GridModel::data(const QModelIndex& index, int role) const {
    if (!index.isValid() || index.row() >= rows_.RowCount())
        return {};
    try {
        return GetCellData(index, role);
    } catch (const std::exception&) {
        // Leave the cell empty, so that one damaged record doesn't hide the others. Don't report the failure, because
        // it repeats whenever the cell is painted.
        return {};
    }
}

QVariant GridModel::GetCellData(const QModelIndex& index, int role) const {
    const ColumnBase& column = Column(index.column());
    switch (role) {
    case Qt::DisplayRole:
        return FormatCellValue(column.Type, rows_.ValueAt(index.row(), column.ID));
    case Qt::AccessibleTextRole:
        return GetSpokenText(index.row(), column);
    case PictureRole: {
        const CellValue value = rows_.ValueAt(index.row(), column.ID);
        if (const auto* icon = std::get_if<CellIcon>(&value))
            return icon->Name;
        if (const auto* thumbnail = std::get_if<CellThumbnail>(&value))
            return thumbnail->ID;
        return {};
    }
    case FailureRole:
        return rows_.IsFailure(index.row(), column.ID);
    case WarningRole:
        return rows_.IsWarning(index.row(), column.ID);
    case Qt::ToolTipRole:
        return rows_.ToolTipAt(index.row(), column.ID);
    case ProgressRole:
        return rows_.ProgressAt(index.row(), column.ID);
    case Qt::TextAlignmentRole:
        return QVariant::fromValue(ToQtAlignment(column.TextAlign));
    case Qt::CheckStateRole:
        return column.CanBeRemoved() ? QVariant() : rows_.CheckStateAt(index.row());
    default:
        return {};
    }
}

QString GridModel::GetSpokenText(int row, const ColumnBase& column) const {
    if (!column.CanBeRemoved()) {
        // This is the column of check boxes, the only one that can't be removed. Qt 6.4 doesn't tell screen readers
        // that a cell has a check box, so speak its state as a text.
        const Qt::CheckState state = rows_.CheckStateAt(row);
        return column.Caption() + Literals::LabelSeparator.toString()
               + Env::rsc(state == Qt::Checked     ? Phrase::Yes
                          : state == Qt::Unchecked ? Phrase::No
                                                   : Phrase::MultipleValues);
    }
    const CellValue value = rows_.ValueAt(row, column.ID);
    if (const auto* icon = std::get_if<CellIcon>(&value))
        return GetSpokenIconText(column, icon->Name);
    if (column.Type != ColumnType::Thumbnail)
        return FormatCellValue(column.Type, value);
    if (const ColumnID nameColumn = GetNameColumn(column.ID); nameColumn != ColumnID::None)
        return FormatCellValue(ColumnType::Text, rows_.ValueAt(row, nameColumn));
    const auto* thumbnail = std::get_if<CellThumbnail>(&value);
    const auto asset = thumbnail ? Dbs::Assets()[thumbnail->ID] : nullptr;
    return asset ? asset->TitleOrFileName() : QString();
}

bool GridModel::setData(const QModelIndex& index, const QVariant&, int role) {
    if (role != Qt::CheckStateRole)
        return false;
    rows_.ToggleCheck(index.row());
    NotifyRowChanged(index.row());
    return true;
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || section >= columnCount())
        return {};
    const ColumnBase& column = Column(section);
    switch (role) {
    case Qt::DisplayRole:
        // The columns of thumbnails, icons and check boxes are too narrow for a header text. Their tooltips name them.
        // Only the column of check boxes can't be removed.
        return column.Type == ColumnType::Thumbnail || column.Type == ColumnType::Icon || !column.CanBeRemoved()
                   ? QString()
                   : column.Caption();
    case Qt::AccessibleTextRole:
        return column.Caption();
    case Qt::ToolTipRole:
        return column.NameWithShortInfo();
    case Qt::TextAlignmentRole:
        return QVariant::fromValue(ToQtAlignment(column.TextAlign));
    default:
        return {};
    }
}

Qt::ItemFlags GridModel::flags(const QModelIndex& index) const {
    auto flags = QAbstractTableModel::flags(index) | Qt::ItemNeverHasChildren;
    if (index.isValid() && !Column(index.column()).CanBeRemoved() && rows_.CanUserToggleCheckBoxes())
        flags |= Qt::ItemIsUserCheckable;
    return flags;
}

QString FormatCellValue(ColumnType type, const CellValue& value) {
    if (const auto* text = std::get_if<QString>(&value))
        return *text;
    if (const auto* number = std::get_if<qint32>(&value))
        return QString::number(*number);
    if (const auto* date = std::get_if<DateTime>(&value))
        return type == ColumnType::DateAndTime ? Util::GetSmartDateTimeString(*date) : Util::GetSmartDateString(*date);
    return {};
}

} // namespace Velmora
