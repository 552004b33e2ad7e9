#include "XpRegistry.h"

#include "XpPathText.h"
#include "XpUserDefaults.h"

std::unique_ptr<XpRegistry> XpRegistry::Open(const XpString& keyPath, int hive, int flags)
{
    if (keyPath.IsEmpty() || (hive != 0 && hive != 1) || !(flags & (XpRegistryRead | XpRegistryWrite)))
        return nullptr;
    auto registry = std::make_unique<XpRegistry>();
    registry->m_keyPath = keyPath;
    registry->m_hive = hive;
    registry->m_flags = flags;
    return registry;
}

std::unique_ptr<XpRegistry> XpRegistry::OpenSubKey(const XpRegistry* parent, const XpString& name, int flags)
{
    if (!parent || !parent->IsOpen())
        return nullptr;
    const bool hasAccess = flags & (XpRegistryRead | XpRegistryWrite);
    return Open(parent->m_keyPath + "/" + name, parent->m_hive, hasAccess ? flags : parent->m_flags);
}

XpResult XpRegistry::Close()
{
    if (!IsOpen())
        return XpErrGeneric;
    if (m_flags & XpRegistryWrite)
        (void)XpUserDefaults::GetStandard().Synchronize(); // after an error, the next key tries again
    m_keyPath = "";
    m_hive = 0;
    m_flags = XpRegistryRead;
    return XpOK;
}

XpString XpRegistry::GetKey(const XpString& name) const
{
    return XpJoinPath(m_keyPath, name);
}

bool XpRegistry::Exists(const XpString& name) const
{
    return IsOpen() && XpUserDefaults::GetStandard().Exists(GetKey(name));
}

bool XpRegistry::GetBool(const XpString& name, bool defaultValue) const
{
    return GetInt(name, defaultValue) != 0;
}

int XpRegistry::GetInt(const XpString& name, int defaultValue) const
{
    int value = defaultValue;
    if (Allows(XpRegistryRead))
        XpUserDefaults::GetStandard().Get(GetKey(name), &value);
    return value;
}

XpString XpRegistry::GetString(const XpString& name, const XpString& defaultValue) const
{
    XpString value = defaultValue;
    if (Allows(XpRegistryRead))
        XpUserDefaults::GetStandard().Get(GetKey(name), &value);
    return value;
}

XpResult XpRegistry::SetBool(const XpString& name, bool value)
{
    if (!Allows(XpRegistryWrite))
        return XpErrGeneric;
    XpUserDefaults::GetStandard().SetBool(GetKey(name), value);
    return XpOK;
}

XpResult XpRegistry::SetInt(const XpString& name, int value)
{
    if (!Allows(XpRegistryWrite))
        return XpErrGeneric;
    XpUserDefaults::GetStandard().SetInt(GetKey(name), value);
    return XpOK;
}

XpResult XpRegistry::SetString(const XpString& name, const XpString& value)
{
    if (!Allows(XpRegistryWrite))
        return XpErrGeneric;
    XpUserDefaults::GetStandard().SetString(GetKey(name), value);
    return XpOK;
}
