#include "Look.h"

#include "LuvaraStyle.h"

#include <QApplication>
#include <QToolTip>

#include <utility>

namespace {

QFont MakeFont(int pixels, QFont::Weight weight)
{
    QFont font = QApplication::font();
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

} // namespace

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
    application.setStyle(new LuvaraStyle); // which it then owns
    application.setPalette(GetPalette());
    application.setFont(MakeFont(textPixels, QFont::Normal));
    QToolTip::setPalette(GetPalette());
    QToolTip::setFont(application.font());
}
