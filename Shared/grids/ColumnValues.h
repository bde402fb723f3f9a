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

/// An icon of the program by its name; see Icons.h.
struct CellIcon {
    QString Name;

    bool operator==(const CellIcon&) const = default;
};

/// The small picture of an asset, release or brief, by that record's ID. Batches, sales and others show an asset's.
struct CellThumbnail {
    QUuid ID;

    bool operator==(const CellThumbnail&) const = default;
};

/// What a cell shows. The core names pictures; the desktop has them. A check-box column has no value: its list decides.
using CellValue = std::variant<std::monostate, QString, qint32, DateTime, CellIcon, CellThumbnail>;

/// What a column shows of a record, read afresh each time. Nothing for a column of another kind of record. Main thread.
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
