#pragma once

// Of the program: shown to the user, and written into the raw files that it saves.
inline constexpr char bfVersion[] = "4.2";
