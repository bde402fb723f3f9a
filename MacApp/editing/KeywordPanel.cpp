/*
 * Arranges the boxes of a keyword panel in a column, draws their rows and handles mouse, keyboard
 * and screen readers. ShowBoxes takes the new list, and ArrangeBoxes gives each shown box a
 * position in the column. GetFrame converts this position to the viewport, and GetRows calculates
 * the row frames from it on demand, so painting, clicks and focus agree about where a row is.
 * ArrangeBoxes discards the placed boxes with their cards. Pointers to rows are invalid
 * afterwards, so a row's callback must be copied before it runs.
 */
#include "editing/KeywordPanel.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "appkit/ThemePainting.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/RunAndReportAs.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QHelpEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolTip>

namespace Velmora {

namespace {

constexpr int Margin = 6;

// Both conditions must hold: the switch in the options can turn paging off, but it can't turn it
// on if ShowMore isn't set in the Admin data.
bool IsPagingEnabled() {
    return !Dbs::Options().Is(Switch::SkipShowMoreForKeywords)
           && Dbs::Admin().Data().KeywordSuggestions.IsOptionSet(KeywordSuggestionOption::ShowMore);
}

// False for the More button, whose box is null, so callers needn't check for null first.
bool IsOfType(const KeywordPanel::Box& box, FlowPanelItemType type) {
    return box && box->Type() == type;
}

} // namespace

KeywordPanel::KeywordPanel(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(QFrame::NoFrame);
    // With TabFocus, a click on the panel doesn't take the keyboard focus from another widget,
    // such as a text field.
    setFocusPolicy(Qt::TabFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Without tracking, Qt sends mouse moves only while a button is pressed, and rows wouldn't
    // show that the mouse is over them.
    viewport()->setMouseTracking(true);
    // The timer fires once per start. paintEvent starts it again as long as it draws a progress
    // row, so the animation ends by itself when no such row is painted.
    spinnerTimer_.setSingleShot(true);
    connect(&spinnerTimer_, &QTimer::timeout, viewport(), qOverload<>(&QWidget::update));
}

void KeywordPanel::SetPlaceholder(const QString& text) {
    placeholder_ = text;
    viewport()->update();
}

void KeywordPanel::SetFontSize(double size) {
    // The row heights depend on the font, so the boxes must be arranged again.
    rowPainter_ = KeywordRowPainter(size);
    ArrangeBoxes();
}

void KeywordPanel::ShowBoxes(std::vector<Box> boxes, KeywordAction action, bool scrollToTop) {
    // If boxes were added (KeywordAction::AddItem), the first new one is where the two lists begin to differ. Only this
    // action uses the index.
    const size_t firstNewBox = size_t(std::ranges::mismatch(boxes, boxes_).in1 - boxes.begin());
    switch (action) {
    // The reserved space and the pressed row belong to the old content, so both are dropped. With
    // paging enabled, new content starts with 2 pages. Content that is only refreshed keeps its
    // pages if there are more: 3 stays 3.
    case KeywordAction::Render:
    case KeywordAction::RemoveAll:
        reservedSpace_.clear();
        pressedRow_.reset();
        // `pageCount_` is 0 while the panel shows all boxes, for example after a click on More. Only new content, for
        // which `scrollToTop` is true, gets a More button again.
        if (scrollToTop || pageCount_ > 0)
            pageCount_ = IsPagingEnabled() ? std::max(InitialPageCount, scrollToTop ? 0 : pageCount_) : 0;
        break;
    case KeywordAction::RemoveItem:
        // If the focused box was removed, the next box gets its index. Focus the first row of that box, which names the
        // keyword.
        if (focusedRow_.box < boxes_.size() && !std::ranges::count(boxes, boxes_[focusedRow_.box]))
            focusedRow_.row = 0;
        // This must run while `placedBoxes_` still describes the old list, because it finds the
        // removed box by comparing the two.
        KeepGapUntilMouseLeaves(boxes);
        // Moves the limit for the More button down by one page: from 2 to 3, which is from 1000 to
        // 1500 pixels in a panel 500 high. 0 must stay 0, because it means that there is no limit.
        pageCount_ += pageCount_ > 0;
        break;
    case KeywordAction::AddItem:
        // Show all boxes, so that the new one can't end up behind the More button.
        pageCount_ = 0;
        break;
    case KeywordAction::ResizeItems:
        break;
    }
    // Replace the list only now, since the code above compares the new list with the old one.
    boxes_ = std::move(boxes);
    ArrangeBoxes();
    if (scrollToTop) {
        focusedRow_ = {};
        verticalScrollBar()->setValue(0);
    } else if (action == KeywordAction::AddItem && !pointerPosition_ && firstNewBox < placedBoxes_.size()) {
        // Scroll only while the mouse is outside, so that the rows don't move under it. If A, B
        // becomes A, B, C, the index is 2, which is C. If nothing was added, the index can lie
        // beyond the last placed box, and nothing scrolls.
        ScrollIntoView(GetFrame(placedBoxes_[firstNewBox]));
    }
}

// The first difference between the lists is the removed box. If A, B, C becomes A, C, then
// `removed` is B and `following` is C, and the space is stored for C. If the last box was removed,
// the key is null.
void KeywordPanel::KeepGapUntilMouseLeaves(const std::vector<Box>& remainingBoxes) {
    const auto [following, removed] = std::ranges::mismatch(remainingBoxes, placedBoxes_, {}, {}, &PlacedBox::box);
    // At the end, the placed boxes have no difference. A null box is the More button, so the first
    // difference lies behind it and needs no gap.
    if (removed == placedBoxes_.end() || !removed->box)
        return;
    // A gap that was already above the removed box passes to the next one, so gaps add up when
    // several boxes are removed in a row. take() also deletes the entry, whose key is a pointer to
    // a box that may soon be gone.
    const int spaceBefore = reservedSpace_.take(removed->box.get());
    // Only a mouse click leaves new space. After a removal by keyboard or screen reader, the
    // following boxes move up.
    const int ownSpace = isClicking_ ? removed->height + rowPainter_.Gap() : 0;
    reservedSpace_[following == remainingBoxes.end() ? nullptr : following->get()] += spaceBefore + ownSpace;
}

void KeywordPanel::ArrangeBoxes() {
    // From here on, PlacedRow objects and references to cards from earlier calls are invalid.
    placedBoxes_.clear();
    placedBoxes_.reserve(boxes_.size());
    int top = Margin;
    RunAndReportAs(AppEvent::KeywordPanelFailed, [&] {
        for (const Box& box : boxes_) {
            // A box is held back only if it would begin below the limit and the box before it is a
            // tag. With 2 pages of 400 pixels, a box at 790 is still shown, and one at 810 after a
            // tag is replaced by the More button. After a box of another type, the list simply
            // goes on.
            const bool isFull = pageCount_ > 0 && top > pageCount_ * viewport()->height();
            if (isFull && !placedBoxes_.empty() && IsOfType(placedBoxes_.back().box, FlowPanelItemType::TagsBox)) {
                const KeywordRow moreRow{.kind = KeywordRow::Button,
                                         .text = Env::rsc(Phrase::More),
                                         .onClick = [this](Qt::KeyboardModifiers) { ShowBoxesBehindMoreButton(); }};
                // This box gets its card here, because KeywordCard::FromBox couldn't make one from
                // a null box.
                AppendBox({.box = nullptr, .card = KeywordCard{.rows = {moreRow}}}, top);
                break;
            }
            top += reservedSpace_.value(box.get());
            AppendBox({box}, top);
        }
    });
    // `top` includes a gap after the last box, which the margin replaces. The space below the last
    // box counts too, so that removing that box by a click doesn't shorten the scroll range at
    // once.
    const int height = top + reservedSpace_.value(nullptr) - rowPainter_.Gap() + Margin;
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(rowPainter_.CheckRowHeight());
    // If this shows or hides a scroll bar that takes up room, Qt resizes the viewport, and
    // resizeEvent arranges the boxes again for the new width.
    verticalScrollBar()->setRange(0, std::max(0, height - viewport()->height()));
    viewport()->update();
    ReportFocusedPart(*this);
}

void KeywordPanel::AppendBox(PlacedBox placedBox, int& top) {
    placedBox.top = top;
    // RowCount looks at the last placed box, so this must happen before the new box is added.
    placedBox.rowsBefore = RowCount();
    // Use the fixed height and don't ask for the content, so that a long list of terms doesn't
    // need a card for each one in advance.
    if (IsOfType(placedBox.box, FlowPanelItemType::MultiTermBox)) {
        placedBox.height = rowPainter_.CheckRowHeight();
    } else {
        // There is a gap above the first row and one below each row. Rows of 20 and 30 with a gap
        // of 4 give 4 + 24 + 34 = 62. The width must match the one in GetRows; otherwise text
        // could wrap differently there and not fit the box.
        placedBox.height = rowPainter_.Gap();
        for (const KeywordRow& row : GetBoxContent(placedBox).rows)
            placedBox.height +=
                rowPainter_.MeasureHeight(row, GetFrame(placedBox).width() - 2 * rowPainter_.Gap()) + rowPainter_.Gap();
        top += rowPainter_.Gap();
    }
    top += placedBox.height + rowPainter_.Gap();
    placedBoxes_.push_back(std::move(placedBox));
}

// Runs as the click of the More row, which ArrangeBoxes then destroys. This works because the
// callers run a copy of the function. The button returns only when ShowBoxes brings new content.
void KeywordPanel::ShowBoxesBehindMoreButton() {
    RunAndReportAs(AppEvent::KeywordPanelMoreFailed, [this] {
        pageCount_ = 0;
        ArrangeBoxes();
    });
}

const KeywordCard& KeywordPanel::GetBoxContent(PlacedBox& placedBox) {
    if (!placedBox.card) {
        // Store an empty card first. If FromBox throws, the box has no rows, the reference below
        // is still valid, and later calls don't try again until the boxes are arranged anew.
        placedBox.card.emplace();
        const bool isTag = IsOfType(placedBox.box, FlowPanelItemType::TagsBox);
        RunAndReportAs(isTag ? AppEvent::TagBoxNotRefreshed : AppEvent::KeywordPanelFailed,
                       [&] { placedBox.card = KeywordCard::FromBox(placedBox.box); });
    }
    return *placedBox.card;
}

QRect KeywordPanel::GetFrame(const PlacedBox& placedBox) const {
    // A scroll bar has a margin that separates it from the boxes. Without a scroll bar, the boxes need a margin on the
    // right themselves.
    const int right = verticalScrollBar()->maximum() > 0 ? 0 : Margin;
    // Subtracting the scroll position turns column coordinates into viewport coordinates: a box at
    // 300 is at 50 after scrolling by 250. In a viewport 200 wide, the box has a width of 194 with
    // a scroll bar and 188 without.
    return {Margin, placedBox.top - verticalScrollBar()->value(), viewport()->width() - Margin - right,
            placedBox.height};
}

auto KeywordPanel::GetRows(size_t boxIndex) -> std::vector<PlacedRow> {
    PlacedBox& placedBox = placedBoxes_[boxIndex];
    // A term's row fills its whole box. Other boxes keep a gap around their rows, as AppendBox has
    // calculated.
    const int inset = IsOfType(placedBox.box, FlowPanelItemType::MultiTermBox) ? 0 : rowPainter_.Gap();
    QRect frame = GetFrame(placedBox).adjusted(inset, inset, -inset, 0);
    std::vector<PlacedRow> placedRows;
    for (const KeywordRow& row : GetBoxContent(placedBox).rows) {
        frame.setHeight(rowPainter_.MeasureHeight(row, frame.width()));
        placedRows.push_back({{boxIndex, placedRows.size()}, &row, frame});
        // QRect::bottom() is the last pixel inside, hence the 1. A row at 10 with a height of 20
        // has its bottom at 29, and with a gap of 4 the next row begins at 34.
        frame.moveTop(frame.bottom() + 1 + rowPainter_.Gap());
    }
    return placedRows;
}

auto KeywordPanel::RowsBetween(int top, int bottom) -> std::vector<PlacedRow> {
    std::vector<PlacedRow> placedRows;
    // The boxes are sorted from top to bottom, so a binary search finds the first one that reaches
    // `top`. Boxes outside the range are skipped without creating their cards.
    auto placedBox = std::ranges::partition_point(
        placedBoxes_, [&](const PlacedBox& other) { return GetFrame(other).bottom() < top; });
    for (; placedBox != placedBoxes_.end() && GetFrame(*placedBox).top() <= bottom; ++placedBox)
        for (const PlacedRow& placedRow : GetRows(size_t(placedBox - placedBoxes_.begin())))
            if (placedRow.frame.bottom() >= top && placedRow.frame.top() <= bottom)
                placedRows.push_back(placedRow);
    return placedRows;
}

auto KeywordPanel::RowAt(const QPoint& point) -> std::optional<PlacedRow> {
    for (const PlacedRow& placedRow : RowsBetween(point.y(), point.y()))
        if (placedRow.frame.contains(point))
            return placedRow;
    return {};
}

int KeywordPanel::RowCount() const {
    if (placedBoxes_.empty())
        return 0;
    // The content of a term's box (`card`) is created only when the box becomes visible. But a term always has one row.
    const PlacedBox& last = placedBoxes_.back();
    return last.rowsBefore + (last.card ? int(last.card->rows.size()) : 1);
}

// If the boxes begin with rows 0, 1 and 4, row 3 is before the third box, so it is row 3 - 1 = 2
// of the second. The panel must have a box and the number must not be negative, or there would be
// no previous box.
auto KeywordPanel::FindBoxAndRow(int rowNumberInPanel) const -> RowIndex {
    const auto following = std::ranges::upper_bound(placedBoxes_, rowNumberInPanel, {}, &PlacedBox::rowsBefore);
    return {size_t(following - placedBoxes_.begin() - 1), size_t(rowNumberInPanel - std::prev(following)->rowsBefore)};
}

int KeywordPanel::PartCount() {
    return placedBoxes_.empty() && !placeholder_.isEmpty() ? 1 : RowCount();
}

AccessiblePart KeywordPanel::PartAt(int number) {
    if (placedBoxes_.empty())
        return {.name = placeholder_};
    const auto [boxIndex, rowIndex] = FindBoxAndRow(number);
    AccessiblePart part;
    RunAndReportAs(AppEvent::KeywordPanelFailed, [&] {
        // at() throws if the card has fewer rows than were counted, for example when it couldn't
        // be created. `part` then keeps its default values.
        part = KeywordRowPainter::MakeAccessiblePart(GetBoxContent(placedBoxes_[boxIndex]).rows.at(rowIndex));
    });
    return part;
}

QRect KeywordPanel::FrameOfPart(int number) {
    if (placedBoxes_.empty())
        return viewport()->rect();
    const auto [boxIndex, rowIndex] = FindBoxAndRow(number);
    return GetRows(boxIndex)[rowIndex].frame;
}

// Returns a number in the list of all rows, or -1 if no row can have the focus. `focusedRow_` may
// point to a row that no longer exists, so this searches from there. In an empty panel, 0 stands
// for the placeholder.
int KeywordPanel::FocusedPart() {
    if (placedBoxes_.empty())
        return 0;
    const auto current = FindNearestFocusableRow(focusedRow_, true, false);
    return current ? placedBoxes_[current->index.box].rowsBefore + int(current->index.row) : -1;
}

void KeywordPanel::PressPart(int number) {
    if (placedBoxes_.empty())
        return;
    const auto [boxIndex, rowIndex] = FindBoxAndRow(number);
    // Copy the function, because the click replaces the row.
    if (const auto click = GetBoxContent(placedBoxes_[boxIndex]).rows[rowIndex].onClick)
        RunCatchingExceptions([&] { click({}); });
}

void KeywordPanel::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    if (placedBoxes_.empty()) {
        // An empty panel has no row that could show the keyboard focus. So draw a frame around the whole panel.
        if (Painting::HasKeyboardFocus(*this))
            Painting::DrawBox(&painter, viewport()->rect(), {}, Theme::Current().AccentText, 0);
        painter.setPen(Theme::Current().Secondary);
        painter.drawText(viewport()->rect().adjusted(Theme::Margin, 2 * Theme::Margin, -Theme::Margin, 0),
                         int(Qt::AlignHCenter) | Qt::TextWordWrap, placeholder_);
    }
    RunAndReportAs(AppEvent::KeywordPanelFailed, [&] {
        // The rows come box by box. A box's background is drawn when its first row in the range
        // appears, so it lies behind its rows and is drawn only once; drawing this transparent
        // tint twice would make it stronger.
        std::optional<size_t> paintedBox;
        // Include rows just outside the visible part: the edge of their box may be visible.
        for (const auto& [index, row, frame] : RowsBetween(-Margin, viewport()->height() + Margin)) {
            if (PlacedBox& placedBox = placedBoxes_[index.box]; std::exchange(paintedBox, index.box) != index.box)
                Painting::DrawBox(&painter, GetFrame(placedBox), GetBoxContent(placedBox).tint, {});
            rowPainter_.Paint(
                painter, *row, frame,
                {.isHovered = pointerPosition_ && frame.contains(*pointerPosition_),
                 .isCloseHovered =
                     pointerPosition_ && rowPainter_.GetCloseButtonRect(*row, frame).contains(*pointerPosition_),
                 .hasFocus = Painting::HasKeyboardFocus(*this) && index == focusedRow_});
            // Start the next repaint in 50 milliseconds. If the timer is already running, leave it
            // alone, because repaints from mouse moves would otherwise keep putting it off.
            if (row->kind == KeywordRow::Progress && !spinnerTimer_.isActive())
                spinnerTimer_.start(50);
        }
    });
}

void KeywordPanel::resizeEvent(QResizeEvent*) {
    ArrangeBoxes();
}

bool KeywordPanel::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::MouseMove) {
        pointerPosition_ = static_cast<QMouseEvent*>(event)->position().toPoint();
        viewport()->update();
    } else if (event->type() == QEvent::Leave) {
        pointerPosition_.reset();
        // Close the gaps now that the mouse can't hit a wrong box. Without gaps, the layout and
        // its cards can stay.
        if (!std::exchange(reservedSpace_, {}).isEmpty())
            ArrangeBoxes();
        viewport()->update();
    } else if (event->type() == QEvent::ToolTip) {
        const auto& helpEvent = *static_cast<QHelpEvent*>(event);
        const auto placedRow = RowAt(helpEvent.pos());
        const QString text =
            placedRow ? rowPainter_.GetToolTipAt(*placedRow->row, placedRow->frame, helpEvent.pos()) : QString();
        // An empty text hides a tool tip that is still open. With the row's frame, Qt closes the
        // tool tip when the mouse leaves the row.
        QToolTip::showText(helpEvent.globalPos(), EscapeToolTip(text), viewport(),
                           placedRow ? placedRow->frame : QRect());
        return true;
    }
    return QAbstractScrollArea::viewportEvent(event);
}

void KeywordPanel::mousePressEvent(QMouseEvent* event) {
    const auto placedRow = event->button() == Qt::LeftButton ? RowAt(event->position().toPoint()) : std::nullopt;
    pressedRow_ = placedRow ? std::optional(placedRow->index) : std::nullopt;
}

// A click counts only if the button goes down and up on the same row. Other buttons clear
// `pressedRow_` when pressed, so releasing them does nothing.
void KeywordPanel::mouseReleaseEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    const auto placedRow = RowAt(point);
    if (!placedRow || std::exchange(pressedRow_, {}) != placedRow->index)
        return;
    // ShowBoxes reads this position if the click adds a box, so it must be up to date before the
    // click runs.
    pointerPosition_ = point;
    focusedRow_ = placedRow->index;
    // Copy the row, because the click replaces it.
    const KeywordRow row = *placedRow->row;
    // Tells KeepGapUntilMouseLeaves that the mouse caused the removal. The old value returns at
    // the end of this method, even after an exception.
    const QScopedValueRollback clicking(isClicking_, true);
    // Check the close button first, because the heading of a tag can have a click of its own.
    if (rowPainter_.GetCloseButtonRect(row, placedRow->frame).contains(point))
        RunCatchingExceptions(row.onRemove);
    else if (row.onClick)
        RunCatchingExceptions([&] { row.onClick(event->modifiers()); });
}

auto KeywordPanel::FindNearestFocusableRow(RowIndex start, bool forwards, bool skipStart) -> std::optional<PlacedRow> {
    if (placedBoxes_.empty())
        return {};
    // The loop also ends when it goes back beyond the first box: the index then wraps around to a huge number.
    for (size_t boxIndex = std::min(start.box, placedBoxes_.size() - 1); boxIndex < placedBoxes_.size();
         forwards ? ++boxIndex : --boxIndex) {
        auto placedRows = GetRows(boxIndex);
        if (!forwards)
            std::ranges::reverse(placedRows);
        for (const PlacedRow& placedRow : placedRows) {
            // Indexes are compared by box and then by row. From box 2, row 1, the search goes
            // forwards to row 2 and then box 3, or backwards to row 0 and then box 1. The start
            // itself counts unless `skipStart` is true.
            const bool isInRange = placedRow.index == start ? !skipStart : (placedRow.index > start) == forwards;
            // Let the focus also stop at the terms of locked assets, so that screen readers read them. A click on them
            // does nothing.
            if (isInRange
                && (placedRow.row->onClick || placedRow.row->onRemove
                    || placedRow.row->kind == KeywordRow::AssignedTerm))
                return placedRow;
        }
    }
    return {};
}

void KeywordPanel::keyPressEvent(QKeyEvent* event) {
    // After a removal, the old index belongs to whatever has moved up, so the search begins at the
    // same index. If that lies beyond the end, only the search backwards finds a row.
    const auto focusRemainingRow = [this] {
        if (const auto next = FindNearestFocusableRow(focusedRow_, true, false))
            return MoveFocus(next);
        // The last keyword was removed. Focus the name of the previous keyword, which is the first row of its box.
        if (const auto previous = FindNearestFocusableRow(focusedRow_, false, false))
            MoveFocus(FindNearestFocusableRow({previous->index.box, 0}, true, false));
    };
    // This points into a card, so it must not be used after a click has run.
    const auto current = FindNearestFocusableRow(focusedRow_, true, false);
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        return MoveFocus(FindNearestFocusableRow(focusedRow_, event->key() == Qt::Key_Down, true));
    case Qt::Key_Home:
        return MoveFocus(FindNearestFocusableRow({}, true, false));
    case Qt::Key_End:
        // An index beyond the last box is greater than that of any row, so the search backwards
        // begins with the last row.
        return MoveFocus(FindNearestFocusableRow({placedBoxes_.size(), 0}, false, false));
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // `click` is a copy, because the click may replace the row. Holding the key down must not
        // click again and again, for example switching a check box on and off.
        if (const auto click = current ? current->row->onClick : nullptr; click && !event->isAutoRepeat())
            RunCatchingExceptions([&] { click(event->modifiers()); });
        return focusRemainingRow();
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        if (current && !event->isAutoRepeat()) {
            // Set this before the box is removed, so that the focus lands on the first row of the
            // box that takes its place.
            focusedRow_.row = 0;
            // The first row holds the close function, so Delete works from any row of the box.
            // Terms and the More button have none, and nothing is removed.
            if (const auto remove = GetBoxContent(placedBoxes_[current->index.box]).rows.front().onRemove)
                RunCatchingExceptions(remove);
        }
        return focusRemainingRow();
    default:
        QAbstractScrollArea::keyPressEvent(event);
    }
}

void KeywordPanel::focusInEvent(QFocusEvent* event) {
    viewport()->update();
    // The user has only returned to the window, so keep the scroll position and the focused row.
    if (event->reason() == Qt::ActiveWindowFocusReason)
        return;
    const auto next = FindNearestFocusableRow(focusedRow_, true, false);
    // If there is no focusable row from the old position on, begin again at the top.
    MoveFocus(next ? next : FindNearestFocusableRow({}, true, false));
}

void KeywordPanel::focusOutEvent(QFocusEvent*) {
    viewport()->update();
}

void KeywordPanel::MoveFocus(const std::optional<PlacedRow>& placedRow) {
    if (!placedRow)
        return;
    focusedRow_ = placedRow->index;
    ScrollIntoView(placedRow->frame);
    viewport()->update();
    ReportFocusedPart(*this);
}

void KeywordPanel::ScrollIntoView(const QRect& frame) {
    // In a viewport 400 high, a frame from 390 to 409 has a hidden height of 409 + 12 - 400 = 21,
    // so the panel scrolls down by 21. A frame at -30 gives min(0, -42), so it scrolls up by 42.
    // For a frame higher than the viewport, the minimum keeps the top visible.
    const int hiddenHeight = std::max(0, frame.bottom() + 2 * Margin - viewport()->height());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + std::min(hiddenHeight, frame.top() - 2 * Margin));
}

} // namespace Velmora
