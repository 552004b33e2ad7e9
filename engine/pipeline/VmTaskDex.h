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

    // Fails when the camera's data has no weights for the luminance.
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

protected:
    VmTaskDex(const VmTransaction* transaction, VmStageId id, int reduction)
        : VmTask(transaction, id), m_reduction(reduction)
    {
    }

private:
    // Returns where the first pixel of the tile's planes lies in the cropped picture. At reduced sizes, the
    // result is off by a few pixels. `rect` is the tile's workRect after this stage.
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
