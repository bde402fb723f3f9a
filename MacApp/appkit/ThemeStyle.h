/*
 * Declares the proxy style through which Qt measures and paints its widgets. Qt asks it for
 * metrics, sizes and rectangles, then calls a draw function with a style option that describes the
 * widget's state. The painting helpers ask subControlRect for the places of parts, so layout and
 * drawing have to agree. The class adds no data of its own, and what a helper draws follows from
 * its arguments and the current Theme.
 */
#pragma once

#include <QProxyStyle>

namespace Velmora {

/// Draws Qt's controls with the colours and sizes of Theme. Dynamic properties change how a push button looks (see
/// NSButton).
class ThemeStyle final : public QProxyStyle {
public:
    ThemeStyle();

    // Qt calls this for a widget before it is first shown. The using declaration below keeps the
    // overloads for palettes and applications visible, which this override would otherwise hide.
    void polish(QWidget* widget) override;
    using QProxyStyle::polish;

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;

private:
    /// DrawMenuPart draws elements of menus, and DrawListPart draws those of lists and tab bars. Both return false if
    /// the element belongs elsewhere.
    bool DrawMenuPart(ControlElement element, const QStyleOption* option, QPainter* painter,
                      const QWidget* widget) const;
    bool DrawListPart(ControlElement element, const QStyleOption* option, QPainter* painter,
                      const QWidget* widget) const;
    // These four read their fields through a qstyleoption_cast, so each needs an option of the
    // matching class: for example, QStyleOptionSlider for both scroll bars and sliders.
    void DrawComboBox(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
    void DrawScrollBar(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
    void DrawSlider(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
    void DrawSpinBox(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
};

} // namespace Velmora
