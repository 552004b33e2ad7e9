#pragma once

#include "XpSharedPtr.h"

#include <utility>

// The root of what travels through the program behind a shared pointer: documents, commands,
// notifications and what these carry.
class BfObject
{
public:
    BfObject() = default;
    virtual ~BfObject() = default;
    BfObject(const BfObject&) = delete;
    BfObject& operator=(const BfObject&) = delete;
};

// One value that a notification carries. Receivers read it with BfNotification::GetValueOf.
template <class T>
class BfData : public BfObject
{
public:
    explicit BfData(T value) : m_value(std::move(value)) {}

    const T& GetValue() const { return m_value; }

private:
    const T m_value;
};

template <class T>
XpSharedPtr<BfObject> BfMakeData(T value)
{
    return std::make_shared<BfData<T>>(std::move(value));
}
