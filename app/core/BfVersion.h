#pragma once

// Of the program, as the user sees it.
inline constexpr char bfVersion[] = "4.2";
// As raw files name the program that has saved them.
inline constexpr char bfRawFileSoftware[] = "Luvara Ver. 4.2";
