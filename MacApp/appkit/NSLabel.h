#pragma once

#include "appkit/Theme.h"

#include <QLabel>

#include <functional>
#include <optional>

namespace Velmora {

/// A label that always shows plain text. Many texts come from outside the program, so HTML in them must have no effect.
/// If the text doesn't fit into the label, it ends with an ellipsis, and a tooltip shows the whole text.
///
/// In Qt Designer forms, the dynamic property `textStyle` selects a Theme::TextStyle, such as "Title", and `secondary`
/// makes the text grey.
class NSLabel : public QLabel {
public:
    explicit NSLabel(QWidget* parent = nullptr);
    explicit NSLabel(Theme::TextStyle style, QWidget* parent = nullptr);

    void SetTextStyle(Theme::TextStyle style);
    void SetSecondary(bool secondary);

    /// Sets a shorter text that appears if the full one doesn't fit into a line. The label never becomes too narrow for
    /// the shorter text.
    void SetShorterText(const QString& text);

    /// Sets a function that returns the text's colour. It is called again when the theme changes. If it returns
    /// nothing, the text has its usual colour.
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
