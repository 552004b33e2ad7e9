#include "BcPixmapButtonManager.h"

#include <algorithm>

namespace {

struct Column
{
    int mode;
    int column;
    std::array<const char*, 4> names; // off, on, pressed while off, pressed while on
};

// The images of pressed filter buttons follow no common rule. That is intended.
constexpr Column allColumns[] = {
    {0, 0, {"RateDotSmall", "RateStar", "RateStar", "RateStar"}},
    {2, 1, {"ColorLabel_Red_Off", "ColorLabel_Red_On", "ColorLabel_Red_On", "ColorLabel_Red_On"}},
    {2, 2, {"ColorLabel_Green_Off", "ColorLabel_Green_On", "ColorLabel_Green_On", "ColorLabel_Green_On"}},
    {2, 3, {"ColorLabel_Blue_Off", "ColorLabel_Blue_On", "ColorLabel_Blue_On", "ColorLabel_Blue_On"}},
    {4,
     1,
     {"ButtonLabelRed_Off_Normal", "ButtonLabelRed_On_Normal", "ButtonLabelRed_Off_Push",
      "ButtonLabelRed_On_Push"}},
    {4,
     2,
     {"ButtonLabelGreen_Off_Normal", "ButtonLabelGreen_On_Normal", "ButtonLabelGreen_Off_Normal",
      "ButtonLabelGreen_On_Push"}},
    {4,
     3,
     {"ButtonLabelBlue_Off_Normal", "ButtonLabelBlue_On_Normal", "ButtonLabelBlue_Off_Push",
      "ButtonLabelBlue_Off_Push"}},
    {4, 4, {"ButtonRAW_Off_Normal", "ButtonRAW_On_Normal", "ButtonRAW_On_Push", "ButtonRAW_Off_Push"}},
};

} // namespace

BcPixmapButtonManager::BcPixmapButtonManager(int mode) : m_mode(mode)
{
    for (unsigned state = 0; state < states; ++state)
        for (int column = 0; column < columns; ++column)
            if (const char* name = GetName(state, column); *name)
                m_images[state][size_t(column)].reset(XpLoadNamedImage(name));
}

const XpPixmapBase* BcPixmapButtonManager::GetImage(unsigned state, int column) const
{
    return *GetName(state, column) ? m_images[state][size_t(column)].get() : nullptr;
}

const char* BcPixmapButtonManager::GetName(unsigned state, int column) const
{
    const auto* const found = std::ranges::find_if(
        allColumns, [&](const Column& each) { return each.mode == m_mode && each.column == column; });
    if (found == std::end(allColumns) || state >= states)
        return "";
    return found->names[state < found->names.size() ? state : 1];
}
