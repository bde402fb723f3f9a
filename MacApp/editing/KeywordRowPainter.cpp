/*
 * Measures, lays out and paints the rows of a keyword list, and derives their tooltips and screen
 * reader data from the same KeywordRow. A caller asks MeasureHeight for a height, chooses a frame,
 * and passes that frame to Paint and to the mouse queries. For single-line rows, LayOutRow is the
 * shared source of positions, so what is drawn and what reacts to the mouse agree. Notes, errors
 * and separators are drawn in Paint itself. The fonts are built once in the constructor. Positions
 * are worked out again at each call, so there is no layout to invalidate when a row changes.
 */
#include "editing/KeywordRowPainter.h"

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
constexpr int PopularityBarCount = 5;
constexpr int WrappedTextFlags = int(Qt::AlignLeft) | int(Qt::AlignVCenter) | Qt::TextWordWrap;
// Holds no horizontal alignment, because each caller adds its own. AlignAbsolute keeps Qt from
// swapping left and right in a right-to-left layout, which would move the text to the other side
// of its rectangle.
constexpr int SingleLineTextFlags = int(Qt::AlignVCenter) | int(Qt::AlignAbsolute) | Qt::TextSingleLine;

QFont MakeFont(Theme::TextStyle style, double pixels) {
    QFont font = Theme::Font(style);
    font.setPixelSize(qRound(pixels));
    return font;
}

QColor FadeColor(QColor color, double opacity) {
    color.setAlphaF(float(opacity));
    return color;
}

// The division rounds down, so an odd remainder leaves the extra pixel below or on the right: a
// square of 14 in a height of 21 gets 3 pixels above and 4 below.
QRect CenterSquare(const QRect& area, int size) {
    return {area.left() + (area.width() - size) / 2, area.top() + (area.height() - size) / 2, size, size};
}

// A missing value means a mixed state. It doesn't compare equal to false, so it passes the first
// branch and ends as a filled box with a dash.
void PaintCheckBox(QPainter& painter, const QRect& box, std::optional<bool> checked, bool isEnabled) {
    const auto& colors = Theme::Current();
    if (checked == false) {
        Painting::DrawBox(&painter, box, colors.Content, isEnabled ? colors.Outline : colors.Hairline, Radius);
        return;
    }
    Painting::DrawBox(&painter, box, isEnabled ? colors.Accent : colors.Disabled, {}, Radius);
    const QRectF mark(box);
    // Tests whether there is a value, not what it is. False has already returned, so a value here
    // means true.
    if (checked)
        Painting::DrawCheckMark(&painter, mark, colors.OnAccent);
    else
        Painting::DrawBox(&painter, {mark.left() + mark.width() / 4, mark.center().y() - 1, mark.width() / 2, 2},
                          colors.OnAccent, {}, 1);
}

void PaintPopularity(QPainter& painter, const QRect& area, int bars) {
    // LayOutRow makes the width a multiple of the bar count, so nothing is lost here. A width of
    // 15 gives steps of 3: a bar of 2 pixels and a space of 1.
    const int step = area.width() / PopularityBarCount;
    const int maxHeight = area.height() * 2 / 5;
    const int bottom = area.center().y() + maxHeight / 2 + 1;
    for (int bar = 0; bar < PopularityBarCount; ++bar) {
        // Starts at two sixths of the full height, so that the first bar is visible too. With an
        // area 21 pixels high, maxHeight is 8 and the bars are 2, 4, 5, 6 and 8 pixels high.
        const int height = maxHeight * (bar + 2) / (PopularityBarCount + 1);
        painter.fillRect(area.left() + bar * step, bottom - height, step - 1, height,
                         FadeColor(Theme::Current().Text, bar < bars ? 0.5 : 0.12));
    }
}

// Requires that row.popularity has a value. The callers check this directly or through a
// popularity rectangle that isn't empty.
QString GetPopularityText(const KeywordRow& row) {
    return Env::rsc(Phrase::Popularity) % Literals::LabelSeparator % QString::number(row.popularity->first);
}

QAccessible::Role GetAccessibleRole(const KeywordRow& row) {
    switch (row.kind) {
    case KeywordRow::AssignedTerm:
    case KeywordRow::OfferedTerm:
        return QAccessible::CheckBox;
    case KeywordRow::Heading:
        return row.onClick ? QAccessible::Button : QAccessible::Heading;
    case KeywordRow::Button:
        return QAccessible::Button;
    case KeywordRow::Separator:
        return QAccessible::Separator;
    default:
        return QAccessible::StaticText;
    }
}

// The callback takes precedence over the stored value and is asked anew at each call. Any presence
// between OnAll and OnNone, such as OnTagged, counts as partially checked, as does a row with
// neither a callback nor a value.
Qt::CheckState GetCheckState(const KeywordRow& row) {
    if (!row.getPresence)
        return !row.checked ? Qt::PartiallyChecked : *row.checked ? Qt::Checked : Qt::Unchecked;
    const TermPresence presence = row.getPresence();
    return presence == TermPresence::OnAll    ? Qt::Checked
           : presence == TermPresence::OnNone ? Qt::Unchecked
                                              : Qt::PartiallyChecked;
}

// Takes the angle from the clock, so no animation state is kept. The arc moves only when something
// repaints the row, which this function doesn't request.
void PaintSpinner(QPainter& painter, const QRect& area) {
    // One turn takes a second: 250 ms into it, the angle is 90 degrees. Qt counts arcs in
    // sixteenths of a degree and counterclockwise, hence the factor 16 and the minus sign below,
    // which makes it turn clockwise.
    const int angle = int(QDateTime::currentMSecsSinceEpoch() % 1000) * 360 / 1000;
    painter.setPen(QPen(Theme::Current().Secondary, 1.5, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(QRectF(area).adjusted(2, 2, -2, -2), -angle * 16, 270 * 16);
}

} // namespace

KeywordRowPainter::KeywordRowPainter(double fontSize)
    : fontSize_(fontSize),
      font_(MakeFont(Theme::TextStyle::Body, fontSize)),
      italicFont_(font_),
      boldFont_(MakeFont(Theme::TextStyle::Strong, fontSize)),
      smallFont_(MakeFont(Theme::TextStyle::Body, std::max(10.0, fontSize * 0.85))),
      captionFont_(MakeFont(Theme::TextStyle::Strong, std::max(10.0, fontSize * 0.8))) {
    italicFont_.setItalic(true);
}

// The kind is tested before isOwnKeyword, so a heading doesn't become italic. The reference points
// to a member and is valid as long as this object.
const QFont& KeywordRowPainter::GetFont(const KeywordRow& row) const {
    if (row.kind == KeywordRow::Heading)
        return row.icon == u"Tag" ? boldFont_ : captionFont_;
    if (row.isOwnKeyword)
        return italicFont_;
    return row.kind == KeywordRow::AssignedTerm || row.kind == KeywordRow::OfferedTerm ? font_ : smallFont_;
}

int KeywordRowPainter::MeasureHeight(const KeywordRow& row, int width) const {
    switch (row.kind) {
    case KeywordRow::AssignedTerm:
    case KeywordRow::Heading:
        return CheckRowHeight();
    case KeywordRow::Separator:
        return Scale(3);
    case KeywordRow::Query:
        return Scale(17);
    case KeywordRow::Note:
    case KeywordRow::Error:
        // The width must lose the same margins as in Paint, or the text would wrap differently
        // there and not fit the measured height. The rectangle's height of 0 is no limit, since Qt
        // returns the space that the text needs.
        return QFontMetrics(smallFont_)
                   .boundingRect({0, 0, width - 2 * Scale(6), 0}, WrappedTextFlags, row.text)
                   .height()
               + Scale(4);
    default:
        return Scale(23);
    }
}

// Cuts the parts off the text rectangle, which keeps what is left. At font size 13, the gap is 5
// and an icon 14. In a frame 200 pixels wide at x = 0, the text starts as 5 to 194. A leading icon
// takes 5 to 18 and a trailing one 181 to 194, which leaves 24 to 175.
auto KeywordRowPainter::LayOutRow(const KeywordRow& row, const QRect& frame) const -> RowLayout {
    const int gap = Scale(6), icon = Scale(16);
    RowLayout parts;
    parts.text = frame.adjusted(gap, 0, -gap, 0);
    // Each call takes the rightmost free strip, so the order of the calls is the order of the
    // parts from right to left. QRect::right() is the last pixel inside, hence the additions and
    // subtractions of 1.
    const auto cutFromEnd = [&](int width) {
        const QRect part(parts.text.right() + 1 - width, frame.top(), width, frame.height());
        parts.text.setRight(part.left() - 1 - gap);
        return part;
    };
    if (!row.icon.isEmpty() || row.swatch || row.kind == KeywordRow::Progress) {
        parts.leading = CenterSquare({parts.text.left(), frame.top(), icon, frame.height()}, icon);
        parts.text.setLeft(parts.leading.right() + 1 + gap);
    }
    if (row.onRemove || row.kind == KeywordRow::AssignedTerm || row.kind == KeywordRow::OfferedTerm)
        parts.trailing = CenterSquare(cutFromEnd(icon), icon);
    if (row.count) {
        // Reserves room for as many digits as the second number has, though the first is drawn. A
        // count of 7 with a second number of 120 gets the width of three zeros, so rows that share
        // the second number have equal columns.
        const auto digits = QString::number(row.count->second).size();
        parts.count = cutFromEnd(QFontMetrics(smallFont_).horizontalAdvance(QString(digits, '0')));
    }
    // In a narrow panel, leave out the popularity, so that there is enough space for the term.
    if (row.popularity && parts.text.width() > Scale(110))
        parts.popularity = cutFromEnd(PopularityBarCount * Scale(3.4));
    return parts;
}

// Reaches 3 pixels beyond the icon on each side, which makes a small target easier to hit. Paint
// uses the same rectangle for the highlight.
QRect KeywordRowPainter::GetCloseButtonRect(const KeywordRow& row, const QRect& frame) const {
    return row.onRemove ? LayOutRow(row, frame).trailing.adjusted(-3, -3, 3, 3) : QRect();
}

// The first match wins: the close button, then the popularity, then text that doesn't fit, which
// is shown in full above the row's own tooltip. An empty rectangle contains no point, so missing
// parts need no test.
QString KeywordRowPainter::GetToolTipAt(const KeywordRow& row, const QRect& frame, const QPoint& point) const {
    const RowLayout parts = LayOutRow(row, frame);
    if (GetCloseButtonRect(row, frame).contains(point))
        return row.removeToolTip;
    if (parts.popularity.contains(point))
        return GetPopularityText(row);
    // Wrapped rows show their whole text, so their width says nothing about whether it is cut off.
    const bool isWrapped = row.kind == KeywordRow::Note || row.kind == KeywordRow::Error;
    if (!isWrapped && QFontMetrics(GetFont(row)).horizontalAdvance(row.text) > parts.text.width())
        return QString(row.text % u"\n\n" % row.toolTip).trimmed();
    // The tooltip of an offered term explains how to click it. Show it only at the icon on the right, since it would be
    // a nuisance over the whole row.
    return row.kind != KeywordRow::OfferedTerm || parts.trailing.contains(point) ? row.toolTip : QString();
}

AccessiblePart KeywordRowPainter::MakeAccessiblePart(const KeywordRow& row) {
    QStringList description;
    if (row.popularity)
        description << GetPopularityText(row);
    // Leave out the tooltip of an offered term, which explains how to click: screen readers would repeat it for each
    // term. Also leave out a tooltip that only repeats the text of a button.
    if (row.kind != KeywordRow::OfferedTerm && row.toolTip != row.text && !row.toolTip.isEmpty())
        description << row.toolTip;
    // The visible number is appended to the name, so "sea" with a count of 12 becomes "sea, 12".
    // An assigned term without onClick is reported as disabled, which matches the greyed box in
    // PaintSingleLineRow.
    return {.role = GetAccessibleRole(row),
            .name = row.count ? row.text % u", " % QString::number(row.count->first) : row.text,
            .description = description.join(QStringLiteral(". ")),
            .checked = GetCheckState(row),
            .isEnabled = row.kind != KeywordRow::AssignedTerm || row.onClick};
}

// Paints from back to front: the row's box, the hover colour, the content, and last the focus
// ring, which would otherwise be covered.
void KeywordRowPainter::Paint(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const {
    const auto& colors = Theme::Current();
    const Painting::PainterStateGuard scope(&painter);
    painter.setFont(GetFont(row));
    if (row.kind == KeywordRow::OfferedTerm)
        Painting::DrawBox(&painter, frame, FadeColor(colors.Content, Theme::IsDark() ? 0.55 : 0.8), {}, Radius);
    if (row.kind == KeywordRow::Button)
        Painting::DrawBox(&painter, frame, colors.Button, colors.Border, Radius);
    // Leaves out the row's highlight over the close button, which gets its own, so that it is
    // clear which of the two a click would trigger.
    if (state.isHovered && row.onClick && !state.isCloseHovered)
        Painting::DrawBox(&painter, frame, colors.Hover, {}, Radius);
    switch (row.kind) {
    case KeywordRow::Separator:
        painter.fillRect(frame.left() + Scale(6), frame.center().y(), frame.width() - 2 * Scale(6), 1, colors.Pressed);
        break;
    case KeywordRow::Note:
    case KeywordRow::Error:
        painter.setPen(row.kind == KeywordRow::Error ? colors.Error : colors.Secondary);
        painter.drawText(frame.adjusted(Scale(6), 0, -Scale(6), 0), WrappedTextFlags, row.text);
        break;
    default:
        PaintSingleLineRow(painter, row, frame, state);
    }
    if (state.hasFocus)
        Painting::DrawFocusRing(&painter, frame, Radius);
}

// Expects that Paint has already set the font for the row, and replaces it only for some presences
// and for the count.
void KeywordRowPainter::PaintSingleLineRow(QPainter& painter, const KeywordRow& row, const QRect& frame,
                                           State state) const {
    const auto& colors = Theme::Current();
    const RowLayout parts = LayOutRow(row, frame);
    const TermPresence presence = row.getPresence ? row.getPresence() : TermPresence::OnNone;
    // Must come before the text is drawn, because the elision below measures with the painter's
    // current font. OnAll is also muted, whereas OnTagged keeps the normal text colour.
    if (presence == TermPresence::OnAll || presence == TermPresence::OnTagged)
        painter.setFont(italicFont_);
    const bool isMuted =
        presence == TermPresence::OnAll || row.kind == KeywordRow::Query || row.kind == KeywordRow::Progress;
    painter.setPen(isMuted ? colors.Secondary : colors.Text);
    painter.drawText(parts.text,
                     SingleLineTextFlags | int(row.kind == KeywordRow::Button ? Qt::AlignHCenter : Qt::AlignLeft),
                     painter.fontMetrics().elidedText(row.text, Qt::ElideRight, parts.text.width()));

    if (row.count) {
        painter.setFont(smallFont_);
        painter.setPen(colors.Secondary);
        // The number may be wider than its column if it has more digits than the second one.
        // TextDontClip then lets it extend to the left.
        painter.drawText(parts.count, SingleLineTextFlags | int(Qt::AlignRight) | Qt::TextDontClip,
                         QString::number(row.count->first));
    }
    // LayOutRow fills this rectangle only if row.popularity has a value, so the test also protects
    // the access to it.
    if (!parts.popularity.isEmpty())
        PaintPopularity(painter, parts.popularity, row.popularity->second);

    // A row has one leading place, so a swatch wins over the spinner, and the spinner over an
    // icon.
    if (row.swatch)
        Painting::DrawBox(&painter, parts.leading.adjusted(1, 1, -1, -1), *row.swatch, colors.Border, Radius);
    else if (row.kind == KeywordRow::Progress)
        PaintSpinner(painter, parts.leading);
    else if (!row.icon.isEmpty())
        NSImage::Named(row.icon, NSImage::Color::Secondary).paint(&painter, parts.leading);

    if (state.isCloseHovered)
        Painting::DrawBox(&painter, GetCloseButtonRect(row, frame), colors.Pressed, {}, Radius);
    // The order decides which symbol gets the trailing place: removing comes first, then the check
    // box. An offered term that is already on all gets a check mark instead of the icon for
    // adding.
    if (row.onRemove)
        NSImage::Named(QStringLiteral("SmallDelete"), NSImage::Color::Secondary).paint(&painter, parts.trailing);
    else if (row.kind == KeywordRow::AssignedTerm)
        PaintCheckBox(painter, parts.trailing, row.checked, row.onClick != nullptr);
    else if (presence == TermPresence::OnAll)
        Painting::DrawCheckMark(&painter, parts.trailing, colors.Success);
    else if (row.kind == KeywordRow::OfferedTerm)
        NSImage::Named(QStringLiteral("AddKeywords"),
                       state.isHovered ? NSImage::Color::Accent : NSImage::Color::Secondary)
            .paint(&painter, parts.trailing);
}

} // namespace Velmora
