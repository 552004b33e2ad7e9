// Reads the input as a file of development settings, and develops a picture with them. Such files travel
// between users. Start it with some that the program has saved.

#include "BfDevelopmentParameters.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "RawFile.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"
#include "XpIniDict.h"
#include "XpMemoryFile.h"

#include <cstdlib>

namespace {

using namespace quor_velmic;

std::unique_ptr<IVmImage> OpenPicture()
{
    RawFileOptions options = MakeVariedOptions(64, 48);
    options.formatVersion = 0x3230;
    RawFile raw(options);
    raw.AddStyle("Sepia");
    raw.AddWhiteBalancePresets();
    raw.AddRangeAdjustment(RangeAdjustment::Automatic);
    raw.AddLens({});
    const MemoryFile file(raw.Bytes());
    std::unique_ptr<IVmImage> image;
    if (InitializeEngine(1) || OpenImage(image, file.Get(), VmImageTypePNX) || image->Load(file.Get()))
        std::abort();
    return image;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    static const std::unique_ptr<IVmImage> image = OpenPicture();
    XpMemoryFile file;
    (void)file.Write(bytes, int64_t(size));
    XpIniDict root;
    BfDevelopmentParameters settings;
    if (root.LoadFromData(file) != XpOK || settings.LoadWithoutMessage(&root) != XpOK)
        return 0;
    (void)settings.GetWhiteBalanceText();
    (void)settings.GetColorModeText();
    (void)settings.GetKVDText();
    (void)settings.GetHueTurnBlockText();
    (void)settings.GetNRText();
    (void)settings.FormatNrGain();
    (void)settings.FormatKVDAnkle();
    (void)settings.FormatCentralRadius();

    VmRenderRequest request;
    request.image = image.get();
    request.parameter = settings.GetUserParameter();
    for (const auto mode : {VmRenderModeRough, VmRenderModeHalf, VmRenderModeFull}) {
        request.requestWord = VmImageTypePNX | mode;
        VmHandle handle = 0;
        if (StartRendering(&request, &handle) == VmErrorNone)
            WaitRendering(handle);
    }
    return 0;
}
