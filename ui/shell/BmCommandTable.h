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

// One row of the table that describes the menus and their commands, in the order of the menus.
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
    const char* icon = nullptr;      // its name for Icons::Get
    const char* shortcuts = nullptr; // with blanks between them
    int layouts = BmAll;             // where it is available

    bool (*isEnabled)() = nullptr; // null: always
    // The commands of a group, such as those that give one to five stars, share these and differ by `value`.
    void (*run)(int value) = nullptr;
    bool (*isTicked)(int value) = nullptr; // null: never
    int value = 0;

    Kind kind = Command;
    QString (*getText)() = nullptr; // for a text that changes
    void (*fill)(QMenu*) = nullptr; // for a submenu whose entries are known when it opens
};

// A command that works differently in the browser and in the edit layout has two rows, but one menu entry. So
// its second row has no text, and shortcuts only if they are others.
std::span<const BmCommandRow> BmGetCommandTable();
