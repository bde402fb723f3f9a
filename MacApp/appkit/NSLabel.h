#pragma once

#include "appkit/Theme.h"

#include <QLabel>

#include <functional>
#include <optional>

namespace Velmora {

/// A text that the user reads. It is always plain text, never markup, since much of it comes from outside.
/// Where it is cut, pointing at it shows all of it.
///
/// In a form, the dynamic property `textStyle` ("Title") picks its step of the type scale, and `secondary` mutes it.
class NSLabel : public QLabel {
public:
    explicit NSLabel(QWidget* parent = nullptr);
    explicit NSLabel(Theme::TextStyle style, QWidget* parent = nullptr);

    void SetTextStyle(Theme::TextStyle style);
    void SetSecondary(bool secondary);

    /// Stands in for the text where that doesn't fit in one line. For this there is always room.
    void SetShorterText(const QString& text);

    /// The color is asked for again when the theme changes. None is the label's usual one.
    void SetTextColor(std::function<std::optional<QColor>()> getColor);

protected:
    bool event(QEvent* event) override;

private:
    void UpdateTextColor();

    QString shorterText_;
    bool secondary_ = false;
    std::function<std::optional<QColor>()> getTextColor_;
    Connection onTheme_;
};

} // namespace Velmora
