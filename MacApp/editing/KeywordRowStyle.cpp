/*
 * Turns a KeywordRow into sizes, rectangles, pixels, a tooltip or screen reader data, for one font
 * size per object. HeightOf comes first, since the caller needs it to build the frame that the
 * other methods take. PartsOf divides that frame for rows of one line, and PaintLine, ToolTipAt
 * and CloseButtonOf all call it, so a change there moves the drawing and the mouse areas together.
 * Paint handles backgrounds, wrapped text and the focus ring, and leaves the other rows to
 * PaintLine. After construction the object doesn't change, and all variable input arrives as
 * arguments.
 */
#include "editing/KeywordRowStyle.h"

#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QDateTime>
#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr double Radius = 4;
constexpr int Bars = 5;
// Has no AlignAbsolute, unlike OneLine, so Qt may align wrapped text to the right in a
// right-to-left layout.
constexpr int Wrapped = int(Qt::AlignLeft) | int(Qt::AlignVCenter) | Qt::TextWordWrap;
constexpr int OneLine = int(Qt::AlignVCenter) | int(Qt::AlignAbsolute) | Qt::TextSingleLine;

QFont FontOfSize(Theme::TextStyle style, double pixels) {
    QFont font = Theme::Font(style);
    font.setPixelSize(qRound(pixels));
    return font;
}

QColor Faded(QColor color, double opacity) {
    color.setAlphaF(float(opacity));
    return color;
}

// Keeps the size even if the room is smaller, in which case the square sticks out of it. With a
// height of 23 and a size of 16, it starts 3 pixels from the top and leaves 4 below.
QRect SquareIn(const QRect& room, int size) {
    return {room.left() + (room.width() - size) / 2, room.top() + (room.height() - size) / 2, size, size};
}

// The three states are false for an outlined box, true for a check mark, and no value for a dash.
// A disabled box keeps its mark and differs in colour only.
void PaintCheckBox(QPainter& painter, const QRect& box, std::optional<bool> checked, bool isEnabled) {
    const auto& colors = Theme::Current();
    if (checked == false) {
        Painting::Box(&painter, box, colors.Content, isEnabled ? colors.Outline : colors.Hairline, Radius);
        return;
    }
    Painting::Box(&painter, box, isEnabled ? colors.Accent : colors.Disabled, {}, Radius);
    const QRectF mark(box);
    // The dash is half as wide as the box and 2 pixels high. In a box of 16 pixels it starts 4
    // from the left and is 8 wide.
    if (checked)
        Painting::CheckMark(&painter, mark, colors.OnAccent);
    else
        Painting::Box(&painter, {mark.left() + mark.width() / 4, mark.center().y() - 1, mark.width() / 2, 2},
                      colors.OnAccent, {}, 1);
}

void PaintPopularity(QPainter& painter, const QRect& room, int bars) {
    const int step = room.width() / Bars;
    const int tallest = room.height() * 2 / 5;
    // Puts the tallest bar in the middle of the room, and the others share its base. For a height
    // of 23, tallest is 9 and base is 16, which leaves 7 pixels above and 7 below.
    const int base = room.center().y() + tallest / 2 + 1;
    for (int bar = 0; bar < Bars; ++bar) {
        // Multiplies before dividing, as integer division would otherwise lose the differences.
        // With tallest at 9, the heights are 3, 4, 6, 7 and 9.
        const int height = tallest * (bar + 2) / (Bars + 1);
        painter.fillRect(room.left() + bar * step, base - height, step - 1, height,
                         Faded(Theme::Current().Text, bar < bars ? 0.5 : 0.12));
    }
}

// Reads the optional without a test, so call it only for a row with a popularity.
QString PopularityOf(const KeywordRow& row) {
    return Env::rsc(Phrase::Popularity) % Literals::LabelSeparator % QString::number(row.popularity->first);
}

QAccessible::Role RoleOf(const KeywordRow& row) {
    switch (row.kind) {
    case KeywordRow::Check:
    case KeywordRow::Offer:
        return QAccessible::CheckBox;
    // A heading that reacts to clicks is announced as a button, since a plain heading would give
    // no hint that it can be pressed.
    case KeywordRow::Heading:
        return row.click ? QAccessible::Button : QAccessible::Heading;
    case KeywordRow::Button:
        return QAccessible::Button;
    case KeywordRow::Separator:
        return QAccessible::Separator;
    default:
        return QAccessible::StaticText;
    }
}

// Where a presence callback exists, row.checked is ignored. OnTagged ends in the last branch and
// is reported as partially checked.
Qt::CheckState CheckStateOf(const KeywordRow& row) {
    if (!row.presence)
        return !row.checked ? Qt::PartiallyChecked : *row.checked ? Qt::Checked : Qt::Unchecked;
    const TermPresence presence = row.presence();
    return presence == TermPresence::OnAll    ? Qt::Checked
           : presence == TermPresence::OnNone ? Qt::Unchecked
                                              : Qt::PartiallyChecked;
}

// The phase comes from the current time, so several spinners turn in step. Each call paints a
// single frame, and the caller has to repaint for the next one.
void PaintSpinner(QPainter& painter, const QRect& room) {
    const int turn = int(QDateTime::currentMSecsSinceEpoch() % 1000) * 360 / 1000;
    painter.setPen(QPen(Theme::Current().Secondary, 1.5, Qt::SolidLine, Qt::RoundCap));
    // Qt expects sixteenths of a degree here, so 270 * 16 is three quarters of a circle. The inset
    // of 2 pixels keeps the thick, rounded line inside the room.
    painter.drawArc(QRectF(room).adjusted(2, 2, -2, -2), -turn * 16, 270 * 16);
}

} // namespace

// Members are initialized in the order of their declaration, and italic_ copies font_, so font_
// has to be declared first. Fonts get whole pixels, but fontSize_ stays unrounded for Scaled: at
// 14.5, the body font gets 15 pixels while lengths keep a factor of 1.
KeywordRowStyle::KeywordRowStyle(double fontSize)
    : fontSize_(fontSize),
      font_(FontOfSize(Theme::TextStyle::Body, fontSize)),
      italic_(font_),
      strong_(FontOfSize(Theme::TextStyle::Strong, fontSize)),
      small_(FontOfSize(Theme::TextStyle::Body, std::max(10.0, fontSize * 0.85))),
      caption_(FontOfSize(Theme::TextStyle::Strong, std::max(10.0, fontSize * 0.8))) {
    italic_.setItalic(true);
}

// A heading with the icon "Tag" has the size of the terms, other headings the smaller caption
// font. Kinds that aren't terms or headings use the small font unless the row is marked as own.
const QFont& KeywordRowStyle::FontOf(const KeywordRow& row) const {
    if (row.kind == KeywordRow::Heading)
        return row.icon == u"Tag" ? strong_ : caption_;
    if (row.isOwn)
        return italic_;
    return row.kind == KeywordRow::Check || row.kind == KeywordRow::Offer ? font_ : small_;
}

// The width matters for notes and errors alone, whose text wraps. The other kinds have a fixed
// height at a given font size.
int KeywordRowStyle::HeightOf(const KeywordRow& row, int width) const {
    switch (row.kind) {
    case KeywordRow::Check:
    case KeywordRow::Heading:
        return CheckRowHeight();
    case KeywordRow::Separator:
        return Scaled(3);
    case KeywordRow::Query:
        return Scaled(17);
    case KeywordRow::Note:
    case KeywordRow::Error:
        // Subtracts the margins that Paint leaves on both sides. If one of the two changes, the
        // other must follow, or the last line may not fit.
        return QFontMetrics(small_).boundingRect({0, 0, width - 2 * Scaled(6), 0}, Wrapped, row.text).height()
               + Scaled(4);
    default:
        return Scaled(23);
    }
}

// At a font size of 14.5, lengths stay as written. A frame 200 pixels wide at x = 0 gives text
// from 6 to 193. An icon on the left moves the start to 28, an icon at the end moves the right
// edge to 171, and the popularity, 15 pixels wide, moves it to 150.
auto KeywordRowStyle::PartsOf(const KeywordRow& row, const QRect& frame) const -> Parts {
    const int gap = Scaled(6), icon = Scaled(16);
    Parts parts;
    parts.text = frame.adjusted(gap, 0, -gap, 0);
    // Changes parts.text as a side effect, so the calls below can't be reordered without swapping
    // the parts on screen. The popularity comes last, so its test for space sees what the icon and
    // the count have left.
    const auto takeFromEnd = [&](int width) {
        const QRect part(parts.text.right() + 1 - width, frame.top(), width, frame.height());
        parts.text.setRight(part.left() - 1 - gap);
        return part;
    };
    if (!row.icon.isEmpty() || row.swatch || row.kind == KeywordRow::Progress) {
        parts.lead = SquareIn({parts.text.left(), frame.top(), icon, frame.height()}, icon);
        parts.text.setLeft(parts.lead.right() + 1 + gap);
    }
    if (row.remove || row.kind == KeywordRow::Check || row.kind == KeywordRow::Offer)
        parts.end = SquareIn(takeFromEnd(icon), icon);
    if (row.count) {
        // Measures zeros instead of the number itself, so the column depends on the count of
        // digits and not on their shapes. For the pair 7 and 120, it is three digits wide.
        const auto digits = QString::number(row.count->second).size();
        parts.count = takeFromEnd(QFontMetrics(small_).horizontalAdvance(QString(digits, '0')));
    }
    // In a narrow panel the word matters more.
    if (row.popularity && parts.text.width() > Scaled(110))
        parts.popularity = takeFromEnd(Bars * Scaled(3.4));
    return parts;
}

// The end position also holds check boxes and icons for adding, so row.remove must be tested
// before it counts as a close button.
QRect KeywordRowStyle::CloseButtonOf(const KeywordRow& row, const QRect& frame) const {
    return row.remove ? PartsOf(row, frame).end.adjusted(-3, -3, 3, 3) : QRect();
}

// Goes from the most specific answer to the most general. The popularity rectangle is empty when
// the row has no value or the panel is too narrow, so PopularityOf is reached with a value.
QString KeywordRowStyle::ToolTipAt(const KeywordRow& row, const QRect& frame, const QPoint& point) const {
    const Parts parts = PartsOf(row, frame);
    if (CloseButtonOf(row, frame).contains(point))
        return row.removeToolTip;
    if (parts.popularity.contains(point))
        return PopularityOf(row);
    const bool isWrapped = row.kind == KeywordRow::Note || row.kind == KeywordRow::Error;
    // Text that is cut off is shown in full. Trimming removes the blank line when there is no
    // tooltip to follow it.
    if (!isWrapped && QFontMetrics(FontOf(row)).horizontalAdvance(row.text) > parts.text.width())
        return QString(row.text % u"\n\n" % row.toolTip).trimmed();
    // How to click needn't be told all day long.
    return row.kind != KeywordRow::Offer || parts.end.contains(point) ? row.toolTip : QString();
}

AccessiblePart KeywordRowStyle::PartOf(const KeywordRow& row) {
    QStringList description;
    if (row.popularity)
        description << PopularityOf(row);
    // How to click an offer needn't be told with each of them. Some buttons repeat their text.
    if (row.kind != KeywordRow::Offer && row.toolTip != row.text && !row.toolTip.isEmpty())
        description << row.toolTip;
    // The name carries the first number of the count, the one that is also painted. Enabled means
    // clickable for a check row, while the other kinds are reported as enabled in any case.
    return {.role = RoleOf(row),
            .name = row.count ? row.text % u", " % QString::number(row.count->first) : row.text,
            .description = description.join(QStringLiteral(". ")),
            .checked = CheckStateOf(row),
            .isEnabled = row.kind != KeywordRow::Check || row.click};
}

// The order is the stacking order. The hover colour lies over the backgrounds of offers and
// buttons but under the text, and the focus ring lies over everything.
void KeywordRowStyle::Paint(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const {
    const auto& colors = Theme::Current();
    const Painting::Scope scope(&painter);
    painter.setFont(FontOf(row));
    if (row.kind == KeywordRow::Offer)
        Painting::Box(&painter, frame, Faded(colors.Content, Theme::IsDark() ? 0.55 : 0.8), {}, Radius);
    if (row.kind == KeywordRow::Button)
        Painting::Box(&painter, frame, colors.Button, colors.Border, Radius);
    // Rows without a click handler get no highlight, so they don't look clickable.
    if (state.isHovered && row.click && !state.isCloseHovered)
        Painting::Box(&painter, frame, colors.Hover, {}, Radius);
    switch (row.kind) {
    case KeywordRow::Separator:
        painter.fillRect(frame.left() + Scaled(6), frame.center().y(), frame.width() - 2 * Scaled(6), 1,
                         colors.Pressed);
        break;
    case KeywordRow::Note:
    case KeywordRow::Error:
        painter.setPen(row.kind == KeywordRow::Error ? colors.Error : colors.Secondary);
        painter.drawText(frame.adjusted(Scaled(6), 0, -Scaled(6), 0), Wrapped, row.text);
        break;
    default:
        PaintLine(painter, row, frame, state);
    }
    if (state.hasFocus)
        Painting::FocusRing(&painter, frame, Radius);
}

// Relies on the font that Paint has chosen. Fonts and pens are set again before each text, because
// the count changes both.
void KeywordRowStyle::PaintLine(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const {
    const auto& colors = Theme::Current();
    const Parts parts = PartsOf(row, frame);
    const TermPresence presence = row.presence ? row.presence() : TermPresence::OnNone;
    // Italics mark a term that is on all or on the tagged ones. The font must be set before
    // elidedText measures the text, or the cut would be made for another width.
    if (presence == TermPresence::OnAll || presence == TermPresence::OnTagged)
        painter.setFont(italic_);
    const bool isMuted =
        presence == TermPresence::OnAll || row.kind == KeywordRow::Query || row.kind == KeywordRow::Progress;
    painter.setPen(isMuted ? colors.Secondary : colors.Text);
    painter.drawText(parts.text, OneLine | int(row.kind == KeywordRow::Button ? Qt::AlignHCenter : Qt::AlignLeft),
                     painter.fontMetrics().elidedText(row.text, Qt::ElideRight, parts.text.width()));

    if (row.count) {
        painter.setFont(small_);
        painter.setPen(colors.Secondary);
        painter.drawText(parts.count, OneLine | int(Qt::AlignRight) | Qt::TextDontClip,
                         QString::number(row.count->first));
    }
    // Asks the layout instead of the row, because PartsOf drops the popularity in a narrow panel
    // even if the row has one.
    if (!parts.popularity.isEmpty())
        PaintPopularity(painter, parts.popularity, row.popularity->second);

    // The order matches the test in PartsOf, which reserves the same single square for a swatch, a
    // spinner or an icon.
    if (row.swatch)
        Painting::Box(&painter, parts.lead.adjusted(1, 1, -1, -1), *row.swatch, colors.Border, Radius);
    else if (row.kind == KeywordRow::Progress)
        PaintSpinner(painter, parts.lead);
    else if (!row.icon.isEmpty())
        NSImage::Named(row.icon, NSImage::Ink::Secondary).paint(&painter, parts.lead);

    // Comes before the icon, which would otherwise be hidden under the highlight.
    if (state.isCloseHovered)
        Painting::Box(&painter, CloseButtonOf(row, frame), colors.Pressed, {}, Radius);
    // One symbol at most is drawn at the end. A check row is greyed when it has no click handler,
    // and the icon of an offer takes the accent colour while the mouse is over the row.
    if (row.remove)
        NSImage::Named(QStringLiteral("SmallDelete"), NSImage::Ink::Secondary).paint(&painter, parts.end);
    else if (row.kind == KeywordRow::Check)
        PaintCheckBox(painter, parts.end, row.checked, row.click != nullptr);
    else if (presence == TermPresence::OnAll)
        Painting::CheckMark(&painter, parts.end, colors.Success);
    else if (row.kind == KeywordRow::Offer)
        NSImage::Named(QStringLiteral("AddKeywords"), state.isHovered ? NSImage::Ink::Accent : NSImage::Ink::Secondary)
            .paint(&painter, parts.end);
}

} // namespace Velmora
