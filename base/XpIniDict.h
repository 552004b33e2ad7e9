#pragma once

#include "XpIniElement.h"

#include <map>
#include <vector>

class XpAbstractFile;

// The node of a settings tree that holds others under keys, and the root of every tree. Trees are
// stored as XML property lists; reals then keep single precision and dates whole seconds.
class XpIniDict : public XpIniElement
{
public:
    using XpIniElement::RemoveElement;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeDict; }
    int GetSize() const override { return int(m_elements.size()); }

    std::vector<XpString> GetKeys() const; // in the order of their bytes
    void RemoveAll() { m_elements.clear(); }

    // A load empties the dictionary first. XpErrIniLoad means that the file is damaged: it holds no whole
    // property list. After any other error but XpErrFileNotFound, the file may hold good settings that
    // couldn't be read now, and must not be replaced. A key "a/b" becomes the entry b of the dictionary a.
    XpResult LoadFromFile(const char* path) override;
    XpResult LoadFromData(XpAbstractFile& data);
    // XpErrGeneric, and the content stays, when the clipboard holds nothing of the type.
    XpResult PasteFromPasteboard(const XpString& type);

    // Replaces the file in one step, as XpWriteWholeFile does. XpErrIni when that failed although the path
    // can be written.
    XpResult SaveToFile(const char* path) const override;
    // Saves to a path whose loading has returned XpErrIniLoad. The damaged file is kept beside the new one,
    // with ".damaged" added to its name.
    XpResult SaveOverDamagedFile(const char* path) const;
    XpResult SaveToData(XpAbstractFile& data) const;
    XpResult CopyToPasteboard(const XpString& type) const;

    // One entry by its whole key, which may hold "/".
    XpIniElement* GetChild(std::string_view key) const override;
    XpResult AddChild(std::string_view key, XpIniNodeType type, uint64_t initial) override;
    XpResult RemoveChild(std::string_view key) override;
    // Moves an entry here, in place of one with the same key.
    void TakeChild(const XpString& key, XpIniDict& from);
    // Gives an entry another key, in place of the one that has it.
    void RenameChild(std::string_view key, const XpString& newKey);

private:
    struct KeyOrder
    {
        using is_transparent = void;
        static std::string_view View(const XpString& key) { return key.GetView(); }
        static std::string_view View(std::string_view key) { return key; }
        bool operator()(const auto& a, const auto& b) const { return View(a) < View(b); }
    };

    std::map<XpString, std::unique_ptr<XpIniElement>, KeyOrder> m_elements;
};
