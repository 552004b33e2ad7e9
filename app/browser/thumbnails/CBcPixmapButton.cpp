#include "CBcPixmapButton.h"

#include "BcPixmapButtonManager.h"

namespace {

constexpr int filterButton = 2; // the kind that shows while it is pressed

} // namespace

void CBcPixmapButton::SetManager(const BcPixmapButtonManager* manager)
{
    m_manager = manager;
    const XpPixmapBase* image = manager ? manager->GetImage(0, m_column) : nullptr;
    m_size = image ? XpSize{image->width, image->height} : XpSize();
}

void CBcPixmapButton::Press()
{
    m_isPressed = true;
    m_wasChecked = m_isChecked;
    m_previousState = m_state;
    m_isChecked = !m_isChecked;
    m_state = m_kind != filterButton ? int(m_isChecked) : m_wasChecked ? 3 : 2;
}

void CBcPixmapButton::Release()
{
    if (m_isPressed)
        SetChecked(m_isChecked);
}

void CBcPixmapButton::Cancel()
{
    if (m_isPressed && m_kind == filterButton) {
        m_state = m_previousState;
        m_isChecked = m_wasChecked;
    }
    m_isPressed = false;
}

void CBcPixmapButton::SetChecked(bool isChecked)
{
    m_isPressed = false;
    m_isChecked = isChecked;
    m_state = int(isChecked);
}
