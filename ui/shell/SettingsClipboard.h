#pragma once

// Lets the core use the desktop's clipboard (XpPasteboard.h). Once, when the application is there.
void InstallSettingsClipboard();

// Whether there are settings to paste. Changes with QClipboard::dataChanged.
bool HasCopiedSettings();
