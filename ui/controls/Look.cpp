#include "Look.h"

#include "LuvaraStyle.h"

#include <QApplication>
#include <QChildEvent>

#include <utility>

namespace {

QFont MakeFont(int pixels, QFont::Weight weight)
{
    // The font that the desktop had at the start: a later change would reach only some of the texts.
    static const QFont desktopFont = QApplication::font();
    QFont font = desktopFont;
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

// Whenever its theme changes, Plasma gives its own style, palette and font to all running programs.
class LookKeeper : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (object != parent())
            return false;
        if (event->type() == QEvent::ApplicationPaletteChange ||
            event->type() == QEvent::ApplicationFontChange)
            QApplication::style()->polish(qApp);
        if (event->type() == QEvent::ChildAdded)
            Replace(qobject_cast<QStyle*>(static_cast<QChildEvent*>(event)->child()));
        return false;
    }

private:
    // Replaces a foreign style before it sees the widgets, in which it would leave its palettes.
    static void Replace(QStyle* style)
    {
        if (!style || qobject_cast<LuvaraStyle*>(style))
            return;
        style->setParent(nullptr); // or it would be deleted while it is still being set
        style->deleteLater();
        QApplication::setStyle(new LuvaraStyle);
    }
};

} // namespace

QFont Look::GetTextFont()
{
    return MakeFont(textPixels, QFont::Normal);
}

QFont Look::GetTitleFont()
{
    return MakeFont(titlePixels, QFont::Medium);
}

QFont Look::GetStrongFont()
{
    return MakeFont(textPixels, QFont::Medium);
}

QFont Look::GetCaptionFont()
{
    return MakeFont(captionPixels, QFont::Normal);
}

QPalette Look::GetPalette()
{
    // All roles, or Qt derives tinted or too light ones.
    static constexpr std::pair<QPalette::ColorRole, QColor> roles[] = {
        {QPalette::Window, panel},        {QPalette::Base, line},
        {QPalette::AlternateBase, panel}, {QPalette::Button, raised},
        {QPalette::Highlight, pressed},   {QPalette::ToolTipBase, raised},
        {QPalette::Light, hover},         {QPalette::Midlight, raised},
        {QPalette::Mid, canvas},          {QPalette::Dark, line},
        {QPalette::Shadow, edge},         {QPalette::WindowText, text},
        {QPalette::Text, text},           {QPalette::ButtonText, text},
        {QPalette::BrightText, text},     {QPalette::HighlightedText, text},
        {QPalette::ToolTipText, text},    {QPalette::Link, text},
        {QPalette::LinkVisited, text},    {QPalette::PlaceholderText, quietText},
    };
    QPalette palette;
    for (const auto& [role, color] : roles) {
        palette.setColor(role, color);
        if (color == text || color == quietText)
            palette.setColor(QPalette::Disabled, role, disabledText);
    }
    return palette;
}

QPalette Look::GetCanvasPalette()
{
    QPalette palette = GetPalette();
    palette.setColor(QPalette::Window, canvas);
    for (const auto group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::PlaceholderText, quietTextOnCanvas);
    return palette;
}

void Look::SetUp(QApplication& application)
{
    application.installEventFilter(new LookKeeper(&application));
    application.setStyle(new LuvaraStyle); // which it then owns
}
