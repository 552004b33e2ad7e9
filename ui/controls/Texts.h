#pragma once

#include "XpString.h"

#include <QString>

QString ToQString(const XpString& text);
XpString ToXpString(const QString& text);

// A text that users see, by its key in Strings.xml ("Strings/Cancel"). The second form is for sections with
// an entry "Other".
QString GetText(const char* key);
QString GetText(const char* section, int key);

// Whether a message is the text of that key, with whatever name in it.
bool IsTextOf(const char* key, const XpString& message);
