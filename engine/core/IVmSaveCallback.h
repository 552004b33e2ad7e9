#pragma once

namespace quor_velmic {

class IVmSaveCallback
{
public:
    virtual ~IVmSaveCallback() = default;
    // `fraction` is 0 to 1. False stops the save.
    virtual bool OnProgressSaving(double fraction) = 0;
};

} // namespace quor_velmic
