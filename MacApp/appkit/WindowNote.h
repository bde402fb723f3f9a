#pragma once

#include "base/Clock.h"

#include <QLabel>

namespace Velmora {

/// A short text with a coloured background that covers a part of its window. Clicks on it reach the widgets behind it.
class WindowNote final : public QLabel {
    Q_OBJECT

public:
    static constexpr int ShownMilliseconds = 5000;
    /// The background of a note about something that has been done.
    static constexpr QColor DoneColor{154, 205, 50};

    /// The note appears at the bottom of `area`, or inside `preferredArea` if the text fits there.
    explicit WindowNote(QWidget& area, QWidget* preferredArea = nullptr);

    /// Shows the text, or hides the note if the text is empty.
    void ShowText(const QString& text, const QColor& background = DoneColor);

    /// Shows the text for ShownMilliseconds.
    void ShowBriefly(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void UpdatePosition();

    QWidget& area_;
    QWidget* preferredArea_;
    QColor backgroundColor_;
    Timer hideTimer_;
};

} // namespace Velmora
