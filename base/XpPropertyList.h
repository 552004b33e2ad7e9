#pragma once

#include "XpIniDict.h"

#include <string>

enum class XpPropertyListKeys
{
    Paths, // "a/b" is the entry b of the dictionary a, which stands before it
    Plain,
};

// Reads an XML property list from the file's position on. The files travel between users, so declared
// entities and deep nesting are refused. Returns XpErrIniLoad when there is no property list with a
// dictionary, and the file's own error when the disk fails; the root is empty then. A key whose parent is
// missing ends the reading, but what came before it stays. A number out of range is left out, or becomes a
// text in a list.
XpResult XpReadPropertyList(XpAbstractFile& file, XpPropertyListKeys keys, XpIniDict& root);
// The same from a file on the disk. If that can't be opened, the root stays as it was. Pipes and devices are
// refused, because reading them might never end.
XpResult XpReadPropertyList(const XpString& path, XpPropertyListKeys keys, XpIniDict& root);

std::string XpWritePropertyList(const XpIniDict& root);
