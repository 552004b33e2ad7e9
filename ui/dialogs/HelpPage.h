#pragma once

// Opens the program's help in the user's web browser.
void ShowHelpPage();
