#pragma once

#include <QProxyStyle>

// Paints the controls flat and in the sizes of Look.h; what it doesn't know is painted by Fusion.
//
// A slider tells with its property "neutral" where its filled part begins; without it nothing is
// filled. Sliders, menu buttons and number fields leave the wheel to what scrolls around them, and take it
// elsewhere only when they have the focus. In dialogs, Return presses the default button on every desktop,
// unless another button has the focus.
class LuvaraStyle : public QProxyStyle
{
    Q_OBJECT

public:
    LuvaraStyle();

    void polish(QApplication* application) override;
    void polish(QWidget* widget) override;
    void unpolish(QWidget* widget) override;
    using QProxyStyle::polish;
    using QProxyStyle::unpolish;

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option,
                         const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    // A text that can't stand exactly in the middle stands a little above it, not below.
    void drawItemText(QPainter* painter, const QRect& rect, int flags, const QPalette& palette,
                      bool isEnabled, const QString& text, QPalette::ColorRole role) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
};
