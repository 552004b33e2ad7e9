#pragma once

#include "XpPixmap.h"

#include <array>
#include <memory>

// The pictures of stars, colour marks and filter buttons, by state and column.
class BcPixmapButtonManager
{
public:
    // 0 stars, 2 colour marks, 4 buttons of the filter bar.
    explicit BcPixmapButtonManager(int mode);

    // Null when there is none.
    const XpPixmapBase* GetImage(unsigned state, int column) const;
    // For views, which paint it as sharp as their screen is; empty when there is none.
    const char* GetName(unsigned state, int column) const;

private:
    static constexpr int states = 6;
    static constexpr int columns = 5;

    const int m_mode;
    std::array<std::array<std::unique_ptr<XpPixmapBase>, columns>, states> m_images;
};
