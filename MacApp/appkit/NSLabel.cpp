#include "appkit/NSLabel.h"

#include "appkit/ControlText.h"
#include "runtime/Enum.h"

#include <QDynamicPropertyChangeEvent>
#include <QHelpEvent>
#include <QStylePainter>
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

bool IsCut(const QLabel& label) {
    return !label.wordWrap() && std::ranges::any_of(label.text().split('\n'), [&](const QString& line) {
        return label.fontMetrics().horizontalAdvance(line) > label.contentsRect().width();
    });
}

/// Paints a label whose text is too long: the shorter text, if there is one, or else the beginning of each line with an
/// ellipsis.
void PaintShortened(QLabel& label, const QString& shorterText) {
    const QRect area = label.contentsRect();
    QStringList lines = (shorterText.isEmpty() ? label.text() : shorterText).split('\n');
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
