#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <memory>

enum XpRegistryAccess : int
{
    XpRegistryRead = 1,
    XpRegistryWrite = 2,
};

// What a dialog remembers between runs: values by name, under a key such as "4.0/Print". Closing or
// destroying a writable key writes the values out. One thread at a time.
class XpRegistry
{
public:
    // Null for an empty path, a hive other than 0 and 1, or without any access. Both hives are the same.
    static std::unique_ptr<XpRegistry> Open(const XpString& keyPath, int hive, int flags);
    // Null when the parent is missing or closed. Without any access in `flags`, the parent's is taken.
    static std::unique_ptr<XpRegistry> OpenSubKey(const XpRegistry* parent, const XpString& name, int flags);

    XpRegistry() = default;
    ~XpRegistry() { (void)Close(); }
    XpRegistry(const XpRegistry&) = delete;
    XpRegistry& operator=(const XpRegistry&) = delete;

    XpResult Close(); // XpErrGeneric when it isn't open

    bool IsOpen() const { return !m_keyPath.IsEmpty(); }
    const XpString& GetKeyPath() const { return m_keyPath; }
    int GetHive() const { return m_hive; }
    int GetFlags() const { return m_flags; }

    bool Exists(const XpString& name) const;
    // The default when nothing is stored or the key isn't open for reading.
    bool GetBool(const XpString& name, bool defaultValue) const;
    int GetInt(const XpString& name, int defaultValue) const;
    XpString GetString(const XpString& name, const XpString& defaultValue) const;

    // XpErrGeneric when the key isn't open for writing.
    XpResult SetBool(const XpString& name, bool value);
    XpResult SetInt(const XpString& name, int value);
    XpResult SetString(const XpString& name, const XpString& value);

private:
    bool Allows(XpRegistryAccess access) const { return IsOpen() && (m_flags & access); }
    XpString GetKey(const XpString& name) const;

    XpString m_keyPath;
    int m_hive = 0;
    int m_flags = XpRegistryRead;
};
