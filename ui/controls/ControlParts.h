#pragma once

#include <QStyleOption>

// Where the parts of a control lie, for LuvaraStyle, which tells the toolkit and paints them there.
namespace ControlParts {

inline constexpr int tickSize = 14;
inline constexpr int tickSpacing = 6; // between a tick or radio button and its text
inline constexpr QSize knobSize{8, 14};
inline constexpr int menuArrowWidth = 24;
// In a tool button with icon and text. The icon has some free space of its own.
inline constexpr int toolIconMargin = 6;
inline constexpr int toolTextGap = 5;
inline constexpr int toolTextMargin = 8;
inline constexpr int toolArrowWidth = 14;
inline constexpr int scrollHandleLength = 24; // at least
inline constexpr int progressHeight = 8;
inline constexpr int headerHeight = 20;
inline constexpr int tabDistance = 8; // between the tabs of a dialog and the line below them
inline constexpr int tabGap = 4;

bool HasIconAndText(const QStyleOptionToolButton& button);
// Whether an arrow shows that the button has a menu. With an icon alone, only a split button has one.
bool HasMenuArrow(const QStyleOptionToolButton& button);

// Where the middle of the knob stands for a value.
int GetKnobCenter(const QStyleOptionSlider& slider, int value);
QRect GetKnob(const QStyleOptionSlider& slider);
QRect GetScrollHandle(const QStyleOptionSlider& bar);
QRect GetGroupTitle(const QStyleOptionGroupBox& group);

} // namespace ControlParts
