#include "editing/KeywordPanel.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "appkit/ThemePainting.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Reporting.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QHelpEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolTip>

namespace Velmora {

namespace {

constexpr int Margin = 6;

bool IsPagingWanted() {
    return !Dbs::Options().Is(Switch::SkipShowMoreForKeywords)
           && Dbs::Admin().Data().KeywordSuggestions.IsOptionSet(KeywordSuggestionOption::ShowMore);
}

bool IsOfType(const KeywordPanel::Box& box, FlowPanelItemType type) {
    return box && box->Type() == type;
}

} // namespace

KeywordPanel::KeywordPanel(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::TabFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setMouseTracking(true);
    spin_.setSingleShot(true);
    connect(&spin_, &QTimer::timeout, viewport(), qOverload<>(&QWidget::update));
}

void KeywordPanel::SetPlaceholder(const QString& text) {
    placeholder_ = text;
    viewport()->update();
}

void KeywordPanel::SetFontSize(double size) {
    style_ = KeywordRowStyle(size);
    Arrange();
}

void KeywordPanel::Show(std::vector<Box> boxes, KeywordAction action, bool scrollToTop) {
    // Boxes are only ever added one by one, or at the top.
    const size_t firstOther = size_t(std::ranges::mismatch(boxes, boxes_).in1 - boxes.begin());
    switch (action) {
    case KeywordAction::Render:
    case KeywordAction::RemoveAll:
        keptRoom_.clear();
        pressed_.reset();
        // Whoever has asked for all of them goes on seeing all.
        if (scrollToTop || pageCount_ > 0)
            pageCount_ = IsPagingWanted() ? std::max(FirstPages, scrollToTop ? 0 : pageCount_) : 0;
        break;
    case KeywordAction::RemoveItem:
        KeepRoomOfMissing(boxes);
        pageCount_ += pageCount_ > 0;
        break;
    case KeywordAction::AddItem:
        pageCount_ = 0;
        break;
    case KeywordAction::ResizeItems:
        break;
    }
    boxes_ = std::move(boxes);
    Arrange();
    if (scrollToTop) {
        focus_ = {};
        verticalScrollBar()->setValue(0);
    } else if (action == KeywordAction::AddItem && !pointer_ && firstOther < slots_.size()) {
        Reveal(FrameOf(slots_[firstOther]));
    }
}

void KeywordPanel::KeepRoomOfMissing(const std::vector<Box>& boxes) {
    const auto [next, missing] = std::ranges::mismatch(boxes, slots_, {}, {}, &Slot::box);
    if (missing == slots_.end() || !missing->box)
        return;
    const int before = keptRoom_.take(missing->box.get());
    const int own = isClicking_ ? missing->height + style_.Gap() : 0;
    keptRoom_[next == boxes.end() ? nullptr : next->get()] += before + own;
}

void KeywordPanel::Arrange() {
    slots_.clear();
    slots_.reserve(boxes_.size());
    int top = Margin;
    Reporting(AppEvent::KeywordPanelFailed, [&] {
        for (const Box& box : boxes_) {
            const bool isFull = pageCount_ > 0 && top > pageCount_ * viewport()->height();
            if (isFull && !slots_.empty() && IsOfType(slots_.back().box, FlowPanelItemType::TagsBox)) {
                const KeywordRow more{.kind = KeywordRow::Button,
                                      .text = Env::rsc(Phrase::More),
                                      .click = [this](Qt::KeyboardModifiers) { ShowAll(); }};
                Append({.box = nullptr, .card = KeywordCard{.rows = {more}}}, top);
                break;
            }
            top += keptRoom_.value(box.get());
            Append({box}, top);
        }
    });
    const int height = top + keptRoom_.value(nullptr) - style_.Gap() + Margin;
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(style_.CheckRowHeight());
    verticalScrollBar()->setRange(0, std::max(0, height - viewport()->height()));
    viewport()->update();
    ReportFocusedPart(*this);
}

void KeywordPanel::Append(Slot slot, int& top) {
    slot.top = top;
    slot.rowsBefore = RowCount();
    if (IsOfType(slot.box, FlowPanelItemType::MultiTermBox)) {
        slot.height = style_.CheckRowHeight();
    } else {
        slot.height = style_.Gap();
        for (const KeywordRow& row : CardOf(slot).rows)
            slot.height += style_.HeightOf(row, FrameOf(slot).width() - 2 * style_.Gap()) + style_.Gap();
        top += style_.Gap();
    }
    top += slot.height + style_.Gap();
    slots_.push_back(std::move(slot));
}

void KeywordPanel::ShowAll() {
    Reporting(AppEvent::KeywordPanelMoreFailed, [this] {
        pageCount_ = 0;
        Arrange();
    });
}

const KeywordCard& KeywordPanel::CardOf(Slot& slot) {
    if (!slot.card) {
        slot.card.emplace();
        const bool isTag = IsOfType(slot.box, FlowPanelItemType::TagsBox);
        Reporting(isTag ? AppEvent::TagBoxNotRefreshed : AppEvent::KeywordPanelFailed,
                  [&] { slot.card = KeywordCard::Of(slot.box); });
    }
    return *slot.card;
}

QRect KeywordPanel::FrameOf(const Slot& slot) const {
    // The scroll bar has a margin of its own.
    const int right = verticalScrollBar()->maximum() > 0 ? 0 : Margin;
    return {Margin, slot.top - verticalScrollBar()->value(), viewport()->width() - Margin - right, slot.height};
}

auto KeywordPanel::RowsOf(size_t index) -> std::vector<Place> {
    Slot& slot = slots_[index];
    const int inset = IsOfType(slot.box, FlowPanelItemType::MultiTermBox) ? 0 : style_.Gap();
    QRect frame = FrameOf(slot).adjusted(inset, inset, -inset, 0);
    std::vector<Place> places;
    for (const KeywordRow& row : CardOf(slot).rows) {
        frame.setHeight(style_.HeightOf(row, frame.width()));
        places.push_back({{index, places.size()}, &row, frame});
        frame.moveTop(frame.bottom() + 1 + style_.Gap());
    }
    return places;
}

auto KeywordPanel::RowsBetween(int top, int bottom) -> std::vector<Place> {
    std::vector<Place> places;
    auto slot = std::ranges::partition_point(slots_, [&](const Slot& one) { return FrameOf(one).bottom() < top; });
    for (; slot != slots_.end() && FrameOf(*slot).top() <= bottom; ++slot)
        for (const Place& place : RowsOf(size_t(slot - slots_.begin())))
            if (place.frame.bottom() >= top && place.frame.top() <= bottom)
                places.push_back(place);
    return places;
}

auto KeywordPanel::RowAt(const QPoint& point) -> std::optional<Place> {
    for (const Place& place : RowsBetween(point.y(), point.y()))
        if (place.frame.contains(point))
            return place;
    return {};
}

int KeywordPanel::RowCount() const {
    if (slots_.empty())
        return 0;
    // The card of a term has one row, also before it is made.
    const Slot& last = slots_.back();
    return last.rowsBefore + (last.card ? int(last.card->rows.size()) : 1);
}

auto KeywordPanel::IndexOfPart(int number) const -> Index {
    const auto next = std::ranges::upper_bound(slots_, number, {}, &Slot::rowsBefore);
    return {size_t(next - slots_.begin() - 1), size_t(number - std::prev(next)->rowsBefore)};
}

int KeywordPanel::PartCount() {
    return slots_.empty() && !placeholder_.isEmpty() ? 1 : RowCount();
}

AccessiblePart KeywordPanel::PartAt(int number) {
    if (slots_.empty())
        return {.name = placeholder_};
    const auto [slot, line] = IndexOfPart(number);
    AccessiblePart part;
    Reporting(AppEvent::KeywordPanelFailed,
              [&] { part = KeywordRowStyle::PartOf(CardOf(slots_[slot]).rows.at(line)); });
    return part;
}

QRect KeywordPanel::FrameOfPart(int number) {
    if (slots_.empty())
        return viewport()->rect();
    const auto [slot, line] = IndexOfPart(number);
    return RowsOf(slot)[line].frame;
}

int KeywordPanel::FocusedPart() {
    if (slots_.empty())
        return 0;
    const auto current = ActiveRowFrom(focus_, true, false);
    return current ? slots_[current->index.first].rowsBefore + int(current->index.second) : -1;
}

void KeywordPanel::PressPart(int number) {
    if (slots_.empty())
        return;
    const auto [slot, line] = IndexOfPart(number);
    // The click replaces the row.
    if (const auto click = CardOf(slots_[slot]).rows[line].click)
        Guarded([&] { click({}); });
}

void KeywordPanel::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    if (slots_.empty()) {
        // Otherwise one of the rows shows it.
        if (Painting::HasKeyboardFocus(*this))
            Painting::Box(&painter, viewport()->rect(), {}, Theme::Current().AccentInk, 0);
        painter.setPen(Theme::Current().Secondary);
        painter.drawText(viewport()->rect().adjusted(Theme::Margin, 2 * Theme::Margin, -Theme::Margin, 0),
                         int(Qt::AlignHCenter) | Qt::TextWordWrap, placeholder_);
    }
    Reporting(AppEvent::KeywordPanelFailed, [&] {
        std::optional<size_t> painted;
        // A box may reach into sight with its rim alone.
        for (const auto& [index, row, frame] : RowsBetween(-Margin, viewport()->height() + Margin)) {
            if (Slot& slot = slots_[index.first]; std::exchange(painted, index.first) != index.first)
                Painting::Box(&painter, FrameOf(slot), CardOf(slot).tint, {});
            style_.Paint(painter, *row, frame,
                         {.isHovered = pointer_ && frame.contains(*pointer_),
                          .isCloseHovered = pointer_ && style_.CloseButtonOf(*row, frame).contains(*pointer_),
                          .hasFocus = Painting::HasKeyboardFocus(*this) && index == focus_});
            if (row->kind == KeywordRow::Progress && !spin_.isActive())
                spin_.start(50);
        }
    });
}

void KeywordPanel::resizeEvent(QResizeEvent*) {
    Arrange();
}

bool KeywordPanel::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::MouseMove) {
        pointer_ = static_cast<QMouseEvent*>(event)->position().toPoint();
        viewport()->update();
    } else if (event->type() == QEvent::Leave) {
        pointer_.reset();
        if (!std::exchange(keptRoom_, {}).isEmpty())
            Arrange();
        viewport()->update();
    } else if (event->type() == QEvent::ToolTip) {
        const auto& help = *static_cast<QHelpEvent*>(event);
        const auto place = RowAt(help.pos());
        const QString text = place ? style_.ToolTipAt(*place->row, place->frame, help.pos()) : QString();
        QToolTip::showText(help.globalPos(), ToolTipText(text), viewport(), place ? place->frame : QRect());
        return true;
    }
    return QAbstractScrollArea::viewportEvent(event);
}

void KeywordPanel::mousePressEvent(QMouseEvent* event) {
    const auto place = event->button() == Qt::LeftButton ? RowAt(event->position().toPoint()) : std::nullopt;
    pressed_ = place ? std::optional(place->index) : std::nullopt;
}

void KeywordPanel::mouseReleaseEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    const auto place = RowAt(point);
    if (!place || std::exchange(pressed_, {}) != place->index)
        return;
    pointer_ = point;
    focus_ = place->index;
    // The click replaces the row.
    const KeywordRow row = *place->row;
    const QScopedValueRollback clicking(isClicking_, true);
    if (style_.CloseButtonOf(row, place->frame).contains(point))
        Guarded(row.remove);
    else if (row.click)
        Guarded([&] { row.click(event->modifiers()); });
}

auto KeywordPanel::ActiveRowFrom(Index index, bool forwards, bool skipIt) -> std::optional<Place> {
    if (slots_.empty())
        return {};
    // Going back beyond the first one wraps around to a number that is too large.
    for (size_t slot = std::min(index.first, slots_.size() - 1); slot < slots_.size(); forwards ? ++slot : --slot) {
        auto places = RowsOf(slot);
        if (!forwards)
            std::ranges::reverse(places);
        for (const Place& place : places) {
            const bool isBeyond = place.index == index ? !skipIt : (place.index > index) == forwards;
            // The keywords of a locked asset can be read.
            if (isBeyond && (place.row->click || place.row->remove || place.row->kind == KeywordRow::Check))
                return place;
        }
    }
    return {};
}

void KeywordPanel::keyPressEvent(QKeyEvent* event) {
    const auto settle = [this] {
        const auto next = ActiveRowFrom(focus_, true, false);
        MoveFocus(next ? next : ActiveRowFrom(focus_, false, false));
    };
    const auto current = ActiveRowFrom(focus_, true, false);
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        return MoveFocus(ActiveRowFrom(focus_, event->key() == Qt::Key_Down, true));
    case Qt::Key_Home:
        return MoveFocus(ActiveRowFrom({}, true, false));
    case Qt::Key_End:
        return MoveFocus(ActiveRowFrom({slots_.size(), 0}, false, false));
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (const auto click = current ? current->row->click : nullptr; click && !event->isAutoRepeat())
            Guarded([&] { click(event->modifiers()); });
        return settle();
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        if (current && !event->isAutoRepeat()) {
            focus_.second = 0;
            if (const auto remove = CardOf(slots_[current->index.first]).rows.front().remove)
                Guarded(remove);
        }
        return settle();
    default:
        QAbstractScrollArea::keyPressEvent(event);
    }
}

void KeywordPanel::focusInEvent(QFocusEvent* event) {
    viewport()->update();
    if (event->reason() == Qt::ActiveWindowFocusReason)
        return;
    const auto next = ActiveRowFrom(focus_, true, false);
    MoveFocus(next ? next : ActiveRowFrom({}, true, false));
}

void KeywordPanel::focusOutEvent(QFocusEvent*) {
    viewport()->update();
}

void KeywordPanel::MoveFocus(const std::optional<Place>& place) {
    if (!place)
        return;
    focus_ = place->index;
    Reveal(place->frame);
    viewport()->update();
    ReportFocusedPart(*this);
}

void KeywordPanel::Reveal(const QRect& frame) {
    const int below = std::max(0, frame.bottom() + 2 * Margin - viewport()->height());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + std::min(below, frame.top() - 2 * Margin));
}

} // namespace Velmora
