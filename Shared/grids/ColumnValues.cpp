#include "grids/ColumnValues.h"

#include "grids/Columns.h"

namespace Velmora {

// clang-format off
CellValue ValueOf(ColumnID column, const Asset& asset) { return Columns<Asset>::Value(asset, column).Cell(); }
CellValue ValueOf(ColumnID column, const Batch& batch) { return Columns<Batch>::Value(batch, column).Cell(); }
CellValue ValueOf(ColumnID column, const Board& board) { return Columns<Board>::Value(board, column).Cell(); }
CellValue ValueOf(ColumnID column, const Brief& brief) { return Columns<Brief>::Value(brief, column).Cell(); }
CellValue ValueOf(ColumnID column, const HistoryItem& item) { return Columns<HistoryItem>::Value(item, column).Cell(); }
CellValue ValueOf(ColumnID column, const Release& release) { return Columns<Release>::Value(release, column).Cell(); }
CellValue ValueOf(ColumnID column, const Review& review) { return Columns<Review>::Value(review, column).Cell(); }
CellValue ValueOf(ColumnID column, const Sale& sale) { return Columns<Sale>::Value(sale, column).Cell(); }
CellValue ValueOf(ColumnID column, const Statement& statement) { return Columns<Statement>::Value(statement, column).Cell(); }
CellValue ValueOf(ColumnID column, const Term& term) { return Columns<Term>::Value(term, column).Cell(); }

// clang-format on

} // namespace Velmora
