#pragma once

#include "appkit/NSImage.h"

#include <QWidget>

namespace Velmora {

class NSImageView;
class NSLabel;

/// What a list or page shows while it has nothing to show: what belongs here, and how it gets here.
class EmptyState : public QWidget {
public:
    explicit EmptyState(QWidget* parent = nullptr);

    void SetImage(const QString& name, NSImage::Ink ink = NSImage::Ink::Faint);
    void SetTexts(const QString& heading, const QString& advice);

    /// Shows what there is to do about it beneath the texts. The widget may have stood somewhere else.
    void SetActions(QWidget* actions);

private:
    NSImageView* image_;
    NSLabel* heading_;
    NSLabel* advice_;
};

} // namespace Velmora
