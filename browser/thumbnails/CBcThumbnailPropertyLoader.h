#pragma once

#include "BcThumbnailItem.h"
#include "BfUIPlug.h"

// Fills the items of a folder from what is remembered of them, from the label file and from their own files,
// on all processors. The browser owns it. Any thread may call the methods, which return at once unless they
// say otherwise.
//
// A run begins with BF_NOTIFY_BROWSER_PROPERTIES_LOAD_STARTED to the grid, and
// BF_NOTIFY_BROWSER_ITEM_PROPERTIES_LOADED without an item. That follows again for each item, in the order of
// the folder. At the end come BF_NOTIFY_BROWSER_PROPERTIES_LOAD_FINISHED to the grid and
// BF_NOTIFY_BROWSER_MODEL_LENS_UPDATED, also when it was stopped, unless another run has begun.
class CBcThumbnailPropertyLoader
{
public:
    // The plug leads to the grid.
    explicit CBcThumbnailPropertyLoader(const BfUIPlug& plug) : m_plug(plug) {}

    // The items are those of the content's pictures.
    void Request(XpSharedPtr<const BcFolderContent> content, BcThumbnailItems items);
    void Stop() { m_runs.Stop(); }

    // Reads the file of an item on the calling thread: all of it, or only what the file tells of the picture.
    static void LoadItem(BcThumbnailItem& item);
    static void LoadItemProperties(BcThumbnailItem& item);

    // The cameras and lenses of the folder's pictures, in the order in which they were met.
    std::vector<XpString> GetModelNames() const;
    std::vector<XpString> GetLensNames() const;
    void ClearModelLensLists();
    void AddModelLens(const BcThumbnailItem& item);

private:
    const BfUIPlug& m_plug;
    mutable std::mutex m_nameMutex; // guards the names
    std::vector<XpString> m_modelNames;
    std::vector<XpString> m_lensNames;
    BcLatestJob m_runs; // goes first
};
