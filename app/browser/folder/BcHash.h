#pragma once

#include <cstdint>
#include <string_view>

// A quick hash, the same on every computer. It is no protection from forged bytes.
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
