#pragma once

#include "XpString.h"

class QWidget;

// Lets the user choose a file of development settings, beginning in the folder where users keep them; with
// `save` a new one, or one to be replaced. `name` is the first proposal for its name. True, and the path is
// set, when the user has confirmed.
bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent = nullptr);
