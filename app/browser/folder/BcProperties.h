#pragma once

#include "XpString.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

// What is shown of a picture: a few texts, each with its name. "Rating" is the number of stars from
// BcLabelInfo::ReadStars; empty when the file has no place for them. "Change time" isn't shown: it is that of
// the file before it was read, by the clock of its disk or server. Large folders have many of these objects,
// so each is a vector, which is smaller than a map.
class BcProperties
{
public:
    static constexpr const char* names[] = {
        "File name",        "File type", "Image size",    "Date taken", "Date modified",
        "Model Name",       "Lens Name", "Shutter Speed", "Aperture",   "Exposure bias",
        "ISO speed rating", "Rating",    "Change time"};
    // One of these names, and its text.
    using Property = std::pair<std::string_view, XpString>;

    BcProperties() = default;
    BcProperties(std::initializer_list<Property> properties) : m_properties(properties) {}

    void Reserve(size_t count) { m_properties.reserve(count); }
    void Add(std::string_view name, const XpString& text) { m_properties.emplace_back(name, text); }

    bool empty() const { return m_properties.empty(); }
    auto begin() const { return m_properties.begin(); }
    auto end() const { return m_properties.end(); }
    auto find(std::string_view name) const { return std::ranges::find(m_properties, name, &Property::first); }

private:
    std::vector<Property> m_properties;
};
