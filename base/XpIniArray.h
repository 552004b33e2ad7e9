#pragma once

#include "XpIniElement.h"

#include <vector>

// The node of a settings tree that holds others in a row. As a component of a path, an index that is no
// number reads as 0.
class XpIniArray : public XpIniElement
{
public:
    using XpIniElement::operator[];
    using XpIniElement::AddElement;
    using XpIniElement::RemoveElement;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeArray; }
    int GetSize() const override { return int(m_elements.size()); }
    XpIniElement* operator[](int index) const override;
    XpResult RemoveElement(int index) override;
    XpResult AddElement(int index, XpIniNodeType type, uint64_t initial = 0) override;

private:
    XpIniElement* GetChild(std::string_view index) const override;
    XpResult AddChild(std::string_view index, XpIniNodeType type, uint64_t initial) override;
    XpResult RemoveChild(std::string_view index) override;

    std::vector<std::unique_ptr<XpIniElement>> m_elements;
};
