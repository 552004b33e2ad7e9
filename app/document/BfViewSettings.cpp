#include "BfViewSettings.h"

bool BfViewSettings::CanZoomOut() const
{
    if (m_fitScale > smallestScale)
        return m_scale > smallestScale;
    // Whole percents: the scale that the window has computed for a fit is rarely hit exactly.
    return int(m_scale * 100) > int(m_fitScale * 100);
}

void BfViewSettings::TakeOver(const BfViewSettings& other)
{
    m_fitScale = other.m_fitScale.load();
    m_scale = other.m_scale.load();
    m_zoomMode = other.m_zoomMode.load();
    m_displayWarnings = other.m_displayWarnings.load();
    SetVisibleRect(other.GetVisibleRect());
}

XpRect BfViewSettings::GetVisibleRect() const
{
    const std::lock_guard guard(m_lock);
    return m_visibleRect;
}

void BfViewSettings::SetVisibleRect(const XpRect& rect)
{
    const std::lock_guard guard(m_lock);
    m_visibleRect = rect;
}
