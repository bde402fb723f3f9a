#include "appkit/NSImage.h"

#include "appkit/Theme.h"
#include "runtime/Env.h"

#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

#include <map>

namespace Velmora {

namespace {

/// From here on, drawings for small icons get finer lines, or they would look heavy beside the text.
constexpr int LargeSize = 40;
/// Where a photo has room, a drawing stays a sign.
constexpr QSize LargestSize(64, 64);

class DrawingEngine final : public QIconEngine {
public:
    DrawingEngine(QString name, QByteArray drawing, NSImage::Ink ink)
        : name_(std::move(name)), drawing_(std::move(drawing)), ink_(ink) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        // That of the device itself would miss what a window is drawn into.
        const double scale = std::max(painter->deviceTransform().m11(), 1.0);
        painter->drawPixmap(rect, Draw(rect.size() * scale, mode, scale));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override { return Draw(size, mode, 1); }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, double scale) override {
        // From Qt 6.8 on it is the size on the screen, and no longer that in pixels.
        return Draw(QT_VERSION < QT_VERSION_CHECK(6, 8, 0) ? size : size * scale, mode, scale);
    }

    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override { return size.boundedTo(LargestSize); }

    QIconEngine* clone() const override { return new DrawingEngine(name_, drawing_, ink_); }

private:
    /// The size is in pixels.
    QPixmap Draw(const QSize& size, QIcon::Mode mode, double scale) const {
        const auto color = ColorFor(mode).name();
        const auto key =
            QStringLiteral("%1 %2 %3x%4@%5").arg(name_, color).arg(size.width()).arg(size.height()).arg(scale);
        QPixmap pixmap;
        if (!QPixmapCache::find(key, &pixmap)) {
            pixmap = QPixmap(size);
            pixmap.fill(Qt::transparent);
            QPainter painter(&pixmap);
            auto drawing = drawing_;
            if (size.height() >= LargeSize * scale)
                drawing.replace("stroke-width=\"1.5\"", "stroke-width=\"0.9\"");
            QSvgRenderer renderer(drawing.replace("currentColor", color.toLatin1()));
            renderer.setAspectRatioMode(Qt::KeepAspectRatio);
            renderer.render(&painter);
            painter.end();
            pixmap.setDevicePixelRatio(scale);
            QPixmapCache::insert(key, pixmap);
        }
        return pixmap;
    }

    QColor ColorFor(QIcon::Mode mode) const {
        const auto& colors = Theme::Current();
        if (mode == QIcon::Disabled)
            return colors.Disabled;
        switch (ink_) {
        case NSImage::Ink::Text:
            return colors.Text;
        case NSImage::Ink::Secondary:
            return colors.Secondary;
        case NSImage::Ink::Faint:
            return colors.Outline;
        case NSImage::Ink::Accent:
            return colors.AccentInk;
        case NSImage::Ink::OnAccent:
            return colors.OnAccent;
        case NSImage::Ink::Success:
            return colors.Success;
        case NSImage::Ink::Warning:
            return colors.Warning;
        case NSImage::Ink::Error:
            return colors.Error;
        }
        return colors.Text;
    }

    QString name_;
    QByteArray drawing_;
    NSImage::Ink ink_;
};

} // namespace

QIcon NSImage::Named(const QString& name, Ink ink) {
    static std::map<std::pair<QString, Ink>, QIcon> known;
    auto& icon = known[{name, ink}];
    if (icon.isNull())
        if (QFile file(Env::Resource("icons/" + name + ".svg")); file.open(QIODevice::ReadOnly))
            icon = QIcon(new DrawingEngine(name, file.readAll(), ink));
    return icon;
}

} // namespace Velmora
