#pragma once

#include "XpIniDict.h"

#include <mutex>
#include <set>

// What the program remembers between runs: values under flat keys, in one file of the user's. From any
// thread.
class XpUserDefaults
{
public:
    explicit XpUserDefaults(const XpString& path);

    // The program's own, in its preference folder.
    static XpUserDefaults& GetStandard();

    // False, and the value stays, when there is nothing. Any value reads as a number.
    bool Exists(const XpString& key) const;
    bool Get(const XpString& key, int* value) const;
    bool Get(const XpString& key, XpString* value) const;

    void SetBool(const XpString& key, bool value) { Set(key, XpIniNodeBool, value); }
    void SetInt(const XpString& key, int value) { Set(key, XpIniNodeInt, uint64_t(int64_t{value})); }
    void SetString(const XpString& key, const XpString& value)
    {
        Set(key, XpIniNodeString, reinterpret_cast<uintptr_t>(value.c_str()));
    }

    // Writes what this process has changed into the file, which other running copies of the program
    // change too, and takes over what they have changed.
    XpResult Synchronize();

private:
    void Set(const XpString& key, XpIniNodeType type, uint64_t value);

    const XpString m_path;
    mutable std::mutex m_mutex; // guards what follows
    std::unique_ptr<XpIniDict> m_values;
    std::set<XpString> m_changed; // since the file was written
};
