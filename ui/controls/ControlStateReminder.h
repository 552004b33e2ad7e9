#pragma once

#include "XpString.h"

class RadioGroup;
class QWidget;

// Remembers the state of single controls between runs, so that a dialog opens with the choices made last
// time. A control is known by the title of its window, its class and its place: in another place it starts
// afresh. Menu buttons are remembered by the chosen text, buttons by their tick, fields by their text, groups
// of radio buttons by the chosen id. Other controls are neither stored nor loaded.
class ControlStateReminder
{
public:
    static void _store(const QWidget* control);
    static void _store(const RadioGroup* group);
    // Nothing changes when nothing is stored.
    static void _load(QWidget* control);
    static void _load(RadioGroup* group);

    static XpString _craeteUniqueName(const QWidget* control);
    static XpString _craeteUniqueName(const RadioGroup* group);
};
