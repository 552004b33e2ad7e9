// Reads the input as a JPEG, TIFF or raw file, or as a colour profile: its first byte chooses which.

#include "ScratchFolder.h"
#include "XpIccProfile.h"
#include "XpImageIo.h"
#include "XpImageProperty.h"
#include "XpMemoryFile.h"

#include <cstddef>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0)
        return 0;
    static const ScratchFolder folder;
    static const char* const names[] = {"a.jpg", "a.tif", "a.kt2", "a.pnx", "a.icc"};
    const size_t kind = data[0] % std::size(names);
    const std::string_view content(reinterpret_cast<const char*>(data + 1), size - 1);
    if (kind == 4) {
        std::string bytes(content);
        XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
        icc_profile profile;
        static_cast<void>(profile.Read(&file));
        return 0;
    }
    const XpString path = folder.Write(names[kind], content);
    XpImageProperty property;
    static_cast<void>(property.Open(path));
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    static_cast<void>(codec->GetTiffTagManager(path));
    static_cast<void>(codec->GetICCProfile(path));
    static_cast<void>(codec->LoadThumbnail(path));
    static_cast<void>(codec->LoadScaled(path, {160, 120}, nullptr, true, true));
    return 0;
}
