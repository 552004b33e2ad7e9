#pragma once

#include "XpColorSpace.h"
#include "XpString.h"

#include <memory>
#include <span>

// A colour profile as Little CMS understands it: empty when it understands nothing. Copies share it.
class XpColorProfile
{
public:
    XpColorProfile() = default;
    explicit XpColorProfile(std::span<const char> bytes);
    explicit XpColorProfile(const XpString& path);
    // Unknown ones count as sRGB.
    explicit XpColorProfile(XpColorSpace colorSpace);

    explicit operator bool() const { return m_handle != nullptr; }
    // The space that has these colours, whatever the profile is called; unknown when none has. Pictures in
    // grey or in inks are read as sRGB, so that this is the answer for their profiles.
    XpColorSpace FindColorSpace() const;
    void* GetHandle() const { return m_handle.get(); }

private:
    explicit XpColorProfile(void* handle);

    std::shared_ptr<void> m_handle;
};
