#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

// An open file whose bytes lie in memory, as long as the object lives.
class MemoryFile
{
public:
    explicit MemoryFile(std::vector<uint8_t> bytes)
        : m_bytes(std::move(bytes)), m_file(fmemopen(m_bytes.data(), m_bytes.size(), "rb"), &fclose)
    {
    }
    FILE* Get() const { return m_file.get(); }

private:
    std::vector<uint8_t> m_bytes;
    std::unique_ptr<FILE, int (*)(FILE*)> m_file;
};
