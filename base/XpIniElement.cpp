#include "XpIniElement.h"

#include "XpIniArray.h"
#include "XpIniDict.h"
#include "XpIniValues.h"

XpIniElement* XpIniElement::Find(std::string_view path) const
{
    const size_t slash = path.find('/');
    XpIniElement* child = GetChild(path.substr(0, slash));
    return slash == path.npos || !child ? child : child->Find(path.substr(slash + 1));
}

XpResult XpIniElement::RemoveElement(const XpString& path)
{
    if (!IsContainer())
        return XpErrIniWrongType;
    const xpint32 slash = path.Find('/');
    if (slash < 0)
        return RemoveChild(path.GetView());
    XpIniElement* child = GetChild(path.GetView().substr(0, slash));
    return child ? child->RemoveElement(path.c_str() + slash + 1) : XpErrIniNotFound;
}

XpResult XpIniElement::AddElement(int, XpIniNodeType, uint64_t)
{
    return XpErrIniWrongType;
}

XpResult XpIniElement::AddElement(const XpString& path, XpIniNodeType type, uint64_t initial)
{
    if (!IsContainer())
        return XpErrIniWrongType;
    const xpint32 slash = path.Find('/');
    if (slash < 0)
        return AddChild(path.GetView(), type, initial);
    XpIniElement* child = GetChild(path.GetView().substr(0, slash));
    return child ? child->AddElement(path.c_str() + slash + 1, type, initial) : XpErrIniNotFound;
}

std::unique_ptr<XpIniElement> XpIniElement::Create(XpIniNodeType type, uint64_t initial)
{
    switch (type) {
    case XpIniNodeBool:
        return std::make_unique<XpIniBool>(uint32_t(initial) != 0);
    case XpIniNodeInt:
        return std::make_unique<XpIniInt>(int64_t(initial));
    case XpIniNodeReal:
        return std::make_unique<XpIniReal>();
    case XpIniNodeString:
        return std::make_unique<XpIniString>(reinterpret_cast<const char*>(initial));
    case XpIniNodeMemChunk:
        return std::make_unique<XpIniMemChunk>();
    case XpIniNodeDate:
        return std::make_unique<XpIniDate>();
    case XpIniNodeArray:
        return std::make_unique<XpIniArray>();
    case XpIniNodeDict:
        return std::make_unique<XpIniDict>();
    }
    return nullptr;
}
