#pragma once

#include "XpPixmap.h"

#include <array>
#include <memory>

// The images of stars, colour labels and filter buttons, by state and column. The states are 0 off, 1 on,
// 2 pressed while off and 3 pressed while on. The columns are 0 star, 1 red, 2 green, 3 blue and 4 raw files.
class BcPixmapButtonManager
{
public:
    // The mode is 0 for stars, 2 for colour labels and 4 for the buttons of the filter bar.
    explicit BcPixmapButtonManager(int mode);

    // Null when there is none.
    const XpPixmapBase* GetImage(unsigned state, int column) const;
    // The name of the image, for views that draw it as sharp as their screen is; empty when there is none.
    const char* GetName(unsigned state, int column) const;

private:
    static constexpr int states = 6;
    static constexpr int columns = 5;

    const int m_mode;
    std::array<std::array<std::unique_ptr<XpPixmapBase>, columns>, states> m_images;
};
