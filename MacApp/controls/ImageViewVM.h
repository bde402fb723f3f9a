#pragma once

#include "appkit/NSImage.h"
#include "appkit/NSImageView.h"
#include "controls/ControlAdapter.h"

#include <QFile>
#include <QPixmap>

namespace Velmora {

/// The adapter of a picture: one of the program's icons, a picture file, or an image in memory.
class ImageViewVM final : public ControlAdapter<NSImageView>, public IImageVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetName(const QString& iconName) override { Control().SetImage(NSImage::Named(iconName)); }

    void SetPath(const QString& path) override {
        if (!QFile::exists(path))
            Control().SetImage(NSImage::Named(QStringLiteral("BrokenImg"), NSImage::Color::Faint));
        else if (const QPixmap picture(path); !picture.isNull())
            Control().SetImage(picture);
    }

    void SetImage(const QImage& image) override { Control().SetImage(QPixmap::fromImage(image)); }
};

} // namespace Velmora
