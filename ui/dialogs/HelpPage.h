#pragma once

// Opens the program's help in the desktop's browser.
void ShowHelpPage();
