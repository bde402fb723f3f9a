#pragma once

#include "appkit/NSImage.h"

#include <QHBoxLayout>

namespace Velmora {

class NSImageView;
class NSLabel;

/// What a list or page shows while it has nothing to show: what belongs here, and how it gets here.
class EmptyState : public QWidget {
public:
    explicit EmptyState(QWidget* parent = nullptr);

    void SetImage(const QString& name, NSImage::Color color = NSImage::Color::Faint);
    void SetTexts(const QString& heading, const QString& advice);

    /// Adds a button beneath the texts, or a widget with several, before those that are there. So the main one is last.
    void AddActions(QWidget* actions);

private:
    NSImageView* image_;
    NSLabel* heading_;
    NSLabel* advice_;
    QHBoxLayout* actions_;
};

} // namespace Velmora
