#pragma once

// Lets the core use the desktop's clipboard (XpPasteboard.h). Called once, at the start.
void InstallSettingsClipboard();

// Whether there are settings to paste. Changes with QClipboard::dataChanged.
bool HasCopiedSettings();
