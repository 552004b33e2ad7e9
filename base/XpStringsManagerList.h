#pragma once

#include "XpStringsManager.h"

// Several tables, asked in turn until one has a text. They belong to someone else.
class XpStringsManagerList
{
public:
    void Add(const XpStringsManager* manager) { m_managers.push_back(manager); }

    bool Exists(const char* path) const { return !GetString(path).IsEmpty(); }
    XpString GetString(const char* path) const
    {
        return GetFirst([=](const XpStringsManager& manager) { return manager.GetString(path); });
    }
    XpString GetString(const char* section, const char* key) const
    {
        return GetFirst([=](const XpStringsManager& manager) { return manager.GetString(section, key); });
    }

private:
    XpString GetFirst(const auto& lookUp) const
    {
        for (const XpStringsManager* manager : m_managers) {
            if (XpString text = lookUp(*manager); !text.IsEmpty())
                return text;
        }
        return {};
    }

    std::vector<const XpStringsManager*> m_managers;
};
