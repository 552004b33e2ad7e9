#include "PropertyTags.h"

#include "OldFormatProperties.h"
#include "TIFFTagParser.h"
#include "VmColorMode.h"

#include <algorithm>
#include <limits>
#include <span>
#include <variant>

namespace quor_velmic {
namespace {

using TIFFTagParser::TIFFIFD;

using Places = std::variant<std::span<bool>, std::span<uint8_t>, std::span<int16_t>, std::span<uint16_t>,
                            std::span<int32_t>>;

template <class T>
Places PlacesOf(T& member)
{
    if constexpr (requires { member.data(); })
        return std::span(member.data(), member.size());
    else
        return std::span(&member, 1);
}

template <auto member>
Places Whole(Property& record)
{
    return PlacesOf(record.*member);
}

template <auto member, size_t first, size_t count>
Places Part(Property& record)
{
    return std::span((record.*member).data() + first, count);
}

template <size_t slot>
Places Preset(Property& record)
{
    return PlacesOf(record.m_whiteBalancePresets[slot]);
}

constexpr int always = std::numeric_limits<int>::min();
constexpr int never = std::numeric_limits<int>::max();

// `tagCount` consecutive tags, and the elements of a record that they hold, divided evenly among them.
struct TagRow
{
    uint16_t tag;
    uint16_t tagCount;
    Places (*places)(Property&);
    int inMainSince; // the first format version whose private directory is asked for the tag
    int inModeSince; // the same for the directories of the picture styles
};

constexpr TagRow tagRows[] = {
    {0x7310, 1, Whole<&Property::m_levels7310>, always, never},
    {0x7311, 1, Whole<&Property::m_level7311>, always, never},
    {0x7312, 1, Whole<&Property::m_asShotGains>, always, 0x3210},
    {0x7313, 1, Whole<&Property::m_cameraGains>, always, 0x3210},
    {0x7314, 1, Whole<&Property::m_gains7314>, always, 0x3210},
    {0x7315, 1, Whole<&Property::m_gains7315>, always, 0x3210},
    {0x74A5, 1, Whole<&Property::m_tag74A5>, always, never},
    {0x74A6, 1, Whole<&Property::m_tag74A6>, always, never},
    {0x74C5, 1, Whole<&Property::m_tag74C5>, 0x3210, never},
    {0x7771, 1, Whole<&Property::m_styleValue>, never, never}, // the parser reads it
    {0x7800, 1, Whole<&Property::m_colorMatrix>, always, always},
    {0x7801, 1, Whole<&Property::m_tag7801>, always, always},
    {0x7802, 1, Whole<&Property::m_toneCurve1>, always, always},
    {0x7803, 1, Whole<&Property::m_toneCurve2>, always, always},
    {0x7804, 1, Whole<&Property::m_colorMatrixOffsets>, always, always},
    {0x7820, 1, Preset<0>, always, never},
    {0x7821, 1, Preset<1>, always, never},
    {0x7822, 1, Preset<2>, always, never},
    {0x7823, 1, Preset<3>, always, never},
    {0x7824, 1, Preset<11>, always, never},
    {0x7825, 1, Preset<4>, always, never},
    {0x7826, 1, Preset<5>, always, never},
    {0x7827, 1, Preset<6>, always, never},
    {0x7828, 1, Preset<7>, always, never},
    {0x7829, 1, Preset<8>, always, never},
    {0x782A, 1, Preset<15>, always, never},
    {0x782B, 1, Preset<13>, always, never},
    {0x782C, 1, Preset<10>, always, never},
    {0x782D, 1, Preset<9>, always, never},
    {0x7841, 1, Whole<&Property::m_lut7841>, always, never},
    {0x7842, 1, Whole<&Property::m_lut7842>, always, always},
    {0x7843, 1, Whole<&Property::m_lut7843>, always, always},
    {0x7844, 1, Whole<&Property::m_lut7844>, always, always},
    {0x7845, 1, Whole<&Property::m_lut7845>, always, always},
    {0x7846, 1, Whole<&Property::m_lut7846>, always, always},
    {0x7847, 1, Whole<&Property::m_lut7847>, always, never},
    {0x7848, 1, Whole<&Property::m_lut7848>, always, never},
    {0x7849, 1, Whole<&Property::m_lut7849>, always, always},
    {0x784A, 1, Whole<&Property::m_lut784A>, always, always},
    {0x784B, 1, Whole<&Property::m_lut784B>, always, always},
    {0x784C, 1, Whole<&Property::m_lut784C>, always, always},
    {0x784D, 1, Whole<&Property::m_lut784D>, always, always},
    {0x784E, 1, Whole<&Property::m_lut784E>, always, always},
    {0x784F, 1, Whole<&Property::m_lut76C3>, never, never}, // see ReadModeProperties
    {0x7850, 1, Whole<&Property::m_lutMode>, never, never},
    {0x7861, 1, Whole<&Property::m_ccomp7861>, always, never},
    {0x7862, 1, Whole<&Property::m_ccomp7862>, always, always},
    {0x7863, 1, Whole<&Property::m_ccomp7863>, always, always},
    {0x7864, 1, Whole<&Property::m_ccomp7864>, always, always},
    {0x7865, 1, Whole<&Property::m_ccomp7865>, always, always},
    {0x7866, 1, Whole<&Property::m_ccomp7866>, always, always},
    {0x7867, 1, Whole<&Property::m_ccomp7867>, always, never},
    {0x7868, 1, Whole<&Property::m_ccomp7868>, always, never},
    {0x7870, 2, Part<&Property::m_nrParam, 0, 2>, always, always},
    {0x787A, 2, Part<&Property::m_nrParam, 2, 2>, always, always},
    {0x787D, 1, Whole<&Property::m_flagHueTurnBlock>, always, never},
    {0x787E, 1, Whole<&Property::m_chromaSuppressLevel>, 0x3220, 0x3220},
    {0x787F, 1, Whole<&Property::m_chromaSuppressGain>, 0x3220, 0x3220},
    {0x7880, 1, Whole<&Property::m_chromaSuppress7880>, always, always},
    {0x7881, 1, Whole<&Property::m_chromaSuppress7881>, always, always},
    {0x7882, 8, Part<&Property::m_nrParam, 8, 8>, 0x3210, 0x3210},
    {0x788A, 1, Whole<&Property::m_nrCurve788A>, 0x3210, 0x3210},
    {0x788B, 1, Whole<&Property::m_nrCurve788B>, 0x3210, 0x3210},
    {0x788C, 1, Whole<&Property::m_nrCurve788C>, 0x3210, 0x3210},
    {0x788D, 4, Part<&Property::m_nrParam, 4, 4>, 0x3210, 0x3210},
    {0x78A0, 1, Whole<&Property::m_rawNrOn>, always, always},
    {0x78A1, 1, Whole<&Property::m_rawNrOn2>, always, always},
    {0x78B0, 13, Whole<&Property::m_tone78B0>, always, always},
    {0x78BD, 1, Whole<&Property::m_tone78BD>, always, always},
    {0x78BE, 1, Whole<&Property::m_tone78BE>, always, always},
    {0x78BF, 1, Whole<&Property::m_tone78BF>, always, always},
    {0x78C0, 18, Part<&Property::m_rawNrParam, 0, 18>, always, always},
    {0x78D2, 6, Part<&Property::m_rawNrParam, 26, 6>, always, always},
    {0x78D8, 8, Part<&Property::m_rawNrParam, 18, 8>, always, always},
    {0x78E1, 1, Whole<&Property::m_tag78E1>, always, never},
    {0x78EB, 1, Whole<&Property::m_tag78EB>, always, never},
    {0x78EC, 4, Whole<&Property::m_dex78EC>, 0x3210, never},
    {0x78F0, 1, Whole<&Property::m_dex78F0>, 0x3210, never},
    {0x78F1, 1, Whole<&Property::m_dex78F1>, 0x3210, never},
    {0x78F2, 1, Whole<&Property::m_dex78F2>, 0x3210, never},
    {0x78F3, 1, Whole<&Property::m_dex78F3>, 0x3210, never},
    {0x78F4, 1, Whole<&Property::m_dex78F4>, 0x3210, never},
    {0x78F5, 1, Whole<&Property::m_dex78F5>, 0x3210, never},
    {0x78F6, 1, Whole<&Property::m_dex78F6>, 0x3210, never},
    {0x78F7, 1, Whole<&Property::m_dex78F7>, 0x3210, never},
    {0x78F8, 1, Whole<&Property::m_dex78F8>, 0x3210, never},
    {0x78F9, 1, Whole<&Property::m_dex78F9>, 0x3210, never},
    {0x78FA, 1, Whole<&Property::m_dex78FA>, 0x3210, never},
    {0x78FB, 1, Whole<&Property::m_dex78FB>, 0x3210, never},
    {0x78FC, 1, Whole<&Property::m_dexGridSize>, 0x3210, never},
    {0x78FD, 1, Whole<&Property::m_dexGrid>, 0x3210, never},
    {0x78FE, 1, Whole<&Property::m_dex78FE>, 0x3210, never},
    {0x7901, 2, Whole<&Property::m_dex7901>, 0x3210, never},
    {0x7903, 1, Whole<&Property::m_dex7903>, 0x3210, never},
    {0x7908, 1, Whole<&Property::m_dex7908>, 0x3210, never},
    {0x7909, 18, Whole<&Property::m_dex7909>, 0x3210, never},
    {0x791B, 3, Whole<&Property::m_dex791B>, 0x3210, never},
    {0x791E, 3, Whole<&Property::m_dex791E>, 0x3210, never},
    {0x794A, 1, Whole<&Property::m_tag794A>, 0x3220, 0x3220},
    {0x794B, 1, Whole<&Property::m_tag794B>, 0x3220, 0x3220},
    {0x794C, 1, Whole<&Property::m_tag794C>, 0x3220, 0x3220},
    {0x794D, 1, Whole<&Property::m_tag794D>, 0x3220, 0x3220},
    {0x794E, 1, Whole<&Property::m_tag794E>, 0x3220, 0x3220},
    {0x794F, 1, Whole<&Property::m_tag794F>, 0x3220, 0x3220},
    {0x7950, 1, Whole<&Property::m_tag7950>, 0x3220, 0x3220},
    {0x7951, 1, Whole<&Property::m_tag7951>, 0x3220, 0x3220},
    {0x7952, 1, Whole<&Property::m_tag7952>, 0x3220, 0x3220},
    {0x7953, 1, Whole<&Property::m_tag7953>, 0x3220, 0x3220},
    {0x7954, 1, Whole<&Property::m_tag7954>, 0x3220, 0x3220},
    {0x7955, 1, Whole<&Property::m_tag7955>, 0x3220, 0x3220},
    {0x7956, 1, Whole<&Property::m_tag7956>, 0x3220, 0x3220},
    {0x7957, 1, Whole<&Property::m_tag7957>, 0x3220, 0x3220},
    {0x7958, 1, Whole<&Property::m_tag7958>, 0x3220, 0x3220},
    {0x7959, 1, Whole<&Property::m_tag7959>, 0x3220, 0x3220},
    {0x795A, 1, Whole<&Property::m_tag795A>, 0x3220, 0x3220},
    {0x795B, 1, Whole<&Property::m_tag795B>, 0x3220, 0x3220},
    {0x795C, 1, Whole<&Property::m_tag795C>, 0x3220, 0x3220},
    {0x795D, 1, Whole<&Property::m_tag795D>, 0x3220, 0x3220},
    {0x795E, 1, Whole<&Property::m_tag795E>, 0x3230, 0x3230},
    {0x797F, 1, Whole<&Property::m_tag797F>, always, never},
    {0x7981, 1, Whole<&Property::m_tag7981>, always, never},
};

// A missing tag sets a single value to 0. Elements of an array that the tag doesn't have stay as they are.
template <class T>
void ReadTag(const TIFFIFD& directory, uint16_t tag, std::span<T> places)
{
    const size_t count = places.size() == 1 ? 1 : std::min<size_t>(places.size(), directory.GetCount(tag));
    for (size_t i = 0; i < count; ++i)
        places[i] = static_cast<T>(directory.GetUnsigned(tag, static_cast<uint32_t>(i)));
}

void ReadTags(const TIFFIFD& directory, int TagRow::*since, int formatVersion, Property& record)
{
    for (const TagRow& row : tagRows) {
        if (formatVersion < row.*since)
            continue;
        std::visit(
            [&](auto places) {
                const size_t width = places.size() / row.tagCount;
                for (uint16_t i = 0; i < row.tagCount; ++i)
                    ReadTag(directory, row.tag + i, places.subspan(i * width, width));
            },
            row.places(record));
    }
    if (formatVersion < 0x3220) {
        record.m_chromaSuppressLevel.fill(static_cast<int16_t>(directory.GetUnsigned(0x787E)));
        record.m_chromaSuppressGain.fill(static_cast<int16_t>(directory.GetUnsigned(0x787F)));
    }
}

// 0x7982 holds n and the n samples for green. 0x7980 holds 2n, the samples for red and those for blue.
void ReadLens(const TIFFIFD& directory, Property& record)
{
    const auto n = static_cast<int16_t>(directory.GetUnsigned(0x7982));
    const auto both = static_cast<int16_t>(directory.GetUnsigned(0x7980));
    // One sample makes no curve.
    if (n < 2 || both / 2 != n)
        return;
    const auto read = [&](uint16_t tag, uint32_t first) {
        std::vector<int16_t> samples(n);
        for (int16_t i = 0; i < n; ++i)
            samples[i] = static_cast<int16_t>(directory.GetUnsigned(tag, first + i));
        return samples;
    };
    record.m_distortionCount = n;
    record.m_distortionA = read(0x7982, 1);
    record.m_distortionB = read(0x7980, 1);
    record.m_distortionC = read(0x7980, 1 + n);
}

} // namespace

void ReadMainProperties(const TIFFIFD& directory, int formatVersion, Property& record)
{
    ReadTags(directory, &TagRow::inMainSince, formatVersion, record);
    if (formatVersion == 0x3200)
        record.m_tag74C5 = {-37, 16};
    // Once a file of model 2 was saved again, it has its presets where all others have them.
    const bool hasUsualPresets =
        record.m_modelId == 2 && formatVersion >= 0x3000 && !directory.HasTag(0x7480);
    if (IsOldModel(record.m_modelId) && !hasUsualPresets)
        SetOldWhiteBalancePresets(directory, record);
    if (formatVersion != 0x3220)
        ReadLens(directory, record);
}

void ReadModeProperties(const TIFFIFD& directory, int formatVersion, Property& record)
{
    ReadTags(directory, &TagRow::inModeSince, formatVersion, record);
    // Old files hold these two values under other tags; saving such a file again moves them to these.
    if (IsOldModel(record.m_modelId) && formatVersion >= 0x3210) {
        record.m_lutMode = static_cast<int16_t>(directory.GetUnsigned(0x7850));
        ReadTag<int16_t>(directory, 0x784F, record.m_lut76C3);
    }
    if (formatVersion < 0x3210)
        record.m_flagHueTurnBlock = static_cast<int16_t>(directory.GetUnsigned(0x787D));
    if (formatVersion <= 0x3200 &&
        (record.m_styleMode == VmColorModeBW || record.m_styleMode == VmColorModeSepia)) {
        for (auto* lut :
             {&record.m_lut7842, &record.m_lut7843, &record.m_lut7844, &record.m_lut7845, &record.m_lut7846})
            lut->fill(0);
    }
    if (formatVersion == 0x3200 && record.m_styleMode == VmColorModeSepia) {
        record.m_tag74C5 = {-33, 18};
        record.m_tag7801 = {24, 34, 6};
    }
}

void LimitProperties(Property& record)
{
    for (int16_t& gain : record.m_chromaSuppressGain)
        gain = std::max<int16_t>(gain, 0);

    const int width = record.m_dexGridSize[0];
    const int height = record.m_dexGridSize[1];
    const int quadrant = ((width + 1) / 2) * ((height + 1) / 2);
    const bool isUsable = width > 0 && height > 0 && width * height <= 225 &&
                          quadrant <= static_cast<int>(record.m_dexGrid.size()) &&
                          std::any_of(record.m_dexGrid.begin(), record.m_dexGrid.begin() + quadrant,
                                      [](uint8_t weight) { return weight != 0; });
    if (!isUsable) {
        record.m_dexGridSize = Property().m_dexGridSize;
        record.m_dexGrid = Property().m_dexGrid;
    }
}

std::vector<int32_t> GetPropertyValues(const Property& record, uint16_t tag)
{
    const auto* row = std::ranges::find_if(
        tagRows, [tag](const TagRow& r) { return tag >= r.tag && tag < r.tag + r.tagCount; });
    if (row == std::end(tagRows))
        return {};
    // The table's places can be written to; here they are only read.
    return std::visit(
        [&](auto places) {
            const size_t width = places.size() / row->tagCount;
            const auto own = places.subspan((tag - row->tag) * width, width);
            return std::vector<int32_t>(own.begin(), own.end());
        },
        row->places(const_cast<Property&>(record)));
}

} // namespace quor_velmic
