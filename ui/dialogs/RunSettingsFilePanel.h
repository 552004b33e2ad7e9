#pragma once

#include "XpString.h"

class QWidget;

// Lets the user choose a file of development settings: one to read or, with `save`, one to write, for which
// `name` is proposed. Sets the path and returns true, unless the user cancels.
bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent = nullptr);
