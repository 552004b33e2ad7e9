#pragma once

#include <unistd.h>
#include <utility>

// Closes an open file or folder of the system at the end of a scope.
class Descriptor
{
public:
    explicit Descriptor(int descriptor) : m_descriptor(descriptor) {}
    ~Descriptor() { (void)Close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    operator int() const { return m_descriptor; }
    bool IsOpen() const { return m_descriptor >= 0; }
    // Whoever takes it closes it.
    int Release() { return std::exchange(m_descriptor, -1); }
    // False when data that were written before did not reach the disk.
    bool Close()
    {
        const int descriptor = Release();
        return descriptor < 0 || close(descriptor) == 0;
    }

private:
    int m_descriptor;
};
