#pragma once

#include "VmError.h"
#include "VmHandle.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

namespace quor_velmic {

class VmTask;

// One request on its way through the engine: its own copy of the settings, its stages and its tiles. It
// knows how the work is done; VmTransactionManager decides who does it and when. Setup runs before
// anybody else knows the transaction. Then Prepare runs once, and after it Develop, for several tiles at
// the same time. Destruction touches neither the image nor the callback: both may be gone by then.
class VmTransaction
{
public:
    // The request must have settings.
    VmTransaction(const VmRenderRequest& request, VmHandle handle);
    ~VmTransaction();
    VmTransaction(const VmTransaction&) = delete;
    VmTransaction& operator=(const VmTransaction&) = delete;

    // Chooses the stages and cuts the tiles.
    [[nodiscard]] error Setup();
    void SetStages(std::vector<std::unique_ptr<VmTask>> stages);
    void MakeTile(const VmRectT<int>& target);
    // Tiles of 512 x 512 pixels, those nearest to the request's focus first.
    void MakeGrid(VmSizeT<int> size);

    VmHandle GetHandle() const { return m_handle; }
    VmRenderMode GetMode() const { return m_request.GetMode(); }
    size_t GetStageCount() const { return m_stages.size(); }
    size_t GetTileCount() const { return m_tiles.size(); }

    void Cancel() { m_cancelled = true; }
    bool IsCancelled() const { return m_cancelled.load(std::memory_order_relaxed); }

    // Makes the tables that all tiles share. False when no tile can be developed.
    bool Prepare();
    // Runs a tile's next stage. If it works by rows, the stages right after it that do so, too, run with it.
    // Returns the stage after them; after the last stage, the tile has been delivered.
    size_t Develop(size_t tile, size_t stage);

private:
    void MakeRawTiles();
    std::vector<std::unique_ptr<VmTask>>::const_iterator FindEndOfRun(size_t first) const;
    void Deliver(VmTile& tile);
    void ReportProgress(double fraction);
    void ReportError(error code);

    const VmHandle m_handle;
    VmUserParameter m_settings;
    VmRenderRequest m_request;
    std::unique_ptr<VmParameter> m_parameter; // null for JPEG and TIFF
    std::vector<std::unique_ptr<VmTask>> m_stages;
    std::vector<VmTile> m_tiles;
    std::atomic<bool> m_cancelled = false;
    std::atomic<size_t> m_finishedSteps = 0; // pairs of tile and stage
    std::atomic<size_t> m_reportedTiles = 0;
};

} // namespace quor_velmic
