#pragma once

#include "BfEngineRequest.h"
#include "IVmRendererCallback.h"
#include "VmRenderRequest.h"
#include "XpGeometry.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

class BfDocument;
class BfPixmap;
class BfVersionData;

namespace quor_velmic {
class IVmImage;
}

// One development of a document's picture for the display, until it is given up. Everything that the results
// depend on is taken from the document at the start, so that the engine's threads read nothing that changes.
class BfDisplayDevelopment : private quor_velmic::IVmRendererCallback
{
public:
    BfDisplayDevelopment(BfDocument& document, const XpSharedPtr<quor_velmic::IVmImage>& image);

    // Starts to develop the full picture, from the middle of what is visible; false when the engine refuses
    // it. Raw files also get a rough picture, mostly first, for histogram, navigator and version thumbnail.
    // The display shows it, too, if the preferences allow that, but not in place of a sharp picture that is
    // shown large.
    [[nodiscard]] bool Start();
    // The requests for the rough and the full picture, which may end in any order.
    std::array<quor_velmic::VmHandle, 2> GetHandles() const
    {
        return {m_rough.GetHandle(), m_full.GetHandle()};
    }

private:
    struct Result;

    void OnCompleteRendering(quor_velmic::VmHandle handle, uint32_t mode,
                             const quor_velmic::VmPlanarSet* planes,
                             const quor_velmic::VmRectT<int>* rectInSet,
                             const quor_velmic::VmRectT<int>* rectInImage) override;
    void OnProgressRendering(quor_velmic::VmHandle handle, uint32_t mode, double fraction) override;
    // Nothing is reported: what arrives is shown, and elsewhere the rough or the old picture stays.
    void OnErrorRendering(quor_velmic::VmHandle, uint32_t, quor_velmic::error) override {}

    quor_velmic::VmPointT<int> GetFocus() const;
    static bool IsRoughPictureOffered(); // whether the preferences ask for it
    bool IsRoughPictureWanted() const;
    void ShowRoughPicture(const Result& result);
    void ShowTile(const Result& result);
    void ShowGatheredPicture();
    void DropCoveredRoughPicture();
    void MakeSmallPicture() const;

    BfDocument& m_document;
    const XpSharedPtr<quor_velmic::IVmImage> m_image;
    const XpSharedPtr<BfPixmap> m_display;      // may be empty
    const XpSharedPtr<BfVersionData> m_version; // the one whose settings are developed; may be empty
    const int m_orientation;
    std::optional<XpRect> m_aspectRect;
    // While this is true, tiles are not shown yet: they would stand beside parts of the old picture, which
    // the rough one is about to replace.
    std::atomic<bool> m_isRoughAwaited = false;

    // The tiles for users who want to see finished pictures only; copied to the display at the end.
    // Empty when each tile is shown at once.
    XpPixmapNSImageRGBA8 m_gathered;

    // The parts of the display, or of m_gathered, to which tiles of the full picture have been copied.
    // Threads that add tiles take the lock; whoever holds the display alone reads the list without it.
    std::mutex m_lock;
    const XpSharedPtr<std::vector<XpRect>> m_finished = std::make_shared<std::vector<XpRect>>();

    BfEngineRequest m_rough;
    BfEngineRequest m_full;
};
