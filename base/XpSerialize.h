#pragma once

#include "XpIniElement.h"

// The base of records that store themselves in a settings tree: Save adds one dictionary named after the
// record to the node and writes its keys there, Load reads them again. A key that exists is never
// overwritten, so every save begins with a new tree.
class XpSerialize
{
public:
    virtual ~XpSerialize() = default;

    virtual XpResult Load(XpIniElement* parent) = 0;
    virtual XpResult Save(XpIniElement* parent) = 0;

    // The record as the content of a file. One that can't be saved leaves the file as it was.
    virtual XpResult LoadFromFile(const XpString& path);
    virtual XpResult SaveToFile(const XpString& path);

protected:
    // Returns the dictionary with that key, and adds it when it is missing. Null when there can't be one.
    static XpIniElement* AddDict(XpIniElement* parent, const XpString& key);

    // False when the key exists already or the parent takes none. Booleans are stored as 0 or 1.
    static bool WriteInt(XpIniElement* parent, const XpString& key, int value);
    static bool WriteString(XpIniElement* parent, const XpString& key, const XpString& value);
    static bool WritePoint(XpIniElement* parent, const XpString& key, const double (&point)[2]);

    // False when there is no value of this kind; an integer or text then stays as it was.
    static bool ReadInt(const XpIniElement* parent, const XpString& key, xpint32* value);
    static bool ReadString(const XpIniElement* parent, const XpString& key, XpString* value);
    static bool ReadPoint(const XpIniElement* parent, const XpString& key, double (&point)[2]);

    // The same for settings that files of older versions don't have: a missing one leaves the value as it was
    // and returns true.
    static bool UpdateInt(const XpIniElement* parent, const XpString& key, xpint32* value);
    static bool UpdateString(const XpIniElement* parent, const XpString& key, XpString* value);
};
