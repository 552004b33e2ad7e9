#pragma once

// Development settings between pictures and files. In the browser they come from the current picture and go
// into the selected raw files, in the edit layout it is the open document.
namespace SettingsCommands {

bool CanCopy();
void Copy(int);
bool CanApply();
bool CanPaste();
void Paste(int);
void ApplyFile(int);
void SaveFile(int); // of the open document
void ShowFile(int);

} // namespace SettingsCommands
