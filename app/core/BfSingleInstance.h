#pragma once

#include <atomic>

// The base of a class of which the program has one object. It remembers that object while it lives, so
// that everyone finds it who sees the class; tests make only those they need.
template <class T>
class BfSingleInstance
{
public:
    static T* GetInstance() { return static_cast<T*>(s_instance.load()); } // null when there is none

protected:
    BfSingleInstance() { s_instance = this; }
    ~BfSingleInstance() { s_instance = nullptr; }
    BfSingleInstance(const BfSingleInstance&) = delete;
    BfSingleInstance& operator=(const BfSingleInstance&) = delete;

private:
    static inline std::atomic<BfSingleInstance*> s_instance = nullptr;
};
