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

/// Icons of at least this height get thinner lines. The lines of small icons would look too heavy when they are
/// enlarged.
constexpr int MinFineLineSize = 40;
/// Icons never get larger than this, even where a photo would fill more space.
constexpr QSize MaxIconSize(64, 64);

class SvgIconEngine final : public QIconEngine {
public:
    SvgIconEngine(QString name, QByteArray drawing, NSImage::Color color)
        : name_(std::move(name)), svg_(std::move(drawing)), color_(color) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        // Get the scale from the painter. The scale of the painter's device would be wrong while the window is drawn
        // into an image.
        const double scale = std::max(painter->deviceTransform().m11(), 1.0);
        painter->drawPixmap(rect, RenderPixmap(rect.size() * scale, mode, scale));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override { return RenderPixmap(size, mode, 1); }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, double scale) override {
        // Before Qt 6.8, `size` is in physical pixels. Since then, it is in device-independent pixels.
        return RenderPixmap(QT_VERSION < QT_VERSION_CHECK(6, 8, 0) ? size : size * scale, mode, scale);
    }

    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override { return size.boundedTo(MaxIconSize); }

    QIconEngine* clone() const override { return new SvgIconEngine(name_, svg_, color_); }

private:
    /// `size` is in physical pixels.
    QPixmap RenderPixmap(const QSize& size, QIcon::Mode mode, double scale) const {
        const auto color = GetColor(mode).name();
        const auto key =
            QStringLiteral("%1 %2 %3x%4@%5").arg(name_, color).arg(size.width()).arg(size.height()).arg(scale);
        QPixmap pixmap;
        if (!QPixmapCache::find(key, &pixmap)) {
            pixmap = QPixmap(size);
            pixmap.fill(Qt::transparent);
            QPainter painter(&pixmap);
            auto drawing = svg_;
            if (size.height() >= MinFineLineSize * scale)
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

    QColor GetColor(QIcon::Mode mode) const {
        const auto& colors = Theme::Current();
        if (mode == QIcon::Disabled)
            return colors.Disabled;
        switch (color_) {
        case NSImage::Color::Text:
            return colors.Text;
        case NSImage::Color::Secondary:
            return colors.Secondary;
        case NSImage::Color::Faint:
            return colors.Outline;
        case NSImage::Color::Accent:
            return colors.AccentText;
        case NSImage::Color::OnAccent:
            return colors.OnAccent;
        case NSImage::Color::Success:
            return colors.Success;
        case NSImage::Color::Warning:
            return colors.Warning;
        case NSImage::Color::Error:
            return colors.Error;
        }
        return colors.Text;
    }

    QString name_;
    QByteArray svg_;
    NSImage::Color color_;
};

} // namespace

QIcon NSImage::Named(const QString& name, Color color) {
    static std::map<std::pair<QString, Color>, QIcon> cache;
    auto& icon = cache[{name, color}];
    if (icon.isNull())
        if (QFile file(Env::GetResourcePath("icons/" + name + ".svg")); file.open(QIODevice::ReadOnly))
            icon = QIcon(new SvgIconEngine(name, file.readAll(), color));
    return icon;
}

} // namespace Velmora
