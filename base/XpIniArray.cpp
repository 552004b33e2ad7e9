#include "XpIniArray.h"

#include <cstdlib>
#include <string>

namespace {

int ReadIndex(std::string_view text)
{
    return std::atoi(std::string(text).c_str());
}

} // namespace

XpIniElement* XpIniArray::operator[](int index) const
{
    return index >= 0 && index < GetSize() ? m_elements[index].get() : nullptr;
}

XpResult XpIniArray::RemoveElement(int index)
{
    if (index < 0 || index >= GetSize())
        return XpErrIniNotFound;
    m_elements.erase(m_elements.begin() + index);
    return XpOK;
}

XpResult XpIniArray::AddElement(int index, XpIniNodeType type, uint64_t initial)
{
    if (index < -1 || index > GetSize())
        return XpErrIniNotFound;
    std::unique_ptr<XpIniElement> element = Create(type, initial);
    if (!element)
        return XpErrIniBadNodeType;
    m_elements.insert(index == -1 ? m_elements.end() : m_elements.begin() + index, std::move(element));
    return XpOK;
}

XpIniElement* XpIniArray::GetChild(std::string_view index) const
{
    return (*this)[ReadIndex(index)];
}

XpResult XpIniArray::AddChild(std::string_view index, XpIniNodeType type, uint64_t initial)
{
    return AddElement(ReadIndex(index), type, initial);
}

XpResult XpIniArray::RemoveChild(std::string_view index)
{
    return RemoveElement(ReadIndex(index));
}
