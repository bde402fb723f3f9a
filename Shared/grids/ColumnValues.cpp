/*
 * Gives callers the value of a cell without the column templates: they need only ColumnValues.h,
 * which declares the record classes but doesn't include them. The type of the record selects the
 * overload and so the table of columns. That table's reader returns a ShownValue, which is then
 * converted to a CellValue.
 */
#include "grids/ColumnValues.h"

#include "grids/Columns.h"

namespace Velmora {

// clang-format off
CellValue GetCellValue(ColumnID column, const Asset& asset) { return Columns<Asset>::Value(asset, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Batch& batch) { return Columns<Batch>::Value(batch, column).ToCellValue(); }
// For ColumnID::BriefTitle, for example, the boards' table has no entry, so Value returns an empty
// ShownValue without reading the board.
CellValue GetCellValue(ColumnID column, const Board& board) { return Columns<Board>::Value(board, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Brief& brief) { return Columns<Brief>::Value(brief, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const HistoryItem& item) { return Columns<HistoryItem>::Value(item, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Release& release) { return Columns<Release>::Value(release, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Review& review) { return Columns<Review>::Value(review, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Sale& sale) { return Columns<Sale>::Value(sale, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Statement& statement) { return Columns<Statement>::Value(statement, column).ToCellValue(); }
CellValue GetCellValue(ColumnID column, const Term& term) { return Columns<Term>::Value(term, column).ToCellValue(); }

// clang-format on

} // namespace Velmora
