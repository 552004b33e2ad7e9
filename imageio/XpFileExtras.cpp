#include "XpFileExtras.h"

#include "XpJpegReader.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

constexpr uint16_t tagPhotometric = 262;
constexpr uint16_t tagExtraSamples = 338;
constexpr uint32_t inks = 5; // the value of tagPhotometric for CMYK
constexpr uint32_t mostSamples = 65535;

// Whether an editor's block has layers among its sections. Pictures without layers have such a block, too.
bool HasLayerSection(XpTiffWalker& walker, int64_t position, int64_t end)
{
    constexpr std::string_view title("Adobe Photoshop Document Data Block\0", 36);
    constexpr int64_t sectionHeader = 12;
    std::array<char, title.size()> start{};
    if (!walker.ReadAt(position, start.data(), int64_t(start.size())) || !std::ranges::equal(start, title))
        return true; // of another editor
    for (position += int64_t(title.size()); position + sectionHeader <= end;) {
        std::array<char, 8> name{}; // the signature and the name, each backwards in little-endian files
        uint32_t length = 0;
        if (!walker.ReadAt(position, name.data(), int64_t(name.size())) ||
            !walker.ReadNumber(position + int64_t(name.size()), &length))
            return true;
        if (walker.GetOrder() == XpByteOrderLittleEndian) {
            std::reverse(name.begin(), name.begin() + 4);
            std::reverse(name.begin() + 4, name.end());
        }
        const std::string_view text(name.data(), name.size());
        const bool isLayers = text == "8BIMLayr" || text == "8BIMLr16" || text == "8BIMLr32";
        if (!text.starts_with("8BIM") || (isLayers && length > 0))
            return true;
        position += sectionHeader + (int64_t{length} + 3) / 4 * 4;
    }
    return false;
}

} // namespace

XpFileExtras XpFileExtras::Find(XpAbstractFile* file)
{
    XpFileExtras extras;
    XpTiffWalker walker(file, 0);
    if (walker.ReadHeader() != XpOK) {
        XpJpegReader reader(file);
        extras.hasInks = file->Seek(0) == XpOK && reader.ReadHeader() == XpOK && reader.IsInInks();
        return extras;
    }
    const int64_t picture = walker.FindPicture();
    XpTiffWalker::Entry entry;
    extras.hasInks =
        walker.Find(picture, {tagPhotometric, XpTiffTagShort}, &entry) && walker.ReadInteger(entry) == inks;
    if (walker.Find(picture, tagLayers, &entry) && entry.count > 4)
        extras.hasLayers =
            HasLayerSection(walker, walker.At(entry.value), walker.At(entry.value) + entry.count);
    if (walker.Find(picture, {tagExtraSamples, XpTiffTagShort, 1, mostSamples}, &entry)) {
        for (uint32_t i = 0; i < entry.count; ++i) {
            const bool isTransparency = walker.ReadInteger(entry, i) != 0;
            extras.hasTransparency |= isTransparency;
            extras.hasSelections |= !isTransparency;
        }
    }
    for (const int64_t ifd : walker.FindPages()) {
        extras.hasPages |= ifd != picture && walker.IsPage(ifd);
        extras.hasTransparency |= walker.IsMask(ifd);
    }
    return extras;
}
