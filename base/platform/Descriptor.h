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
    // Gives the descriptor to the caller, who has to close it.
    int Release() { return std::exchange(m_descriptor, -1); }
    // False when the system reports that data written before got lost.
    bool Close()
    {
        const int descriptor = Release();
        return descriptor < 0 || close(descriptor) == 0;
    }

private:
    int m_descriptor;
};
