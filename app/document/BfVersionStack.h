#pragma once

#include "BfVersionData.h"

#include <map>
#include <mutex>

class BfDocSummary;

// The development versions of one raw file, in the order of their ids. It belongs to the tab, so that
// versions outlive the document. Version 0 is the picture as it was shot.
//
// Any thread may call the methods, which return shared pointers: a leaf lock guards the list. Changes that
// belong together need the document's write lock all the same.
class BfVersionStack
{
public:
    static constexpr int mostVersions = 10; // with the one as shot; users can't add more

    BfVersionStack() = default;
    // Shares the versions.
    BfVersionStack(const BfVersionStack& other);
    BfVersionStack& operator=(const BfVersionStack&) = delete;

    void SetOwner(const BfDocSummary* owner) { m_owner = owner; }
    bool IsSupported() const; // for raw files
    static xpint32 AsShotVersionId() { return 0; }

    unsigned GetCount() const;
    // The ids of the version that the file names as its current one, and of the one that the palettes change.
    // There may be no versions with these ids.
    xpint32 GetCurrentId() const;
    void SetCurrentId(xpint32 id);
    xpint32 GetEditedId() const;
    void SetEditedId(xpint32 id);

    XpSharedPtr<BfVersionData> Find(xpint32 id) const; // empty when there is none
    XpSharedPtr<BfVersionData> GetAt(unsigned index) const;
    // -1 when there is none.
    xpint32 GetIdAt(unsigned index) const;
    xpint32 IndexOf(xpint32 id) const;

    void Erase(xpint32 id);
    // Adds a copy of the source and returns its id. With `newId` it is a new version, dated now, with an id
    // above all others. Otherwise it keeps the source's id and date: a deleted version comes back.
    xpint32 Insert(const BfVersionData& source, bool newId);

    // Takes over the versions of an opened file, in place of all that were there. Null empties the stack.
    void LoadFromFile(quor_velmic::IVmImage* image);

private:
    const BfDocSummary* m_owner = nullptr;

    mutable std::mutex m_lock; // guards what follows
    std::map<xpint32, XpSharedPtr<BfVersionData>> m_versions;
    xpint32 m_currentId = 0;
    xpint32 m_editedId = 0;
};
