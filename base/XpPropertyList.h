#pragma once

#include "XpIniDict.h"

#include <string>

enum class XpPropertyListKeys
{
    Paths, // "a/b" is the entry b of the dictionary a, which stands before it
    Plain,
};

// Reads an XML property list from the file's position on. The files travel between users, so entities
// and deep nesting are refused. What is no property list with a dictionary gives XpErrIniLoad, a disk that
// fails the file's own error, both with an empty root; a key whose parent is missing ends the reading, and
// what came before it stays. A number out of range counts as missing.
XpResult XpReadPropertyList(XpAbstractFile& file, XpPropertyListKeys keys, XpIniDict& root);
// The same from a file on the disk. Pipes and devices can't be read: it might never end.
XpResult XpReadPropertyList(const XpString& path, XpPropertyListKeys keys, XpIniDict& root);

std::string XpWritePropertyList(const XpIniDict& root);
