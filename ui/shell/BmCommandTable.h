#pragma once

#include "BmCommand.h"

#include <span>

class QMenu;
class QString;

enum BmLayouts : int
{
    BmThumbnails = 1,
    BmLightbox = 2,
    BmBrowser = BmThumbnails | BmLightbox,
    BmEdit = 4,
    BmAll = BmBrowser | BmEdit,
};

// One row of the table that describes every command of the program. Its order is that of the menus.
struct BmCommandRow
{
    enum Kind
    {
        Command,
        Submenu, // the rows up to its End are its entries
        Menu,    // the same, in the menu bar
        End,
        Line,
    };

    BmCommand command = {};
    const char* text = nullptr;      // its key in Strings.xml
    const char* icon = nullptr;      // of Icons.h
    const char* shortcuts = nullptr; // with blanks between them
    int layouts = BmAll;             // where it is available

    bool (*isEnabled)() = nullptr; // without it always
    // The commands of a group share these two and differ by their value.
    void (*run)(int value) = nullptr;
    bool (*isTicked)(int value) = nullptr; // without it never
    int value = 0;

    Kind kind = Command;
    QString (*getText)() = nullptr; // for a text that changes
    void (*fill)(QMenu*) = nullptr; // for a submenu whose entries are known when it opens
};

// What does one thing in the browser and another in the edit layout has two rows. It stands in the menus
// once, so the second row has no text, and shortcuts only when they are others.
std::span<const BmCommandRow> BmGetCommandTable();
