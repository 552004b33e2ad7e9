#pragma once

#include "XpString.h"

// What the reader of colour profiles needs to show a profile's name.

// Two letters and a zero: the language of the user interface.
void XpGetUILanguageCode(char (&code)[3]);
// Converts a text up to its first zero character. Returns an empty text when the bytes aren't valid UTF-16.
XpString XpUTF16LEToUTF8(const void* bytes, int32_t length);
