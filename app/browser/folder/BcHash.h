#pragma once

#include <cstdint>
#include <string_view>

// Of bytes that nobody forges. The same on every computer.
class BcHash
{
public:
    void Add(std::string_view bytes)
    {
        for (const char byte : bytes)
            m_value = (m_value ^ uint8_t(byte)) * 1099511628211U;
    }
    unsigned long long Get() const { return m_value; }

private:
    uint64_t m_value = 14695981039346656037U;
};
