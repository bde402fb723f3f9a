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

    /// Adds a button, or a widget with several buttons, below the texts. New buttons appear before the existing ones,
    /// so add the most important one first: it is the last one on the screen.
    void AddActions(QWidget* actions);

private:
    NSImageView* image_;
    NSLabel* heading_;
    NSLabel* advice_;
    QHBoxLayout* actions_;
};

} // namespace Velmora
