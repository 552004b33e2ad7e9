#pragma once

#include "XpIniDict.h"

// A table of the texts that users see. It's loaded once from a property list, and then only read, from any
// thread.
//
// A text that begins with "::/" stands for the one at the path that follows, one that begins with "::"
// for another key of the same dictionary. Whatever is missing gives the empty text.
class XpStringsManager
{
public:
    virtual ~XpStringsManager() = default;

    XpResult LoadFromFile(const char* path) { return m_table.LoadFromFile(path); }

    bool Exists(const char* path) const { return m_table.Find(path) != nullptr; }
    // If the path leads to a dictionary, returns its entry "Name".
    XpString GetString(const char* path) const;
    // For a key that the section doesn't have, returns the section's entry "Other".
    XpString GetString(const char* section, const char* key) const;

private:
    XpIniDict m_table;
};
