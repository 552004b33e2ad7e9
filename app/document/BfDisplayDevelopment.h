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

    // Begins with a rough picture of a raw file, and then with the full one, in the middle of what is
    // visible. False when the engine refuses the full one. The display shows the rough one if the user wants
    // that, and if it is not enlarged so much that it would hide the sharp one that is there; histogram,
    // navigator and versions live on it in any case.
    [[nodiscard]] bool Start();
    // Of the rough and the full picture, which may end in any order.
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
    // The tile arrives all the same, and the user sees it.
    void OnErrorRendering(quor_velmic::VmHandle, uint32_t, quor_velmic::error) override {}

    quor_velmic::VmPointT<int> GetFocus() const;
    static bool IsRoughPictureOffered(); // by the preferences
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
    // The tiles stay out of sight until the rough picture is there, or old and new parts would stand side by
    // side.
    std::atomic<bool> m_isRoughAwaited = false;

    // For users who want to see finished pictures only: all tiles, until they are copied to the display.
    // Empty when each is shown at once.
    XpPixmapNSImageRGBA8 m_gathered;

    // The parts of the display, or of the gathered picture, that hold the full one. Several tiles are added
    // at the same time, guarded by the lock; whoever holds the display alone reads them without it.
    std::mutex m_lock;
    const XpSharedPtr<std::vector<XpRect>> m_finished = std::make_shared<std::vector<XpRect>>();

    BfEngineRequest m_rough;
    BfEngineRequest m_full;
};
