#include "XpIniDict.h"

#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileTransfer.h"
#include "XpMemoryFile.h"
#include "XpPasteboard.h"
#include "XpPropertyList.h"
#include "XpTempFile.h"

namespace {

// Returns why the path can't be written, or XpErrIni if it can. An existing file keeps its content, a new one
// is removed again.
XpResult FindReasonOfFailure(const XpString& path)
{
    const bool existed = XpIsFile(path);
    XpFile file;
    XpResult result = file.Open(path, XpOpenUpdate);
    if (result != XpOK)
        return result;
    if (!existed)
        result = file.Write(" ", 1);
    const XpResult closed = file.Close();
    if (!existed)
        (void)XpUnlink(path);
    if (result == XpOK)
        result = closed;
    return result != XpOK ? result : XpErrIni;
}

} // namespace

std::vector<XpString> XpIniDict::GetKeys() const
{
    std::vector<XpString> keys;
    for (const auto& [key, element] : m_elements)
        keys.push_back(key);
    return keys;
}

XpIniElement* XpIniDict::GetChild(std::string_view key) const
{
    const auto found = m_elements.find(key);
    return found != m_elements.end() ? found->second.get() : nullptr;
}

XpResult XpIniDict::AddChild(std::string_view key, XpIniNodeType type, uint64_t initial)
{
    if (GetChild(key))
        return XpErrIniKeyExists;
    std::unique_ptr<XpIniElement> element = Create(type, initial);
    if (!element)
        return XpErrIniBadNodeType;
    m_elements.emplace(XpString(key), std::move(element));
    return XpOK;
}

XpResult XpIniDict::RemoveChild(std::string_view key)
{
    const auto found = m_elements.find(key);
    if (found == m_elements.end())
        return XpErrIniNotFound;
    m_elements.erase(found);
    return XpOK;
}

void XpIniDict::TakeChild(const XpString& key, XpIniDict& from)
{
    const auto found = from.m_elements.find(key);
    if (found == from.m_elements.end())
        return;
    m_elements.insert_or_assign(key, std::move(found->second));
    from.m_elements.erase(found);
}

void XpIniDict::RenameChild(std::string_view key, const XpString& newKey)
{
    const auto found = m_elements.find(key);
    if (found == m_elements.end() || found->first == newKey)
        return;
    std::unique_ptr<XpIniElement> element = std::move(found->second);
    m_elements.erase(found);
    m_elements.insert_or_assign(newKey, std::move(element));
}

XpResult XpIniDict::LoadFromFile(const char* path)
{
    constexpr int64_t largestFile = 1 << 20; // settings take some 10 KB, and may come from anybody
    RemoveAll();
    if (XpFile(XpString(path)).GetSize() > largestFile)
        return XpErrIniLoad;
    return XpReadPropertyList(XpString(path), XpPropertyListKeys::Paths, *this);
}

XpResult XpIniDict::LoadFromData(XpAbstractFile& data)
{
    const XpResult result = data.Seek(0);
    return result != XpOK ? result : XpReadPropertyList(data, XpPropertyListKeys::Paths, *this);
}

XpResult XpIniDict::PasteFromPasteboard(const XpString& type)
{
    XpMemoryFile data;
    return XpGetPasteboard().get(type, data) ? LoadFromData(data) : XpErrGeneric;
}

XpResult XpIniDict::SaveToFile(const char* path) const
{
    return XpWriteWholeFile(path, XpWritePropertyList(*this)) == XpOK ? XpOK : FindReasonOfFailure(path);
}

XpResult XpIniDict::SaveOverDamagedFile(const char* path) const
{
    const XpString copy = XpAddFreeEnding(path, ".damaged");
    XpResult result = XpCopyPath(path, copy);
    if (result != XpOK)
        return result;
    result = SaveToFile(path);
    if (result != XpOK)
        (void)XpUnlink(copy); // the damaged file is still in its place
    return result;
}

XpResult XpIniDict::SaveToData(XpAbstractFile& data) const
{
    const std::string content = XpWritePropertyList(*this);
    return data.Write(content.data(), int64_t(content.size()));
}

XpResult XpIniDict::CopyToPasteboard(const XpString& type) const
{
    XpMemoryFile data;
    const XpResult result = SaveToData(data);
    if (result == XpOK)
        XpGetPasteboard().put(type, data);
    return result;
}
