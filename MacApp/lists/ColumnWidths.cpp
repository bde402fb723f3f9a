#include "lists/ColumnWidths.h"

#include "lists/GridCellDelegate.h"

namespace Velmora {

namespace {

constexpr int MinIconWidth = 24;
constexpr int MaxIconWidth = 40;
/// A column grows up to this width to show long texts in full. Only the widest text column may get even wider, since it
/// also gets the unused width of the list.
constexpr int MaxTextWidth = 200;
/// Centred columns, such as the status, may grow up to this width. Their texts come from a fixed list, and the longest
/// translation needs this width.
constexpr int MaxCenteredTextWidth = 240;
constexpr int MinTextWidth = 76;
/// Wide enough for about 30 letters on two lines, so that the user can still recognise a title.
constexpr int ReadableTextWidth = 120;
/// The minimum for the column that names the agency's collection to which an asset belongs. Wide enough for "Atlas".
constexpr int MinCollectionWidth = 46;
/// The width of the arrow that marks the sorted column. Every column has space for it. Otherwise the arrow would cover
/// or move the header's text when the user sorts by this column.
constexpr int SortArrowWidth = 12;
/// How many rows are measured to find the width of a column. Measuring all rows of a long list would take too long.
constexpr int RowsToMeasure = 40;

} // namespace

void ColumnWidths::SetStoredWidths(std::vector<int> widths) {
    storedWidths_ = std::move(widths);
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
        // In the history, the actions are sentences, while most results are a single word. So prefer the actions.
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
    const int maxTotalWidth = std::max(header.length(), table_.viewport()->width());
    std::vector<int> oldWidths, defaultWidths;
    for (int column = 0; column < int(storedWidths_.size()); ++column) {
        oldWidths.push_back(header.sectionSize(column));
        defaultWidths.push_back(model_.Column(column).DefaultWidth);
    }
    SetStoredWidths(std::move(defaultWidths));
    // SetStoredWidths has measured the first rows. Measure the visible rows, too, which may be far below.
    WidenForVisibleRows(true);
    DistributeWidth();

    const auto setWidth = [&](int column, int width) {
        header.resizeSection(column, width);
        SetUserWidth(column, width);
    };
    isResizing_ = true;
    for (int maxWidth = header.length(); maxWidth >= MinTextWidth && header.length() > table_.viewport()->width();
         --maxWidth)
        for (int column = 0; column < int(storedWidths_.size()); ++column)
            if (IsLeftAlignedText(column) && header.sectionSize(column) > maxWidth)
                setWidth(column, maxWidth);
    // A column may have become wider, for example if the user had made it too narrow for its numbers. If the user must
    // scroll further sideways than before because of this, give such columns their old widths back.
    if (header.length() > maxTotalWidth)
        for (int column = 0; column < int(storedWidths_.size()); ++column)
            if (header.sectionSize(column) > oldWidths[column])
                setWidth(column, oldWidths[column]);
    isResizing_ = false;
}

bool ColumnWidths::IsLeftAlignedText(int column) const {
    const ColumnBase& definition = model_.Column(column);
    return definition.Type == ColumnType::Text && definition.TextAlign == ColumnGridAlign::Left;
}

void ColumnWidths::WidenAfterScrolling() {
    // Don't widen the columns of titles and names. Their texts may be cut off, and some are too long for any column.
    if (WidenForVisibleRows(false))
        DistributeWidth();
}

bool ColumnWidths::WidenForVisibleRows(bool includeLeftAlignedText) {
    const int firstRow = std::max(0, table_.rowAt(0));
    const int endRow = std::min(firstRow + table_.viewport()->height() / table_.RowHeight() + 2, model_.rowCount());
    bool isWider = false;
    for (int column = 0; column < int(ranges_.size()); ++column)
        if (includeLeftAlignedText || !IsLeftAlignedText(column))
            isWider |= ExtendRange(column, MeasureColumn(column, firstRow, endRow));
    return isWider;
}

void ColumnWidths::SetAlwaysVisibleColumn(ColumnID column) {
    alwaysVisibleColumn_ = column;
    DistributeWidth();
}

void ColumnWidths::WidenForRow(int row) {
    bool isWider = false;
    for (int column = 0; column < int(ranges_.size()); ++column) {
        if (row < RowsToMeasure)
            isWider |= ExtendRange(column, MeasureColumn(column, row, row + 1));
        const ColumnBase& definition = model_.Column(column);
        if (definition.ID != alwaysVisibleColumn_ || storedWidths_[column] != definition.DefaultWidth)
            continue;
        const int width =
            GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), table_.fontMetrics(), false);
        isWider |= ExtendRange(column, {width, width});
    }
    if (isWider)
        DistributeWidth();
}

bool ColumnWidths::ExtendRange(int column, WidthRange range) {
    WidthRange& knownRange = ranges_[column];
    const WidthRange oldRange = knownRange;
    knownRange = {std::max(knownRange.minimum, range.minimum), std::max(knownRange.preferred, range.preferred)};
    return knownRange.minimum > oldRange.minimum || knownRange.preferred > oldRange.preferred;
}

void ColumnWidths::MeasureColumns() {
    measuredRows_ = std::min(model_.rowCount(), RowsToMeasure);
    ranges_.clear();
    for (int column = 0; column < int(storedWidths_.size()); ++column)
        ranges_.push_back(MeasureColumn(column, 0, measuredRows_));
}

void ColumnWidths::WidenForNewRows() {
    const std::vector<WidthRange> oldRanges = ranges_;
    MeasureColumns();
    for (size_t column = 0; column < std::min(oldRanges.size(), ranges_.size()); ++column)
        ExtendRange(int(column), oldRanges[column]);
    DistributeWidth();
}

ColumnWidths::WidthRange ColumnWidths::MeasureColumn(int column, int firstRow, int endRow) const {
    const auto makeFixedRange = [](int width) { return WidthRange{width, width}; };
    const ColumnBase& definition = model_.Column(column);
    const int storedWidth = storedWidths_[column];
    if (definition.Type == ColumnType::Icon)
        return makeFixedRange(std::clamp(storedWidth, MinIconWidth, MaxIconWidth));
    if (storedWidth != definition.DefaultWidth)
        return makeFixedRange(storedWidth);
    if (definition.Type == ColumnType::Thumbnail)
        return makeFixedRange(std::max(storedWidth, GridCellDelegate::ThumbnailWidth(table_.RowHeight())));
    if (!definition.CanBeRemoved())
        return makeFixedRange(storedWidth);
    const int headerWidth =
        GridCellDelegate::TextWidth(definition.Caption(), QFontMetrics(table_.Header().font())) + SortArrowWidth;
    const QFontMetrics metrics(table_.font());
    const bool areNumbers = definition.TextAlign == ColumnGridAlign::Right;
    int widestText = 0;
    for (int row = firstRow; row < endRow; ++row)
        widestText = std::max(
            widestText, GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), metrics, areNumbers));
    const int maxWidth =
        std::max(storedWidth, definition.TextAlign == ColumnGridAlign::Centre ? MaxCenteredTextWidth : MaxTextWidth);
    if (!IsLeftAlignedText(column)) {
        const int minWidth = std::max(headerWidth, std::min(widestText, maxWidth));
        return {minWidth, std::max(minWidth, storedWidth)};
    }
    // Empty space in the last column is useless, and the user might have to scroll to it. So this column may be
    // narrower than its default width.
    const bool isLast = column + 1 == int(storedWidths_.size());
    const int normalWidth = isLast ? std::min(storedWidth, MaxTextWidth) : storedWidth;
    // Names of batches often differ only at their ends, so show them in full.
    const bool growsWithText = isLast || definition.ID == ColumnID::BatchName;
    const int minWidth =
        std::max(headerWidth, growsWithText ? std::clamp(widestText, normalWidth, maxWidth) : storedWidth);
    return {minWidth, std::max(minWidth, std::min(widestText, maxWidth))};
}

void ColumnWidths::DistributeWidth() {
    if (storedWidths_.empty() || isResizing_ || userArrangedAtWidth_ == table_.viewport()->width())
        return;
    userArrangedAtWidth_ = -1;
    if (measuredRows_ < std::min(model_.rowCount(), RowsToMeasure))
        MeasureColumns();
    int unusedWidth = table_.viewport()->width();
    for (const WidthRange& range : ranges_)
        unusedWidth -= range.minimum;

    isResizing_ = true;
    // The most important columns are on the left, so they get the available space first.
    for (int column = 0; column < int(ranges_.size()); ++column) {
        const auto [minimum, preferred] = ranges_[column];
        const int extraWidth = std::clamp(unusedWidth, 0, preferred - minimum);
        unusedWidth -= extraWidth;
        table_.Header().resizeSection(column, minimum + extraWidth);
    }
    if (widestTextColumn_ >= 0 && unusedWidth > 0)
        table_.Header().resizeSection(widestTextColumn_, table_.Header().sectionSize(widestTextColumn_) + unusedWidth);
    ShrinkOthersForAlwaysVisibleColumn();
    isResizing_ = false;
}

void ColumnWidths::ShrinkOthersForAlwaysVisibleColumn() {
    auto& header = table_.Header();
    int visibleIndex = 0;
    while (visibleIndex < int(storedWidths_.size()) && model_.Column(visibleIndex).ID != alwaysVisibleColumn_)
        ++visibleIndex;
    if (visibleIndex == int(storedWidths_.size()))
        return;
    const auto getHiddenWidth = [&] {
        return header.sectionPosition(visibleIndex) + header.sectionSize(visibleIndex) - table_.viewport()->width();
    };
    const auto shrinkColumn = [&](int column, int minWidth) {
        const int hiddenWidth = getHiddenWidth();
        const int maxReduction = header.sectionSize(column) - minWidth;
        if (hiddenWidth > 0 && maxReduction > 0)
            header.resizeSection(column, header.sectionSize(column) - std::min(hiddenWidth, maxReduction));
    };
    const bool canShrinkText = widestTextColumn_ >= 0 && widestTextColumn_ < visibleIndex;
    if (canShrinkText)
        shrinkColumn(widestTextColumn_, ReadableTextWidth);
    for (int column = 0; column < visibleIndex; ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (definition.Type == ColumnType::Icon)
            shrinkColumn(column, MinIconWidth);
        // This column may cut off its header, which is much wider than most names of collections. Nearly all rows show
        // the same name anyway.
        if (definition.ID == ColumnID::AssetQuarrinCollectionName && storedWidths_[column] == definition.DefaultWidth)
            shrinkColumn(column, MinCollectionWidth);
    }
    // Cut off titles to a few letters only if the user then sees enough of the other column to read it.
    if (canShrinkText
        && getHiddenWidth() - (header.sectionSize(widestTextColumn_) - MinTextWidth)
               <= header.sectionSize(visibleIndex) / 2)
        shrinkColumn(widestTextColumn_, MinTextWidth);
}

} // namespace Velmora
