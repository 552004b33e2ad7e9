#pragma once

#include <string_view>

// The program's version, as the user sees it and as it stands in the raw files that are saved.
inline constexpr char bfVersion[] = "4.2";
inline constexpr char bfRawFileSoftware[] = "Luvara Ver. 4.2";
static_assert(std::string_view(bfRawFileSoftware).ends_with(bfVersion));
