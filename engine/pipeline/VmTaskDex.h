#pragma once

#include "VmTask.h"

#include "VmRectT.h"

namespace quor_velmic {

// Evens out the light: brightens what lies in shadow and tames what lies in bright light, but keeps the
// contrast of the details. What this development asks for stands in VmParameter::dexParam.
class VmTaskDex : public VmTask
{
public:
    explicit VmTaskDex(const VmTransaction* transaction) : VmTaskDex(transaction, VmStageId::Dex, 1) {}

    // 1 when the camera's data doesn't tell how to compare pixels.
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

protected:
    VmTaskDex(const VmTransaction* transaction, VmStageId id, int reduction)
        : VmTask(transaction, id), m_reduction(reduction)
    {
    }

private:
    // Where the first pixel of the tile's planes lies in the cropped picture. `rect` is what will be left.
    virtual VmPointT<int> GetOrigin(const VmTile& tile, const VmRenderRequest& request,
                                    const VmRectT<int>& rect) const;

    const int m_reduction; // how many pixels of the sensor one pixel stands for, along each side
};

class VmTaskDexHalf : public VmTaskDex
{
public:
    explicit VmTaskDexHalf(const VmTransaction* transaction) : VmTaskDex(transaction, VmStageId::DexHalf, 2)
    {
    }

private:
    VmPointT<int> GetOrigin(const VmTile& tile, const VmRenderRequest& request,
                            const VmRectT<int>& rect) const override;
};

class VmTaskDexRough : public VmTaskDex
{
public:
    explicit VmTaskDexRough(const VmTransaction* transaction) : VmTaskDex(transaction, VmStageId::DexRough, 8)
    {
    }

private:
    VmPointT<int> GetOrigin(const VmTile& tile, const VmRenderRequest& request,
                            const VmRectT<int>& rect) const override;
};

} // namespace quor_velmic
