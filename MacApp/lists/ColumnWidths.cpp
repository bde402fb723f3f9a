#include "lists/ColumnWidths.h"

#include "lists/GridCellDelegate.h"

namespace Velmora {

namespace {

constexpr int NarrowestIcon = 24;
constexpr int WidestIcon = 40;
/// No text but the widest grows beyond this by itself.
constexpr int WidestText = 200;
/// Statuses and other words of a fixed list are whole in every language.
constexpr int WidestWords = 240;
constexpr int NarrowestText = 76;
/// Two lines of this width show some 30 letters.
constexpr int ReadableText = 120;
/// Room for "Atlas".
constexpr int NarrowestCollection = 46;
/// Beside a title there is room for the arrow, or the titles would move whenever the list is sorted.
constexpr int SortArrow = 12;
/// So many rows tell what a column shows.
constexpr int RowsToMeasure = 40;

} // namespace

void ColumnWidths::Start(std::vector<int> stored) {
    stored_ = std::move(stored);
    arrangedFor_ = -1;
    FindWidestText();
    Measure();
    Fill();
}

void ColumnWidths::FindWidestText() {
    widestText_ = -1;
    for (int column = 0; column < int(stored_.size()); ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (!IsName(column) || stored_[column] != definition.DefaultWidth)
            continue;
        // Most results are one word, and what was done is a sentence.
        if (definition.ID == ColumnID::HistoryAction) {
            widestText_ = column;
            return;
        }
        if (widestText_ < 0 || stored_[column] > stored_[widestText_])
            widestText_ = column;
    }
}

void ColumnWidths::Choose(int column, int width) {
    stored_[column] = width;
    needs_[column] = {width, width};
    FindWidestText();
    arrangedFor_ = table_.viewport()->width();
}

void ColumnWidths::Fit() {
    auto& header = table_.Header();
    const int mostInAll = std::max(header.length(), table_.viewport()->width());
    std::vector<int> before, untouched;
    for (int column = 0; column < int(stored_.size()); ++column) {
        before.push_back(header.sectionSize(column));
        untouched.push_back(model_.Column(column).DefaultWidth);
    }
    Start(std::move(untouched));
    // They are for the rows that the user looks at, which may be far below the first.
    GrowToRowsInView(true);
    Fill();

    const auto choose = [&](int column, int width) {
        header.resizeSection(column, width);
        Choose(column, width);
    };
    filling_ = true;
    for (int most = header.length(); most >= NarrowestText && header.length() > table_.viewport()->width(); --most)
        for (int column = 0; column < int(stored_.size()); ++column)
            if (IsName(column) && header.sectionSize(column) > most)
                choose(column, most);
    // The user may have made figures narrower than they need.
    if (header.length() > mostInAll)
        for (int column = 0; column < int(stored_.size()); ++column)
            if (header.sectionSize(column) > before[column])
                choose(column, before[column]);
    filling_ = false;
}

bool ColumnWidths::IsName(int column) const {
    const ColumnBase& definition = model_.Column(column);
    return definition.Type == ColumnType::Text && definition.TextAlign == ColumnGridAlign::Left;
}

void ColumnWidths::Scrolled() {
    // Names don't, since some are always cut.
    if (GrowToRowsInView(false))
        Fill();
}

bool ColumnWidths::GrowToRowsInView(bool withNames) {
    const int first = std::max(0, table_.rowAt(0));
    const int end = std::min(first + table_.viewport()->height() / table_.RowHeight() + 2, model_.rowCount());
    bool isWider = false;
    for (int column = 0; column < int(needs_.size()); ++column)
        if (withNames || !IsName(column))
            isWider |= Grow(column, NeedOf(column, first, end));
    return isWider;
}

void ColumnWidths::KeepInView(ColumnID column) {
    inView_ = column;
    Fill();
}

void ColumnWidths::RowChanged(int row) {
    bool isWider = false;
    for (int column = 0; column < int(needs_.size()); ++column) {
        if (row < RowsToMeasure)
            isWider |= Grow(column, NeedOf(column, row, row + 1));
        const ColumnBase& definition = model_.Column(column);
        if (definition.ID != inView_ || stored_[column] != definition.DefaultWidth)
            continue;
        const int width =
            GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), table_.fontMetrics(), false);
        isWider |= Grow(column, {width, width});
    }
    if (isWider)
        Fill();
}

bool ColumnWidths::Grow(int column, Need need) {
    Need& known = needs_[column];
    const Need before = known;
    known = {std::max(known.least, need.least), std::max(known.wanted, need.wanted)};
    return known.least > before.least || known.wanted > before.wanted;
}

void ColumnWidths::Measure() {
    measuredRows_ = std::min(model_.rowCount(), RowsToMeasure);
    needs_.clear();
    for (int column = 0; column < int(stored_.size()); ++column)
        needs_.push_back(NeedOf(column, 0, measuredRows_));
}

void ColumnWidths::Widen() {
    const std::vector<Need> before = needs_;
    Measure();
    for (size_t column = 0; column < std::min(before.size(), needs_.size()); ++column)
        Grow(int(column), before[column]);
    Fill();
}

ColumnWidths::Need ColumnWidths::NeedOf(int column, int firstRow, int endRow) const {
    const auto fixed = [](int width) { return Need{width, width}; };
    const ColumnBase& definition = model_.Column(column);
    const int stored = stored_[column];
    if (definition.Type == ColumnType::Icon)
        return fixed(std::clamp(stored, NarrowestIcon, WidestIcon));
    if (stored != definition.DefaultWidth)
        return fixed(stored);
    if (definition.Type == ColumnType::Thumbnail)
        return fixed(std::max(stored, GridCellDelegate::ThumbnailWidth(table_.RowHeight())));
    if (!definition.CanBeRemoved())
        return fixed(stored);
    const int title =
        GridCellDelegate::TextWidth(definition.Caption(), QFontMetrics(table_.Header().font())) + SortArrow;
    const QFontMetrics metrics(table_.font());
    const bool areFigures = definition.TextAlign == ColumnGridAlign::Right;
    int widest = 0;
    for (int row = firstRow; row < endRow; ++row)
        widest = std::max(
            widest, GridCellDelegate::TextWidth(model_.index(row, column).data().toString(), metrics, areFigures));
    const int most = std::max(stored, definition.TextAlign == ColumnGridAlign::Centre ? WidestWords : WidestText);
    if (!IsName(column)) {
        const int least = std::max(title, std::min(widest, most));
        return {least, std::max(least, stored)};
    }
    // Behind the last column there is nothing to line up, only room that would have to be scrolled to.
    const bool isLast = column + 1 == int(stored_.size());
    const int usual = isLast ? std::min(stored, WidestText) : stored;
    // Names of batches often differ only at their ends.
    const bool isWhole = isLast || definition.ID == ColumnID::BatchName;
    const int least = std::max(title, isWhole ? std::clamp(widest, usual, most) : stored);
    return {least, std::max(least, std::min(widest, most))};
}

void ColumnWidths::Fill() {
    if (stored_.empty() || filling_ || arrangedFor_ == table_.viewport()->width())
        return;
    arrangedFor_ = -1;
    if (measuredRows_ < std::min(model_.rowCount(), RowsToMeasure))
        Measure();
    int room = table_.viewport()->width();
    for (const Need& need : needs_)
        room -= need.least;

    filling_ = true;
    // What matters most stands on the left.
    for (int column = 0; column < int(needs_.size()); ++column) {
        const auto [least, wanted] = needs_[column];
        const int more = std::clamp(room, 0, wanted - least);
        room -= more;
        table_.Header().resizeSection(column, least + more);
    }
    if (widestText_ >= 0 && room > 0)
        table_.Header().resizeSection(widestText_, table_.Header().sectionSize(widestText_) + room);
    MakeRoomInView();
    filling_ = false;
}

void ColumnWidths::MakeRoomInView() {
    auto& header = table_.Header();
    int last = 0;
    while (last < int(stored_.size()) && model_.Column(last).ID != inView_)
        ++last;
    if (last == int(stored_.size()))
        return;
    const auto narrow = [&](int column, int least) {
        const int beyond = header.sectionPosition(last) + header.sectionSize(last) - table_.viewport()->width();
        const int spare = header.sectionSize(column) - least;
        if (beyond > 0 && spare > 0)
            header.resizeSection(column, header.sectionSize(column) - std::min(beyond, spare));
    };
    const bool hasText = widestText_ >= 0 && widestText_ < last;
    if (hasText)
        narrow(widestText_, ReadableText);
    for (int column = 0; column < last; ++column) {
        const ColumnBase& definition = model_.Column(column);
        if (definition.Type == ColumnType::Icon)
            narrow(column, NarrowestIcon);
        // Its head is much longer than most names in it, which are the same in nearly all rows.
        if (definition.ID == ColumnID::AssetQuarrinCollectionName && stored_[column] == definition.DefaultWidth)
            narrow(column, NarrowestCollection);
    }
    if (hasText)
        narrow(widestText_, NarrowestText);
}

} // namespace Velmora
