#pragma once

// Commands that copy development settings between pictures and files. In the browser, they take them from the
// current picture and store them in the selected raw files; in the edit layout, they use the open document.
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
