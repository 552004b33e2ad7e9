#pragma once

#include <atomic>

// The base of a class of which the program has one object. All code that knows the class can get that object
// from it, as long as the object lives. Tests make only the objects that they need.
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
