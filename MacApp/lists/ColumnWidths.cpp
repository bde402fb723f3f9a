#include "lists/ColumnWidths.h"

#include "lists/GridCellDelegate.h"

namespace Velmora {

namespace {

constexpr int NarrowestIcon = 24;
constexpr int WidestIcon = 40;
/// No text but the widest grows beyond this by itself.
constexpr int WidestText = 200;
/// Beside a title there is room for the arrow, or the titles would move whenever the list is sorted.
constexpr int SortArrow = 18;
/// So many rows tell what a column shows.
constexpr int RowsToMeasure = 40;

bool IsPicture(const ColumnBase& column) {
    return column.Type == ColumnType::Icon || column.Type == ColumnType::Thumbnail || !column.CanBeRemoved();
}

} // namespace

void ColumnWidths::Start(std::vector<int> stored) {
    stored_ = std::move(stored);
    widestText_ = -1;
    for (int column = 0; column < int(stored_.size()); ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (definition.Type == ColumnType::Text && definition.TextAlign == ColumnGridAlign::Left
            && (widestText_ < 0 || stored_[column] > stored_[widestText_]))
            widestText_ = column;
    }
    Measure();
    Fill();
}

void ColumnWidths::Choose(int column, int width) {
    stored_[column] = width;
    wanted_[column] = width;
    Fill();
}

void ColumnWidths::Measure() {
    measuredRows_ = std::min(model_.rowCount(), RowsToMeasure);
    wanted_.clear();
    for (int column = 0; column < int(stored_.size()); ++column)
        wanted_.push_back(WantedWidth(column));
}

int ColumnWidths::LeastWidth(int column) const {
    return IsPicture(model_.Column(column)) ? wanted_[column] : stored_[column];
}

int ColumnWidths::WantedWidth(int column) const {
    const ColumnBase& definition = model_.Column(column);
    const int stored = stored_[column];
    if (definition.Type == ColumnType::Icon)
        return std::clamp(stored, NarrowestIcon, WidestIcon);
    if (stored != definition.DefaultWidth)
        return stored;
    if (definition.Type == ColumnType::Thumbnail)
        return std::max(stored, GridCellDelegate::ThumbnailWidth(table_.RowHeight()));
    if (IsPicture(definition))
        return stored;
    int widest = GridCellDelegate::TextWidth(definition.Caption(), QFontMetrics(table_.Header().font())) + SortArrow;
    const QFontMetrics metrics(table_.font());
    for (int row = 0; row < measuredRows_; ++row)
        widest = std::max(widest, GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), metrics));
    return std::clamp(widest, stored, std::max(stored, WidestText));
}

void ColumnWidths::Fill() {
    if (stored_.empty() || filling_)
        return;
    if (measuredRows_ < std::min(model_.rowCount(), RowsToMeasure))
        Measure();
    int room = table_.viewport()->width();
    int missing = 0;
    for (int column = 0; column < int(stored_.size()); ++column) {
        room -= LeastWidth(column);
        missing += wanted_[column] - LeastWidth(column);
    }
    const int granted = std::clamp(room, 0, missing);

    filling_ = true;
    int given = 0;
    for (int column = 0; column < int(stored_.size()); ++column) {
        const int least = LeastWidth(column);
        const int more = missing > 0 ? (wanted_[column] - least) * granted / missing : 0;
        given += more;
        table_.Header().resizeSection(column, least + more);
    }
    if (widestText_ >= 0 && room > given)
        table_.Header().resizeSection(widestText_, table_.Header().sectionSize(widestText_) + room - given);
    filling_ = false;
}

} // namespace Velmora
