#include "XpSerialize.h"

#include "XpIniDict.h"

namespace {

template <class Value>
bool Write(XpIniElement* parent, const XpString& key, XpIniNodeType type, Value value)
{
    return parent->AddElement(key, type) == XpOK && (*parent)[key]->SetValue(value) == XpOK;
}

template <class Value>
bool Read(const XpIniElement* parent, const XpString& key, Value* value)
{
    const XpIniElement* element = (*parent)[key];
    Value found;
    if (!element || element->GetValue(&found) != XpOK)
        return false;
    *value = found;
    return true;
}

} // namespace

XpResult XpSerialize::LoadFromFile(const XpString& path)
{
    XpIniDict root;
    const XpResult result = root.LoadFromFile(path);
    return result == XpOK ? Load(&root) : result;
}

XpResult XpSerialize::SaveToFile(const XpString& path)
{
    XpIniDict root;
    const XpResult result = Save(&root);
    return result == XpOK ? root.SaveToFile(path) : result;
}

XpIniElement* XpSerialize::AddDict(XpIniElement* parent, const XpString& key)
{
    (void)parent->AddElement(key, XpIniNodeDict);
    XpIniElement* entry = (*parent)[key];
    return entry && entry->GetIniNodeType() == XpIniNodeDict ? entry : nullptr;
}

bool XpSerialize::WriteInt(XpIniElement* parent, const XpString& key, int value)
{
    return Write(parent, key, XpIniNodeInt, int64_t{value});
}

bool XpSerialize::WriteString(XpIniElement* parent, const XpString& key, const XpString& value)
{
    return Write(parent, key, XpIniNodeString, value.c_str());
}

bool XpSerialize::WritePoint(XpIniElement* parent, const XpString& key, const double (&point)[2])
{
    if (parent->AddElement(key, XpIniNodeDict) != XpOK)
        return false;
    XpIniElement* entry = (*parent)[key];
    return Write(entry, "X", XpIniNodeReal, point[0]) && Write(entry, "Y", XpIniNodeReal, point[1]);
}

bool XpSerialize::ReadInt(const XpIniElement* parent, const XpString& key, xpint32* value)
{
    return Read(parent, key, value);
}

bool XpSerialize::ReadString(const XpIniElement* parent, const XpString& key, XpString* value)
{
    return Read(parent, key, value);
}

bool XpSerialize::ReadPoint(const XpIniElement* parent, const XpString& key, double (&point)[2])
{
    const XpIniElement* entry = (*parent)[key];
    return entry && entry->GetIniNodeType() == XpIniNodeDict && Read(entry, "X", &point[0]) &&
           Read(entry, "Y", &point[1]);
}

bool XpSerialize::UpdateInt(const XpIniElement* parent, const XpString& key, xpint32* value)
{
    return !(*parent)[key] || ReadInt(parent, key, value);
}

bool XpSerialize::UpdateString(const XpIniElement* parent, const XpString& key, XpString* value)
{
    return !(*parent)[key] || ReadString(parent, key, value);
}
