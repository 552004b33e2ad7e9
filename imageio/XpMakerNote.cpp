#include "XpMakerNote.h"

#include "XpTiffTagManager.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t dateOffset = 6;
constexpr size_t dateLength = 20;
constexpr size_t sizeOffset = 26;

} // namespace

void UpdateMakerNoteDate(XpTiffTagManager* tags, const XpString& date)
{
    bool matches = false;
    if (!tags || !tags->MakerDateMatchesDateTime(&matches) || !matches)
        return;
    XpTiffTagData* record = tags->GetMakerNoteIFD()->FindTag(tagMakerDate);
    if (!record || record->GetRawDataSize() < 72)
        return;
    char text[dateLength] = {};
    std::memcpy(text, date.GetBuffer(), std::min<size_t>(date.GetLength(), dateLength - 1));
    std::memcpy(record->GetRawData() + dateOffset, text, dateLength);
}

bool MakerTag1003MatchesSize(const XpSize& size, const XpTiffTagManager& tags)
{
    const XpTiffTagData* record = tags.GetMakerTag1003();
    if (!record)
        return false;
    const auto values = record->GetValues<uint32_t>();
    if (values.size() < 8)
        return false;
    const auto width = uint32_t(size.w);
    const auto height = uint32_t(size.h);
    return values[1] == width && values[2] == height && values[4] < width && values[6] <= width &&
           values[5] < height && values[7] <= height;
}

bool IsFirstGeneration(std::string_view software)
{
    return software.starts_with("KPRX-B200 v");
}

XpSize GetPictureSizeOfModel(const XpString& model)
{
    static constexpr std::pair<const char*, XpSize> cameras[] = {
        {"KPC-T410", {3264, 2448}},
        {"KPC-M2", {3072, 2304}},
        {"KPC-L5", {3888, 2592}},
        {"KPRX-B200", {3872, 2592}},
    };
    for (const auto& [name, size] : cameras) {
        if (model.CompareNoCase(name) == 0)
            return size;
    }
    return {};
}

bool MakerTag3000MatchesSize(const XpSize& size, const XpTiffTagData& tag)
{
    if (tag.GetRawDataSize() < int64_t{sizeOffset} + 4)
        return true;
    const unsigned char* bytes = tag.GetRawData();
    const bool isBigEndian = bytes[0] == 'M' && bytes[1] == 'M';
    const auto number = [&](size_t place) {
        return isBigEndian ? bytes[place] << 8 | bytes[place + 1] : bytes[place + 1] << 8 | bytes[place];
    };
    const XpSize stored{number(sizeOffset), number(sizeOffset + 2)};
    // Width and height are halves of one number, so that little-endian cameras store the height first.
    return stored == size || (!isBigEndian && stored == XpSize{size.h, size.w});
}
