#pragma once

#include "XpString.h"

#include <cstdint>
#include <string>

// The first bytes of a small file, at most as many as given; empty when it can't be read.
std::string XpReadTextFile(const XpString& path, int64_t mostBytes);
