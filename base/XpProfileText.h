#pragma once

#include "XpString.h"

// What the reader of colour profiles needs to show a profile's name.

// Two letters and a zero: the language of the user interface.
void XpGetUILanguageCode(char (&code)[3]);
// Up to the first zero character; empty when the bytes are no such text.
XpString XpUTF16LEToUTF8(const void* bytes, int32_t length);
