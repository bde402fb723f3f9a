#include "lists/ColumnWidths.h"

#include "lists/GridCellDelegate.h"

namespace Velmora {

namespace {

constexpr int MinIconWidth = 24;
constexpr int MaxIconWidth = 40;
/// No text but the widest grows beyond this by itself.
constexpr int MaxTextWidth = 200;
/// Statuses and other words of a fixed list are whole in every language.
constexpr int MaxCenteredTextWidth = 240;
constexpr int MinTextWidth = 76;
/// Two lines of this width show some 30 letters.
constexpr int ReadableText = 120;
/// Room for "Atlas".
constexpr int NarrowestCollection = 46;
/// Beside a title there is room for the arrow, or the titles would move whenever the list is sorted.
constexpr int SortArrowWidth = 12;
/// So many rows tell what a column shows.
constexpr int RowsToMeasure = 40;

} // namespace

void ColumnWidths::SetStoredWidths(std::vector<int> stored) {
    storedWidths_ = std::move(stored);
    userArrangedAtWidth_ = -1;
    FindWidestTextColumn();
    MeasureColumns();
    DistributeWidth();
}

void ColumnWidths::FindWidestTextColumn() {
    widestTextColumn_ = -1;
    for (int column = 0; column < int(storedWidths_.size()); ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (!IsLeftAlignedText(column) || storedWidths_[column] != definition.DefaultWidth)
            continue;
        // Most results are one word, and what was done is a sentence.
        if (definition.ID == ColumnID::HistoryAction) {
            widestTextColumn_ = column;
            return;
        }
        if (widestTextColumn_ < 0 || storedWidths_[column] > storedWidths_[widestTextColumn_])
            widestTextColumn_ = column;
    }
}

void ColumnWidths::SetUserWidth(int column, int width) {
    storedWidths_[column] = width;
    ranges_[column] = {width, width};
    FindWidestTextColumn();
    userArrangedAtWidth_ = table_.viewport()->width();
}

void ColumnWidths::ResetAndFit() {
    auto& header = table_.Header();
    const int mostInAll = std::max(header.length(), table_.viewport()->width());
    std::vector<int> before, untouched;
    for (int column = 0; column < int(storedWidths_.size()); ++column) {
        before.push_back(header.sectionSize(column));
        untouched.push_back(model_.Column(column).DefaultWidth);
    }
    SetStoredWidths(std::move(untouched));
    // They are for the rows that the user looks at, which may be far below the first.
    WidenForVisibleRows(true);
    DistributeWidth();

    const auto choose = [&](int column, int width) {
        header.resizeSection(column, width);
        SetUserWidth(column, width);
    };
    isResizing_ = true;
    for (int most = header.length(); most >= MinTextWidth && header.length() > table_.viewport()->width(); --most)
        for (int column = 0; column < int(storedWidths_.size()); ++column)
            if (IsLeftAlignedText(column) && header.sectionSize(column) > most)
                choose(column, most);
    // The user may have made figures narrower than they need.
    if (header.length() > mostInAll)
        for (int column = 0; column < int(storedWidths_.size()); ++column)
            if (header.sectionSize(column) > before[column])
                choose(column, before[column]);
    isResizing_ = false;
}

bool ColumnWidths::IsLeftAlignedText(int column) const {
    const ColumnBase& definition = model_.Column(column);
    return definition.Type == ColumnType::Text && definition.TextAlign == ColumnGridAlign::Left;
}

void ColumnWidths::OnScrolled() {
    // Names don't, since some are always cut.
    if (WidenForVisibleRows(false))
        DistributeWidth();
}

bool ColumnWidths::WidenForVisibleRows(bool withNames) {
    const int first = std::max(0, table_.rowAt(0));
    const int end = std::min(first + table_.viewport()->height() / table_.RowHeight() + 2, model_.rowCount());
    bool isWider = false;
    for (int column = 0; column < int(ranges_.size()); ++column)
        if (withNames || !IsLeftAlignedText(column))
            isWider |= ExtendRange(column, MeasureColumn(column, first, end));
    return isWider;
}

void ColumnWidths::KeepColumnVisible(ColumnID column) {
    visibleColumn_ = column;
    DistributeWidth();
}

void ColumnWidths::WidenForRow(int row) {
    bool isWider = false;
    for (int column = 0; column < int(ranges_.size()); ++column) {
        if (row < RowsToMeasure)
            isWider |= ExtendRange(column, MeasureColumn(column, row, row + 1));
        const ColumnBase& definition = model_.Column(column);
        if (definition.ID != visibleColumn_ || storedWidths_[column] != definition.DefaultWidth)
            continue;
        const int width =
            GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), table_.fontMetrics(), false);
        isWider |= ExtendRange(column, {width, width});
    }
    if (isWider)
        DistributeWidth();
}

bool ColumnWidths::ExtendRange(int column, WidthRange need) {
    WidthRange& known = ranges_[column];
    const WidthRange before = known;
    known = {std::max(known.minimum, need.minimum), std::max(known.preferred, need.preferred)};
    return known.minimum > before.minimum || known.preferred > before.preferred;
}

void ColumnWidths::MeasureColumns() {
    measuredRows_ = std::min(model_.rowCount(), RowsToMeasure);
    ranges_.clear();
    for (int column = 0; column < int(storedWidths_.size()); ++column)
        ranges_.push_back(MeasureColumn(column, 0, measuredRows_));
}

void ColumnWidths::WidenForNewRows() {
    const std::vector<WidthRange> before = ranges_;
    MeasureColumns();
    for (size_t column = 0; column < std::min(before.size(), ranges_.size()); ++column)
        ExtendRange(int(column), before[column]);
    DistributeWidth();
}

ColumnWidths::WidthRange ColumnWidths::MeasureColumn(int column, int firstRow, int endRow) const {
    const auto fixed = [](int width) { return WidthRange{width, width}; };
    const ColumnBase& definition = model_.Column(column);
    const int stored = storedWidths_[column];
    if (definition.Type == ColumnType::Icon)
        return fixed(std::clamp(stored, MinIconWidth, MaxIconWidth));
    if (stored != definition.DefaultWidth)
        return fixed(stored);
    if (definition.Type == ColumnType::Thumbnail)
        return fixed(std::max(stored, GridCellDelegate::ThumbnailWidth(table_.RowHeight())));
    if (!definition.CanBeRemoved())
        return fixed(stored);
    const int title =
        GridCellDelegate::TextWidth(definition.Caption(), QFontMetrics(table_.Header().font())) + SortArrowWidth;
    const QFontMetrics metrics(table_.font());
    const bool areFigures = definition.TextAlign == ColumnGridAlign::Right;
    int widest = 0;
    for (int row = firstRow; row < endRow; ++row)
        widest = std::max(
            widest, GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), metrics, areFigures));
    const int most =
        std::max(stored, definition.TextAlign == ColumnGridAlign::Centre ? MaxCenteredTextWidth : MaxTextWidth);
    if (!IsLeftAlignedText(column)) {
        const int least = std::max(title, std::min(widest, most));
        return {least, std::max(least, stored)};
    }
    // Behind the last column there is nothing to line up, only room that would have to be scrolled to.
    const bool isLast = column + 1 == int(storedWidths_.size());
    const int usual = isLast ? std::min(stored, MaxTextWidth) : stored;
    // Names of batches often differ only at their ends.
    const bool isWhole = isLast || definition.ID == ColumnID::BatchName;
    const int least = std::max(title, isWhole ? std::clamp(widest, usual, most) : stored);
    return {least, std::max(least, std::min(widest, most))};
}

void ColumnWidths::DistributeWidth() {
    if (storedWidths_.empty() || isResizing_ || userArrangedAtWidth_ == table_.viewport()->width())
        return;
    userArrangedAtWidth_ = -1;
    if (measuredRows_ < std::min(model_.rowCount(), RowsToMeasure))
        MeasureColumns();
    int room = table_.viewport()->width();
    for (const WidthRange& need : ranges_)
        room -= need.minimum;

    isResizing_ = true;
    // What matters most stands on the left.
    for (int column = 0; column < int(ranges_.size()); ++column) {
        const auto [least, wanted] = ranges_[column];
        const int more = std::clamp(room, 0, wanted - least);
        room -= more;
        table_.Header().resizeSection(column, least + more);
    }
    if (widestTextColumn_ >= 0 && room > 0)
        table_.Header().resizeSection(widestTextColumn_, table_.Header().sectionSize(widestTextColumn_) + room);
    ShrinkForVisibleColumn();
    isResizing_ = false;
}

void ColumnWidths::ShrinkForVisibleColumn() {
    auto& header = table_.Header();
    int last = 0;
    while (last < int(storedWidths_.size()) && model_.Column(last).ID != visibleColumn_)
        ++last;
    if (last == int(storedWidths_.size()))
        return;
    const auto narrow = [&](int column, int least) {
        const int beyond = header.sectionPosition(last) + header.sectionSize(last) - table_.viewport()->width();
        const int spare = header.sectionSize(column) - least;
        if (beyond > 0 && spare > 0)
            header.resizeSection(column, header.sectionSize(column) - std::min(beyond, spare));
    };
    const bool hasText = widestTextColumn_ >= 0 && widestTextColumn_ < last;
    if (hasText)
        narrow(widestTextColumn_, ReadableText);
    for (int column = 0; column < last; ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (definition.Type == ColumnType::Icon)
            narrow(column, MinIconWidth);
        // Its head is much longer than most names in it, which are the same in nearly all rows.
        if (definition.ID == ColumnID::AssetQuarrinCollectionName && storedWidths_[column] == definition.DefaultWidth)
            narrow(column, NarrowestCollection);
    }
    if (hasText)
        narrow(widestTextColumn_, MinTextWidth);
}

} // namespace Velmora
