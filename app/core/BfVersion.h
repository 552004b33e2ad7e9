#pragma once

#include <string_view>

// Of the program, as the user sees it and as the raw files name it that it saves.
inline constexpr char bfVersion[] = "4.2";
inline constexpr char bfRawFileSoftware[] = "Luvara Ver. 4.2";
static_assert(std::string_view(bfRawFileSoftware).ends_with(bfVersion));
