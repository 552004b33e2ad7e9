#include "PaletteBasePanel.h"

#include "BfConfiguration.h"
#include "IBmApplication.h"
#include "PlaceToolWindow.h"

#include <QHideEvent>

#include <algorithm>

namespace {

constexpr int fadeInterval = 40; // ms
constexpr int fadeStep = 10;     // percent

// Percent.
int GetAlpha(bool isActive)
{
    const BfConfiguration* const configuration = BfGetConfiguration();
    if (!configuration || !configuration->GetUseTransparentPalette())
        return 100;
    return isActive ? configuration->GetActivePaletteAlpha() : configuration->GetInactivePaletteAlpha();
}

} // namespace

PaletteBasePanel::PaletteBasePanel(QWidget* window) : QWidget(window, Qt::Tool)
{
    m_fadeTimer.setInterval(fadeInterval);
    connect(&m_fadeTimer, &QTimer::timeout, this, &PaletteBasePanel::_timerProc);
}

void PaletteBasePanel::enterEvent(QEnterEvent*)
{
    _startFade(GetAlpha(true));
}

void PaletteBasePanel::leaveEvent(QEvent*)
{
    _startFade(GetAlpha(false));
}

void PaletteBasePanel::showEvent(QShowEvent* event)
{
    if (event->spontaneous())
        return;
    PlaceToolWindow(*this);
    _setAlphaIndirect(GetAlpha(false));
    BmCheckCommandUI(); // the command for this window is ticked while it is shown
}

void PaletteBasePanel::hideEvent(QHideEvent* event)
{
    m_fadeTimer.stop();
    if (!event->spontaneous())
        BmCheckCommandUI();
}

void PaletteBasePanel::_setAlphaIndirect(int alpha)
{
    m_fadeTimer.stop();
    m_dstAlpha = alpha;
    ShowAlpha(alpha);
}

void PaletteBasePanel::_startFade(int alpha)
{
    if (std::exchange(m_dstAlpha, alpha) != alpha)
        m_fadeTimer.start();
}

void PaletteBasePanel::_timerProc()
{
    ShowAlpha(m_curAlpha + std::clamp(m_dstAlpha - m_curAlpha, -fadeStep, fadeStep));
    if (m_curAlpha == m_dstAlpha)
        m_fadeTimer.stop();
}

void PaletteBasePanel::ShowAlpha(int alpha)
{
    // Some desktops complain about every call.
    if (std::exchange(m_curAlpha, alpha) != alpha)
        setWindowOpacity(alpha / 100.0);
}
