#pragma once

#include "XpString.h"

#include <cstdint>
#include <string>

// The first bytes of a file, at most as many as given; empty when it can't be read. For small files that
// other programs write.
std::string XpReadTextFile(const XpString& path, int64_t mostBytes);
