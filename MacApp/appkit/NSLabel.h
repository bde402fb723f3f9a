#pragma once

#include "appkit/Theme.h"

#include <QLabel>

namespace Velmora {

/// A text that the user reads. It is always plain text, never markup, since much of it comes from outside.
///
/// In a form, the dynamic property `textStyle` ("Title") picks its step of the type scale, and `secondary` mutes it.
class NSLabel : public QLabel {
public:
    explicit NSLabel(QWidget* parent = nullptr);
    explicit NSLabel(Theme::TextStyle style, QWidget* parent = nullptr);

    void SetTextStyle(Theme::TextStyle style);
    void SetSecondary(bool secondary);

protected:
    bool event(QEvent* event) override;

private:
    void UpdateInk();

    bool secondary_ = false;
    Connection onTheme_;
};

} // namespace Velmora
