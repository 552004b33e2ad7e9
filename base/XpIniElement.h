#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <memory>
#include <string_view>

class XpDateTime;
class XpMemoryFile;

enum XpIniNodeType : int
{
    XpIniNodeBool,
    XpIniNodeInt,
    XpIniNodeReal,
    XpIniNodeString,
    XpIniNodeMemChunk,
    XpIniNodeDate,
    XpIniNodeArray,
    XpIniNodeDict,
};

// A node of a settings tree: one value, or an array or dictionary that owns further nodes. The root is
// an XpIniDict. A node that doesn't know an operation answers XpErrIniWrongType and changes nothing.
//
// A path names a descendant by keys and array indices with "/" between them. A pointer to a node holds
// until the node or one above it is removed. Trees have no lock: several threads may read one at once
// while nobody changes it.
class XpIniElement
{
public:
    virtual ~XpIniElement() = default;
    XpIniElement(const XpIniElement&) = delete;
    XpIniElement& operator=(const XpIniElement&) = delete;

    virtual XpIniNodeType GetIniNodeType() const = 0;
    virtual int GetSize() const { return 0; } // direct children

    // Null when there is none.
    virtual XpIniElement* operator[](int) const { return nullptr; }
    XpIniElement* operator[](const XpString& path) const { return Find(path.GetView()); }
    XpIniElement* Find(std::string_view path) const;

    virtual XpResult RemoveElement(int) { return XpErrIniWrongType; }
    XpResult RemoveElement(const XpString& path);

    // `initial` is the first value of a Bool or Int. For a String, it's the address of a C string, or 0. An
    // index of -1 appends. The parent must exist, the new key must not.
    virtual XpResult AddElement(int index, XpIniNodeType type, uint64_t initial = 0);
    XpResult AddElement(const XpString& path, XpIniNodeType type, uint64_t initial = 0);

    virtual XpResult LoadFromFile(const char*) { return XpErrIniWrongType; }
    virtual XpResult SaveToFile(const char*) const { return XpErrIniWrongType; }

    virtual XpResult GetValue(bool*) const { return XpErrIniWrongType; }
    // Answers XpErrIniOverflow, and stores the low half, when an integer needs more than 32 bits.
    virtual XpResult GetValue(xpint32*) const { return XpErrIniWrongType; }
    virtual XpResult GetValue(int64_t*) const { return XpErrIniWrongType; }
    virtual XpResult GetValue(double*) const { return XpErrIniWrongType; }
    virtual XpResult GetValue(XpString*) const { return XpErrIniWrongType; }
    virtual XpResult GetValue(XpDateTime*) const { return XpErrIniWrongType; }
    virtual XpResult GetValue(XpMemoryFile*) const { return XpErrIniWrongType; }

    // A Bool, a date and a block of bytes are set through their own classes only.
    virtual XpResult SetValue(int64_t) { return XpErrIniWrongType; }
    virtual XpResult SetValue(double) { return XpErrIniWrongType; }
    virtual XpResult SetValue(const char*) { return XpErrIniWrongType; }
    XpResult SetValue(xpint32 value) { return SetValue(int64_t{value}); }
    XpResult SetValue(const XpDateTime&) { return XpErrIniWrongType; }
    XpResult SetValue(XpMemoryFile&) { return XpErrIniWrongType; }

protected:
    XpIniElement() = default;

    // Null for a type that doesn't exist.
    static std::unique_ptr<XpIniElement> Create(XpIniNodeType type, uint64_t initial);

private:
    bool IsContainer() const { return GetIniNodeType() >= XpIniNodeArray; }

    // Find, AddElement and RemoveElement for a single component of a path. Only containers have children.
    virtual XpIniElement* GetChild(std::string_view) const { return nullptr; }
    virtual XpResult AddChild(std::string_view, XpIniNodeType, uint64_t) { return XpErrIniWrongType; }
    virtual XpResult RemoveChild(std::string_view) { return XpErrIniWrongType; }
};
