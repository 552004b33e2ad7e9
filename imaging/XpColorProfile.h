#pragma once

#include "XpColorSpace.h"
#include "XpString.h"

#include <memory>
#include <span>

// A colour profile that Little CMS has opened; empty when it couldn't. Copies share it.
class XpColorProfile
{
public:
    XpColorProfile() = default;
    explicit XpColorProfile(std::span<const char> bytes);
    explicit XpColorProfile(const XpString& path);
    // Unknown ones count as sRGB.
    explicit XpColorProfile(XpColorSpace colorSpace);

    explicit operator bool() const { return m_handle != nullptr; }
    // Returns the colour space with the same colours as the profile, whatever the profile is called, or
    // XpColorSpaceUnknown. Profiles of grey and of inks give sRGB, because their pictures are converted to
    // that when they are read.
    XpColorSpace FindColorSpace() const;
    void* GetHandle() const { return m_handle.get(); }

private:
    explicit XpColorProfile(void* handle);

    std::shared_ptr<void> m_handle;
};
