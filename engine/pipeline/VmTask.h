#pragma once

#include "VmError.h"
#include "VmStage.h"

#include <memory>
#include <span>

namespace quor_velmic {

class VmParameter;
class VmRowTask;
class VmTile;
class VmTransaction;
struct VmRenderRequest;

// A stage of the pipeline. A transaction has one object of each of its stages and runs it on all its
// tiles, several at the same time: a stage keeps nothing about a tile. Planes that it needs are there when it
// is called.
class VmTask
{
public:
    // Without a transaction a stage works alone, for tests and benchmarks.
    VmTask(const VmTransaction* transaction, VmStageId id);
    virtual ~VmTask() = default;
    VmTask(const VmTask&) = delete;
    VmTask& operator=(const VmTask&) = delete;

    VmStageId GetStageId() const { return m_stage.id; }
    // Returns this stage if it works by rows, or null if it needs the whole tile.
    virtual const VmRowTask* GetRowTask() const { return nullptr; }
    int GetMargin() const { return m_stage.margin; }
    // The margins of all stages after this one.
    int GetDownstreamMargin() const { return m_downstreamMargin; }
    void SetDownstreamMargin(int margin) { m_downstreamMargin = margin; }

    // Called once for each request, before its first tile: what is the same for all tiles is worked out
    // here and only read afterwards. `parameter` is null for JPEG and TIFF.
    [[nodiscard]] virtual error Prepare(const VmRenderRequest& request, const VmParameter* parameter);

    // Processes the tile and takes the margin off its workRect, as pixels there lack neighbours. After a
    // failure the tile has its old planes, maybe with some changed samples, and goes on to the next stage.
    [[nodiscard]] virtual error Execute(VmTile* tile, const VmRenderRequest* request) = 0;

    // Runs one stage, or several consecutive ones that work by rows: then a few rows at a time go through all
    // of these, while they are in the cache. Returns VmErrorNoPlanes when the tile lacks the planes for it.
    [[nodiscard]] static error Run(std::span<const std::unique_ptr<VmTask>> stages, VmTile* tile,
                                   const VmRenderRequest* request);

    // Long stages ask this between rows and then end early.
    bool IsCancelled() const;

protected:
    int GetLeftFormat() const { return m_stage.leaves; }

private:
    const VmTransaction* const m_transaction;
    const VmStage& m_stage;
    int m_downstreamMargin = 0;
};

// A stage that computes each pixel in place, without its neighbours: any rows in any order.
class VmRowTask : public VmTask
{
public:
    using VmTask::VmTask;

    const VmRowTask* GetRowTask() const final { return this; }
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) final;

    // Processes the rows top..bottom of the tile's planes, over the columns of its workRect.
    virtual void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const = 0;
};

} // namespace quor_velmic
