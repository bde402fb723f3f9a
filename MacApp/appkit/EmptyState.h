#pragma once

#include "appkit/NSImage.h"

#include <QHBoxLayout>

namespace Velmora {

class NSImageView;
class NSLabel;

/// Replaces a list or page that has nothing to show. Explains what belongs there, and how the user can add it.
class EmptyState : public QWidget {
public:
    explicit EmptyState(QWidget* parent = nullptr);

    void SetImage(const QString& name, NSImage::Color color = NSImage::Color::Faint);
    void SetTexts(const QString& heading, const QString& advice);

    /// Adds a button, or a widget with several buttons, below the texts. Each new button appears to the left of the
    /// existing ones. So add the most important one first: it belongs on the right, as in our dialogs.
    void AddActions(QWidget* actions);

private:
    NSImageView* image_;
    NSLabel* heading_;
    NSLabel* advice_;
    QHBoxLayout* actions_;
};

} // namespace Velmora
