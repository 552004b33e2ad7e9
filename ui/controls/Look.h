#pragma once

#include <QColor>
#include <QFont>
#include <QPalette>

class QApplication;

// How the program looks: the colours, sizes and fonts that the views have in common. The picture is to be the
// brightest and most colourful thing on the screen, so nearly all else is neutral grey.
namespace Look {

// Backgrounds, from dark to light.
inline constexpr QColor edge{0x26, 0x26, 0x26};    // window edges, slider grooves, behind curves
inline constexpr QColor line{0x2A, 0x2A, 0x2A};    // separators, outlines, fields and lists
inline constexpr QColor panel{0x33, 0x33, 0x33};   // windows, bars, palettes, menus
inline constexpr QColor canvas{0x40, 0x40, 0x40};  // behind pictures and thumbnails
inline constexpr QColor raised{0x48, 0x48, 0x48};  // buttons
inline constexpr QColor hover{0x52, 0x52, 0x52};   // the same under the pointer
inline constexpr QColor pressed{0x5C, 0x5C, 0x5C}; // pressed or ticked; selected rows and text

inline constexpr QColor text{0xE4, 0xE4, 0xE4};
inline constexpr QColor quietText{0xA6, 0xA6, 0xA6};
inline constexpr QColor quietTextOnCanvas{0xC0, 0xC0, 0xC0};
inline constexpr QColor disabledText{0x70, 0x70, 0x70};

// Around thumbnails: 1 wide when selected, 6 wide when current.
inline constexpr QColor selectionFrame{0xC0, 0xC0, 0xC0};
// The focus, the filled part of sliders, and the point of a tone curve under the pointer.
inline constexpr QColor accent{0x8F, 0xA9, 0xC4};

// Over pictures, to compare lines with.
inline constexpr QColor gridLine{0x80, 0x80, 0x80};

// Icons only; the text beside them stays text.
inline constexpr QColor warning{0xD9, 0xA4, 0x41};
inline constexpr QColor error{0xD0, 0x60, 0x5E};

inline constexpr QColor redLabel{0xD9, 0x53, 0x4F};
inline constexpr QColor greenLabel{0x5F, 0xAE, 0x5F};
inline constexpr QColor blueLabel{0x4E, 0x86, 0xD9};
inline constexpr QColor star{0xE8, 0xC2, 0x5A};

// The letters of the channels on buttons.
inline constexpr QColor redLetter{0xDB, 0x8F, 0x8C};
inline constexpr QColor greenLetter{0x97, 0xC1, 0x97};
inline constexpr QColor blueLetter{0x8F, 0xB0, 0xE0};

// Sizes in logical pixels. Distances are mostly 4, 8, 12 or 16.
inline constexpr int corner = 3;
inline constexpr int controlHeight = 22;
inline constexpr int iconSize = 16;
inline constexpr int iconButtonSize = 24;
inline constexpr int listRowHeight = 22;
inline constexpr int scrollBarWidth = 12;
inline constexpr int dialogMargin = 12;
inline constexpr int dialogSpacing = 8;
inline constexpr int dialogButtonWidth = 80; // at least

inline constexpr int menuBarHeight = 24;
inline constexpr int toolBarHeight = 40;
inline constexpr int infoBarHeight = 30; // filter bar and information bar
inline constexpr int tabBarHeight = 28;  // of the documents

inline constexpr int paletteWidth = 325; // the column with its scroll bar
inline constexpr int paletteHeaderHeight = 25;
inline constexpr int paletteRowHeight = 24;
inline constexpr int paletteLabelHeight = 16;
inline constexpr int paletteRowSpacing = 4;
inline constexpr int paletteMargin = 8; // beside the rows and below the last one

inline constexpr int textPixels = 12;
inline constexpr int captionPixels = 11; // captions in the grid
inline constexpr int titlePixels = 13;   // titles of palettes and groups

QFont GetTextFont();
// Also for the one sentence that matters in an empty view or a message.
QFont GetTitleFont();
// Like texts, in medium weight: for headings within a palette.
QFont GetStrongFont();
QFont GetCaptionFont();

QPalette GetPalette();
// For widgets that lie on the canvas. Their quiet texts are lighter there.
QPalette GetCanvasPalette();

// Gives the application its style, palette and font, and keeps them when the desktop's theme changes.
// Called once, before the first widget.
void SetUp(QApplication& application);

} // namespace Look
