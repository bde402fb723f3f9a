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

/// Returns the lines of the label's text, after Qt has wrapped them. There is a list of lines for each paragraph.
std::vector<QStringList> GetParagraphs(const QLabel& label) {
    std::vector<QStringList> paragraphs;
    for (const QString& text : label.text().split('\n')) {
        QStringList& lines = paragraphs.emplace_back();
        if (!label.wordWrap()) {
            lines << text;
            continue;
        }
        QTextLayout layout(text, label.font());
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(GetTextArea(label).width());
            lines << text.mid(line.textStart(), line.textLength()).trimmed();
        }
        layout.endLayout();
    }
    return paragraphs;
}

QStringList JoinLines(const std::vector<QStringList>& paragraphs) {
    QStringList lines;
    for (const QStringList& paragraph : paragraphs)
        lines << paragraph;
    return lines;
}

/// Returns how many lines of wrapped text fit into the label. At least one is always shown.
qsizetype CountFittingLines(const QLabel& label) {
    const QFontMetrics metrics = label.fontMetrics();
    return std::max(1, (GetTextArea(label).height() + metrics.leading()) / metrics.lineSpacing());
}

bool IsCut(const QLabel& label) {
    const QStringList lines = JoinLines(GetParagraphs(label));
    return (label.wordWrap() && lines.size() > CountFittingLines(label))
           || std::ranges::any_of(lines, [&](const QString& line) {
                  return label.fontMetrics().horizontalAdvance(line) > GetTextArea(label).width();
              });
}

/// Returns the lines that fit into the label. Removes lines from the longest paragraph first, so that it doesn't hide
/// the others. An ellipsis shows where lines are missing.
QStringList GetFittingLines(const QLabel& label) {
    std::vector<QStringList> paragraphs = GetParagraphs(label);
    while (label.wordWrap() && JoinLines(paragraphs).size() > CountFittingLines(label)) {
        auto shortened = std::ranges::max_element(paragraphs, {}, &QStringList::size);
        if (shortened->size() > 1) {
            shortened->removeLast();
        } else {
            paragraphs.pop_back();
            shortened = std::prev(paragraphs.end());
        }
        if (!shortened->last().endsWith(Literals::Ellipsis))
            shortened->last() += Literals::Ellipsis;
    }
    return JoinLines(paragraphs);
}

/// Paints a label whose text is too long: the shorter text, if there is one, or else the lines that fit. Each line that
/// is too long ends with an ellipsis.
void PaintShortened(QLabel& label, const QString& shorterText) {
    const QRect area = GetTextArea(label);
    QStringList lines = shorterText.isEmpty() ? GetFittingLines(label) : shorterText.split('\n');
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
