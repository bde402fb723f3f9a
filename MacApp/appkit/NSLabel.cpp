#include "appkit/NSLabel.h"

#include "appkit/ControlText.h"
#include "runtime/Enum.h"
#include "runtime/Literals.h"

#include <QDynamicPropertyChangeEvent>
#include <QHelpEvent>
#include <QStylePainter>
#include <QTextLayout>
#include <QToolTip>

namespace Velmora {

template <>
inline constexpr auto EnumMembers<Theme::TextStyle> = EnumTable<Theme::TextStyle>({
    {Theme::TextStyle::Caption, u"Caption"},
    {Theme::TextStyle::Body, u"Body"},
    {Theme::TextStyle::Strong, u"Strong"},
    {Theme::TextStyle::Heading, u"Heading"},
    {Theme::TextStyle::Title, u"Title"},
});

namespace {

QRect GetTextArea(const QLabel& label) {
    const int margin = label.margin();
    return label.contentsRect().adjusted(margin, margin, -margin, -margin);
}

/// Returns the lines of the label's text, after Qt has wrapped them.
QStringList GetLines(const QLabel& label) {
    const QStringList paragraphs = label.text().split('\n');
    if (!label.wordWrap())
        return paragraphs;
    QStringList lines;
    for (const QString& paragraph : paragraphs) {
        QTextLayout layout(paragraph, label.font());
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(GetTextArea(label).width());
            lines << paragraph.mid(line.textStart(), line.textLength()).trimmed();
        }
        layout.endLayout();
    }
    return lines;
}

/// Returns how many lines of wrapped text fit into the label. At least one is always shown.
qsizetype CountFittingLines(const QLabel& label) {
    const QFontMetrics metrics = label.fontMetrics();
    return std::max(1, (GetTextArea(label).height() + metrics.leading()) / metrics.lineSpacing());
}

bool IsCut(const QLabel& label) {
    const QStringList lines = GetLines(label);
    return (label.wordWrap() && lines.size() > CountFittingLines(label))
           || std::ranges::any_of(lines, [&](const QString& line) {
                  return label.fontMetrics().horizontalAdvance(line) > GetTextArea(label).width();
              });
}

/// Paints a label whose text is too long: the shorter text, if there is one, or else the lines that fit. If the text
/// has several paragraphs, each gets only one line, so that a long one doesn't hide the others. Each line that is cut
/// off ends with an ellipsis, and so does the last one if others follow.
void PaintShortened(QLabel& label, const QString& shorterText) {
    const QRect area = GetTextArea(label);
    QStringList lines = shorterText.isEmpty() ? GetLines(label) : shorterText.split('\n');
    if (const qsizetype count = CountFittingLines(label); label.wordWrap() && lines.size() > count) {
        if (label.text().contains('\n'))
            lines = label.text().split('\n');
        if (lines.size() > count) {
            lines = lines.first(count);
            lines.last() += Literals::Ellipsis;
        }
    }
    for (QString& line : lines)
        line = label.fontMetrics().elidedText(line, Qt::ElideRight, area.width());
    QStylePainter(&label).drawItemText(area, int(label.alignment()), label.palette(), label.isEnabled(),
                                       lines.join('\n'), label.foregroundRole());
}

} // namespace

NSLabel::NSLabel(QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::PlainText);
}

NSLabel::NSLabel(Theme::TextStyle style, QWidget* parent) : NSLabel(parent) {
    SetTextStyle(style);
}

void NSLabel::SetTextStyle(Theme::TextStyle style) {
    setFont(Theme::Font(style));
}

void NSLabel::SetShorterText(const QString& text) {
    shorterText_ = text;
    // Add a pixel, because horizontalAdvance returns a rounded width.
    setMinimumWidth(fontMetrics().horizontalAdvance(text) + 1);
}

void NSLabel::SetSecondary(bool secondary) {
    secondary_ = secondary;
    if (secondary && !onTheme_.connected())
        onTheme_ = Theme::Changed.connect([this] { UpdateTextColor(); });
    UpdateTextColor();
}

void NSLabel::SetTextColor(std::function<std::optional<QColor>()> getColor) {
    getTextColor_ = std::move(getColor);
    onTheme_ = Theme::Changed.connect([this] { UpdateTextColor(); });
    UpdateTextColor();
}

void NSLabel::UpdateTextColor() {
    const std::optional<QColor> color = getTextColor_ ? getTextColor_() : std::nullopt;
    QPalette textPalette;
    // Set both colours. Which one Qt uses depends on the label's background.
    if (color || secondary_)
        for (const auto role : {QPalette::WindowText, QPalette::Text})
            textPalette.setColor(role, color.value_or(Theme::Current().Secondary));
    setPalette(textPalette);
}

bool NSLabel::event(QEvent* event) {
    if (event->type() == QEvent::DynamicPropertyChange) {
        const auto name = static_cast<QDynamicPropertyChangeEvent*>(event)->propertyName();
        if (name == "textStyle")
            SetTextStyle(
                Enum<Theme::TextStyle>::CastOrDefault(property("textStyle").toString(), Theme::TextStyle::Body));
        else if (name == "secondary")
            SetSecondary(property("secondary").toBool());
    }
    if (event->type() == QEvent::Paint && IsCut(*this)) {
        PaintShortened(*this, shorterText_);
        return true;
    }
    if (event->type() == QEvent::ToolTip && toolTip().isEmpty() && IsCut(*this)) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), EscapeToolTip(text()), this);
        return true;
    }
    return QLabel::event(event);
}

} // namespace Velmora
