#include "appkit/NSSegmentedControl.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"
#include "runtime/Enum.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QStyleOptionButton>

namespace Velmora {

namespace {

constexpr int IconSize = 16;
constexpr int Padding = 10;
constexpr int MinPadding = 4;
constexpr int Gap = 6;

} // namespace

class NSSegmentedControl::Segment final : public QAbstractButton {
public:
    explicit Segment(NSSegmentedControl* control) : QAbstractButton(control), control_(*control) {
        setCheckable(true);
        setFocusPolicy(Qt::NoFocus);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
        setAttribute(Qt::WA_Hover);
    }

    QSize sizeHint() const override {
        const int text = this->text().isEmpty() ? 0 : fontMetrics().horizontalAdvance(this->text());
        const int icon = this->icon().isNull() ? 0 : IconSize;
        return {text + icon + (text && icon ? Gap : 0) + 2 * Padding, Theme::ControlHeight};
    }

    /// Returns the size with the smallest padding. All segments lose their padding before any text is cut off.
    QSize minimumSizeHint() const override { return sizeHint() - QSize(2 * (Padding - MinPadding), 0); }

    QString ImageName;

protected:
    void paintEvent(QPaintEvent*) override {
        const auto& colors = Theme::Current();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QRectF inner = QRectF(rect()).adjusted(2, 2, -2, -2);
        // If any number of segments can be selected, each selected one has the accent colour, like a switch that is on.
        // Otherwise the selected segment looks like the current tab.
        const bool isHighlighted = isChecked() && isEnabled() && control_.selectionMode_ == SelectionMode::Multiple;
        // Even in a disabled control, users need to see which segment is selected. So paint this segment less pale than
        // the others.
        const bool isLocked = isChecked() && !isEnabled();
        if (isChecked())
            Painting::DrawBox(&painter, inner,
                              isHighlighted ? colors.Selection
                              : isLocked    ? colors.Hover
                                            : colors.Button,
                              isLocked ? colors.Border : colors.Outline, 4);
        else if (underMouse() && isEnabled())
            Painting::DrawBox(&painter, inner, isDown() ? colors.Pressed : colors.Hover, {}, 4);
        if (const int focused = control_.GetFocusedSegment();
            Painting::HasKeyboardFocus(control_) && focused >= 0 && control_.segments_[focused] == this)
            Painting::DrawFocusRing(&painter, inner, 4);

        // If there isn't enough space, reduce the padding first, and then cut off the end of the text.
        const int padding = std::clamp(Padding - (sizeHint().width() - width() + 1) / 2, MinPadding, Padding);
        QRect textArea = rect().adjusted(padding, 0, -padding, 0);
        if (!icon().isNull()) {
            const QRect iconArea(text().isEmpty() ? rect().center().x() - IconSize / 2 + 1 : textArea.left(),
                                 (height() - IconSize) / 2, IconSize, IconSize);
            NSImage::Named(ImageName, isHighlighted ? NSImage::Color::Accent
                                      : isLocked    ? NSImage::Color::Secondary
                                                    : NSImage::Color::Text)
                .paint(&painter, iconArea, Qt::AlignCenter, isEnabled() || isLocked ? QIcon::Normal : QIcon::Disabled);
            textArea.setLeft(iconArea.right() + Gap);
        }
        painter.setPen(isLocked        ? colors.Secondary
                       : !isEnabled()  ? colors.Disabled
                       : isHighlighted ? colors.AccentText
                                       : colors.Text);
        const bool fits = fontMetrics().horizontalAdvance(text()) <= textArea.width();
        painter.drawText(textArea, int(Qt::AlignCenter) | Qt::TextSingleLine,
                         fits ? text() : fontMetrics().elidedText(text(), Qt::ElideRight, textArea.width()));
    }

private:
    NSSegmentedControl& control_;
};

NSSegmentedControl::NSSegmentedControl(QWidget* parent) : QWidget(parent) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFocusPolicy(Qt::TabFocus);
}

int NSSegmentedControl::GetFocusedSegment() const {
    return selectionMode_ == SelectionMode::Single ? SelectedSegment() : std::min(focusedSegment_, SegmentCount() - 1);
}

void NSSegmentedControl::keyPressEvent(QKeyEvent* event) {
    const auto key = Qt::Key(event->key());
    const int step = IsOneOf(key, {Qt::Key_Right, Qt::Key_Down}) ? 1
                     : IsOneOf(key, {Qt::Key_Left, Qt::Key_Up})  ? -1
                                                                 : 0;
    if (segments_.empty() || (step == 0 && key != Qt::Key_Space))
        return QWidget::keyPressEvent(event);
    // Don't let a held Space switch a segment on and off.
    if (step == 0 && event->isAutoRepeat())
        return;
    focusedSegment_ = (FocusedPart() + step + SegmentCount()) % SegmentCount();
    update();
    ReportFocusedPart(*this);
    if (step == 0 || selectionMode_ == SelectionMode::Single)
        segments_[focusedSegment_]->click();
}

AccessiblePart NSSegmentedControl::PartAt(int segment) {
    const Segment& button = *segments_[segment];
    AccessiblePart part{.role =
                            selectionMode_ == SelectionMode::Single ? QAccessible::RadioButton : QAccessible::CheckBox,
                        .name = button.accessibleName(),
                        .checked = button.isChecked() ? Qt::Checked : Qt::Unchecked,
                        .isEnabled = button.isEnabled()};
    if (part.name.contains(button.text()))
        return part;
    // If a segment has an icon, its text is only a number, and the tooltip is its name. So tell screen readers both.
    if (!button.icon().isNull() && !part.name.isEmpty())
        part.name += QStringLiteral(", ") + button.text();
    else
        part.description = std::exchange(part.name, button.text());
    return part;
}

QRect NSSegmentedControl::FrameOfPart(int segment) {
    return segments_[segment]->geometry();
}

void NSSegmentedControl::PressPart(int segment) {
    segments_[segment]->click();
}

void NSSegmentedControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const auto& colors = Theme::Current();
    const bool isSingle = selectionMode_ == SelectionMode::Single;
    Painting::DrawBox(&painter, rect(), isSingle ? colors.Hover : QColor(), isSingle ? QColor() : colors.Hairline);
    // If no segment is selected, draw the focus frame around the whole control. Around a segment, it would look like a
    // selection.
    if (Painting::HasKeyboardFocus(*this) && GetFocusedSegment() < 0)
        Painting::DrawFocusRing(&painter, rect());
}

void NSSegmentedControl::SetSegmentCount(int count) {
    while (SegmentCount() > count) {
        delete segments_.back();
        segments_.pop_back();
    }
    while (SegmentCount() < count) {
        auto* segment = new Segment(this);
        layout()->addWidget(segment);
        segments_.push_back(segment);
        ConnectCatchingExceptions(segment, &QAbstractButton::clicked, this,
                                  [this, segment] { OnSegmentClicked(segment); });
    }
}

void NSSegmentedControl::OnSegmentClicked(Segment* segment) {
    if (selectionMode_ == SelectionMode::Single)
        SelectSegment(int(std::ranges::find(segments_, segment) - segments_.begin()));
    Activated();
}

void NSSegmentedControl::SetLabel(int segment, const QString& label) {
    segments_[segment]->setText(label);
    segments_[segment]->updateGeometry();
}

void NSSegmentedControl::SetImage(int segment, const QString& name) {
    segments_[segment]->ImageName = name;
    segments_[segment]->setIcon(NSImage::Named(name));
    segments_[segment]->updateGeometry();
}

void NSSegmentedControl::SetToolTip(int segment, const QString& text) {
    segments_[segment]->setToolTip(EscapeToolTip(text));
    // Qt reports every call of setAccessibleName to screen readers, even if the name stays the same.
    if (text != segments_[segment]->accessibleName())
        segments_[segment]->setAccessibleName(text);
}

bool NSSegmentedControl::IsSelected(int segment) const {
    return segments_[segment]->isChecked();
}

void NSSegmentedControl::SetSelected(int segment, bool selected) {
    segments_[segment]->setChecked(selected);
}

int NSSegmentedControl::SelectedSegment() const {
    const auto selected = std::ranges::find_if(segments_, &QAbstractButton::isChecked);
    return selected == segments_.end() ? -1 : int(selected - segments_.begin());
}

void NSSegmentedControl::SelectSegment(int segment) {
    for (int i = 0; i < SegmentCount(); ++i)
        segments_[i]->setChecked(i == segment);
    // Repaint the whole control, because the focus frame may have moved from it to the selected segment.
    update();
}

} // namespace Velmora
