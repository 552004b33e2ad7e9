#include "BfVersionStack.h"

#include "BfDocSummary.h"
#include "IVmImage.h"

#include <iterator>

BfVersionStack::BfVersionStack(const BfVersionStack& other) : m_owner(other.m_owner)
{
    const std::lock_guard guard(other.m_lock);
    m_versions = other.m_versions;
    m_currentId = other.m_currentId;
    m_editedId = other.m_editedId;
}

bool BfVersionStack::IsSupported() const
{
    return m_owner && m_owner->m_fileKind == BF_FILE_KIND_RAW;
}

unsigned BfVersionStack::GetCount() const
{
    const std::lock_guard guard(m_lock);
    return unsigned(m_versions.size());
}

xpint32 BfVersionStack::GetCurrentId() const
{
    const std::lock_guard guard(m_lock);
    return m_currentId;
}

void BfVersionStack::SetCurrentId(xpint32 id)
{
    const std::lock_guard guard(m_lock);
    m_currentId = id;
}

xpint32 BfVersionStack::GetEditedId() const
{
    const std::lock_guard guard(m_lock);
    return m_editedId;
}

void BfVersionStack::SetEditedId(xpint32 id)
{
    const std::lock_guard guard(m_lock);
    m_editedId = id;
}

XpSharedPtr<BfVersionData> BfVersionStack::Find(xpint32 id) const
{
    const std::lock_guard guard(m_lock);
    const auto found = m_versions.find(id);
    return found == m_versions.end() ? nullptr : found->second;
}

XpSharedPtr<BfVersionData> BfVersionStack::GetAt(unsigned index) const
{
    const std::lock_guard guard(m_lock);
    return index < m_versions.size() ? std::next(m_versions.begin(), index)->second : nullptr;
}

xpint32 BfVersionStack::GetIdAt(unsigned index) const
{
    const auto version = GetAt(index);
    return version ? version->GetId() : -1;
}

xpint32 BfVersionStack::IndexOf(xpint32 id) const
{
    const std::lock_guard guard(m_lock);
    const auto found = m_versions.find(id);
    return found == m_versions.end() ? -1 : xpint32(std::distance(m_versions.begin(), found));
}

void BfVersionStack::Erase(xpint32 id)
{
    const std::lock_guard guard(m_lock);
    m_versions.erase(id);
}

xpint32 BfVersionStack::Insert(const BfVersionData& source, bool newId)
{
    const auto copy = source.Clone();
    if (newId)
        copy->SetModified(XpDateTime::GetCurrentTime());
    const std::lock_guard guard(m_lock);
    if (newId)
        copy->m_id = m_versions.empty() ? 0 : m_versions.rbegin()->first + 1;
    m_versions[copy->m_id] = copy;
    return copy->m_id;
}

void BfVersionStack::LoadFromFile(quor_velmic::IVmImage* image)
{
    decltype(m_versions) versions;
    for (int id = 0; image && id < image->GetVersionCount(); ++id) {
        const auto version = std::make_shared<BfVersionData>();
        version->Set(*image, id);
        versions[id] = version;
    }
    const std::lock_guard guard(m_lock);
    m_versions.swap(versions);
    m_currentId = m_editedId = image ? image->GetCurrentVersion() : 0;
}
