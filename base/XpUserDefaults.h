#pragma once

#include "XpIniDict.h"

#include <mutex>
#include <set>

// What the program remembers between runs: values under flat keys, in one file of the user. Any thread may
// call the methods.
class XpUserDefaults
{
public:
    explicit XpUserDefaults(const XpString& path);

    // The program's own, in its preference folder.
    static XpUserDefaults& GetStandard();

    // Get returns false, and leaves the value as it was, when nothing is stored. Any stored value can be read
    // as a number, but a number can't be read as a text.
    bool Exists(const XpString& key) const;
    bool Get(const XpString& key, int* value) const;
    bool Get(const XpString& key, XpString* value) const;

    void SetBool(const XpString& key, bool value) { Set(key, XpIniNodeBool, value); }
    void SetInt(const XpString& key, int value) { Set(key, XpIniNodeInt, uint64_t(int64_t{value})); }
    void SetString(const XpString& key, const XpString& value)
    {
        Set(key, XpIniNodeString, reinterpret_cast<uintptr_t>(value.c_str()));
    }

    // If this process has changed anything, writes that into the file, and takes over what other running
    // copies of the program have changed there.
    XpResult Synchronize();

private:
    void Set(const XpString& key, XpIniNodeType type, uint64_t value);

    const XpString m_path;
    mutable std::mutex m_mutex; // guards what follows
    std::unique_ptr<XpIniDict> m_values;
    std::set<XpString> m_changed; // since the file was written
};
