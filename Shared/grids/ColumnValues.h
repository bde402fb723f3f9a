#pragma once

#include "base/DateTime.h"
#include "settings/ColumnID.h"

#include <QString>
#include <QUuid>

#include <variant>

namespace Velmora {

class Asset;
class Batch;
class Board;
class Brief;
class HistoryItem;
class Release;
class Review;
class Sale;
class Statement;
class Term;

/// One of the program's icons. The class Icons returns these names.
struct CellIcon {
    QString Name;

    bool operator==(const CellIcon&) const = default;
};

/// The thumbnail of the asset, release or brief with this ID. Other records, such as batches, show the thumbnail of an
/// asset.
struct CellThumbnail {
    QUuid ID;

    bool operator==(const CellThumbnail&) const = default;
};

/// The value that a cell shows. For a picture, this is only a name or an ID, with which the desktop application loads
/// it. Check boxes have no value, because only the list knows which records are selected.
using CellValue = std::variant<std::monostate, QString, qint32, DateTime, CellIcon, CellThumbnail>;

/// Returns what a column shows for a record. The value is empty if the column belongs to another kind of record. Main
/// thread only.
CellValue GetCellValue(ColumnID column, const Asset& asset);
CellValue GetCellValue(ColumnID column, const Batch& batch);
CellValue GetCellValue(ColumnID column, const Board& board);
CellValue GetCellValue(ColumnID column, const Brief& brief);
CellValue GetCellValue(ColumnID column, const HistoryItem& item);
CellValue GetCellValue(ColumnID column, const Release& release);
CellValue GetCellValue(ColumnID column, const Review& review);
CellValue GetCellValue(ColumnID column, const Sale& sale);
CellValue GetCellValue(ColumnID column, const Statement& statement);
CellValue GetCellValue(ColumnID column, const Term& term);

} // namespace Velmora
