#include "PNX10toKT2Converter.h"

#include "ChildProcess.h"
#include "DifferenceCoder.h"
#include "FirstGenerationFile.h"
#include "KeyStream.h"
#include "ScratchFolder.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <unistd.h>

using namespace quor_velmic;

namespace {

constexpr size_t convertedSize = 20'534'752;
constexpr size_t plane = 254'944;

using Bytes = std::vector<uint8_t>;

struct Closer
{
    void operator()(FILE* file) const { fclose(file); }
};
using File = std::unique_ptr<FILE, Closer>;

class FirstGenerationConversion : public testing::Test
{
protected:
    int Convert(const Bytes& source)
    {
        const File file(fmemopen(const_cast<uint8_t*>(source.data()), source.size(), "rb"));
        PNX10toKT2Converter converter;
        return converter.Convert(file.get(), m_path.c_str());
    }

    std::string Converted() const { return ReadWholeFile(m_path.c_str()); }
    bool HasDestination() const { return access(m_path.c_str(), F_OK) == 0; }

    ScratchFolder m_folder;
    std::string m_path = (m_folder / "converted.kt2").c_str();
};

uint32_t Number(std::string_view file, size_t place, int width)
{
    uint32_t number = 0;
    for (int i = width - 1; i >= 0; --i)
        number = number << 8 | static_cast<uint8_t>(file[place + static_cast<size_t>(i)]);
    return number;
}

// Returns the 4-byte field of a tag. `directory` is the place of its directory in the file.
uint32_t Tag(std::string_view file, size_t directory, uint32_t tag)
{
    const uint32_t count = Number(file, directory, 2);
    for (uint32_t i = 0; i < count; ++i)
        if (const size_t entry = directory + 2 + 12 * i; Number(file, entry, 2) == tag)
            return Number(file, entry + 8, 4);
    ADD_FAILURE() << "no tag " << tag;
    return 0;
}

int Sample(std::string_view file, int row, int column)
{
    const size_t place = plane + 2 * static_cast<size_t>(3888 * row + column);
    return static_cast<uint8_t>(file[place]) << 8 | static_cast<uint8_t>(file[place + 1]);
}

} // namespace

TEST_F(FirstGenerationConversion, KeepsEverySampleOfThePicture)
{
    const auto scene = [](int row, int column) { return (31 * row + 17 * column) & 4095; };
    FirstGenerationFile source;
    source.sensorData = EncodeScene(scene);
    ASSERT_EQ(Convert(source.Bytes()), 0);

    const std::string converted = Converted();
    ASSERT_EQ(converted.size(), convertedSize);
    // The border repeats the nearest sample of the same colour.
    const auto nearest = [](int place, int last) {
        return place < 4 ? 4 + place % 2 : place > last ? last - (place - last) % 2 : place;
    };
    int wrong = 0;
    for (int row = 0; row < 2608; ++row)
        for (int column = 0; column < 3888; ++column)
            wrong += Sample(converted, row, column) != 4 * scene(nearest(row, 2603), nearest(column, 3883));
    EXPECT_EQ(wrong, 0);
}

TEST_F(FirstGenerationConversion, LimitsSamplesAndLeavesTheUnreachedLight)
{
    DifferenceCoder coder;
    coder.AddDifference(5000);
    for (int i = 0; i < 2607; ++i)
        coder.AddDifference(0);
    for (const int difference : {0, -5001, 1, 4096, -1})
        coder.AddDifference(difference);
    FirstGenerationFile source;
    source.sensorData = coder.Finish();
    ASSERT_EQ(Convert(source.Bytes()), 0);

    const std::string converted = Converted();
    // The samples of every second row. The step that finds the end of the data repeats the last difference.
    const int expected[] = {16384, 16384, 16384, 16384, 0, 16384, 16380, 16376, 16380};
    for (int i = 0; i < 9; ++i)
        for (const int column : {3883, 3885, 3887})
            EXPECT_EQ(Sample(converted, 2 * i, column), expected[i])
                << "row " << 2 * i << ", column " << column;
    for (const auto& [row, column] : {std::pair{5, 3883}, {4, 3882}, {4, 5}, {6, 3}, {2607, 0}})
        EXPECT_EQ(Sample(converted, row, column), 16380);
    for (const int row : {0, 2, 4})
        EXPECT_EQ(Sample(converted, row, 3), 0);
}

TEST_F(FirstGenerationConversion, CarriesOverWhatTheCameraRecorded)
{
    ASSERT_EQ(Convert(FirstGenerationFile::Small().Bytes()), 0);
    const std::string converted = Converted();

    struct Case
    {
        size_t directory;
        uint32_t tag;
        uint32_t value;
    };
    const Case cases[] = {
        {8, 259, 6},
        {8, 274, 8},
        {8, 330, 254672},
        {8, 513, 1469},
        {8, 514, 3000},
        {8, 34665, 404},
        {8, 50740, 230734},
        {404, 0x8827, 200},
        {404, 0x9101, 0x00030201},
        {404, 0x927C, 858},
        {404, 0xA002, 640},
        {404, 0xA005, 1217},
        {404, 0xA300, 3},
        {404, 0xA408, 2},
        {858, 0x2000, 1},
        {858, 0xB000, 2},
        {858, 0xB001, 256},
        {858, 0xB027, 27},
        {858, 0xB028, 0}, // a place in the source
        {858, 0xB029, 19},
        {1217, 1, 'R' | '9' << 8 | '8' << 16},
        {1247, 513, 4469},
        {1247, 514, 1000},
        {230734, 0x7200, 230812},
        {230734, 0x7201, 6472},
        {230734, 0x7240, 237284},
        {254672, 256, 3888},
        {254672, 257, 2608},
        {254672, 258, 14},
        {254672, 274, 8},
        {254672, 33422, 0x01020001},
        {254672, 273, plane},
        {254672, 279, 20279808},
    };
    for (const auto& [directory, tag, value] : cases)
        EXPECT_EQ(Tag(converted, directory, tag), value)
            << "tag " << tag << " of the directory at " << directory;

    const std::pair<size_t, std::string> texts[] = {
        {194, "TEST IMAGE DESCRIPTION"}, {222, "QUOR"},  {246, "KPRX-B200"}, {286, "2005:07:15 10:20:30"},
        {786, "2005:07:15 10:20:31"},    {1200, "None"}, {1385, "QUOR"},     {1449, "2005:07:15 10:20:33"},
    };
    for (const auto& [place, text] : texts)
        EXPECT_EQ(converted.substr(place, text.size() + 1), text + '\0');
    EXPECT_EQ(Number(converted, 770, 4), 1U);
    EXPECT_EQ(Number(converted, 774, 4), 125U);
    EXPECT_EQ(Number(converted, 834, 4), 0xFFFFFFFDU); // exposure bias -3/10
}

TEST_F(FirstGenerationConversion, EnciphersTheSettingsWithTheKeyInTheFile)
{
    ASSERT_EQ(Convert(FirstGenerationFile::Small().Bytes()), 0);
    std::string converted = Converted();
    KeyStreamState state;
    KeyStreamInit(state, Tag(converted, 230734, 0x7221));
    auto* block = reinterpret_cast<uint8_t*>(&converted[230812]);
    KeyStreamXor(state, block, block + 6472);

    EXPECT_EQ(Number(converted, 230812, 2), 109U);
    EXPECT_EQ(Tag(converted, 230812, 0x74C0), 234704U);
    EXPECT_EQ(Tag(converted, 230812, 0x74C3), 234696U);
    EXPECT_EQ(Number(converted, 234696 + 4, 4), 3880U | 2600U << 16);
    EXPECT_EQ(Number(converted, 234704, 2), 132U);
    EXPECT_EQ(Tag(converted, 234704, 0x7770), 237268U);
    EXPECT_EQ(converted.substr(237268, 5), std::string("None\0", 5));
}

// A converted file has room for 229,265 bytes of previews.
TEST_F(FirstGenerationConversion, LeavesOutPreviewsWithoutRoom)
{
    struct Case
    {
        int preview, thumbnail, keptPreview, keptThumbnail;
    };
    const Case cases[] = {
        {100'000, 10'000, 100'000, 10'000},
        {200'000, 29'265, 200'000, 29'265},
        {200'000, 29'266, 200'000, 0},
        {229'266, 10, 0, 0},
        {0, 0, 0, 0},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.preview + each.thumbnail);
        FirstGenerationFile source = FirstGenerationFile::Small();
        source.preview = FirstGenerationFile::StandIn(0, each.preview);
        source.thumbnail = FirstGenerationFile::StandIn(5, each.thumbnail);
        ASSERT_EQ(Convert(source.Bytes()), 0);
        const std::string converted = Converted();
        ASSERT_EQ(converted.size(), convertedSize);
        EXPECT_EQ(Tag(converted, 8, 514), static_cast<uint32_t>(each.keptPreview));
        EXPECT_EQ(Tag(converted, 1247, 513), static_cast<uint32_t>(1469 + each.keptPreview));
        EXPECT_EQ(Tag(converted, 1247, 514), static_cast<uint32_t>(each.keptThumbnail));
        source.preview.resize(static_cast<size_t>(each.keptPreview));
        source.thumbnail.resize(static_cast<size_t>(each.keptThumbnail));
        std::string expected(source.preview.begin(), source.preview.end());
        expected.append(source.thumbnail.begin(), source.thumbnail.end());
        expected.resize(229'265);
        EXPECT_EQ(converted.substr(1469, 229'265), expected);
        EXPECT_EQ(Tag(converted, 254672, 256), 3888U);
    }
}

TEST_F(FirstGenerationConversion, RefusesOtherFilesBeforeItWrites)
{
    const Bytes good = FirstGenerationFile::Small().Bytes();
    Bytes unmarked = good;
    unmarked[1089] = 0;
    Bytes wrongLength = good;
    std::copy_n("\0\0\0\x0C", 4, &wrongLength[1132]);
    const std::pair<const char*, Bytes> cases[] = {
        {"settings without their marker", unmarked},
        {"settings of a big-endian length", wrongLength},
        {"a text", Bytes(3000, 'a')},
        {"ends within its first directory", Bytes(good.begin(), good.begin() + 100)},
    };
    for (const auto& [name, source] : cases) {
        EXPECT_EQ(Convert(source), WriterUnreadable) << name;
        EXPECT_FALSE(HasDestination()) << name;
    }
}

// Whatever a file claims about its own layout, the converter answers with a result.
TEST_F(FirstGenerationConversion, SurvivesFalsePlacesAndLengths)
{
    const Bytes good = FirstGenerationFile::Small().Bytes();
    for (size_t place = 8; place < 1424; place += 2) {
        Bytes source = good;
        std::fill_n(&source[place], 4, uint8_t{0xFF});
        PNX10toKT2Converter converter;
        const File file(fmemopen(source.data(), source.size(), "rb"));
        const bool readable = converter.Read0thIFDTag(file.get()) == 0 && converter.ReadScreennail() == 0 &&
                              converter.ReadExifIFDTag() == 0 && converter.ReadTOMakerNote() == 0 &&
                              converter.Read1stTiffIFDTag() == 0;
        EXPECT_TRUE(!readable || converter.ReadThumbnail() == 0);
    }
}

// A picture that ends early is kept as far as it goes; one that a failing card does not deliver is no
// picture.
TEST_F(FirstGenerationConversion, ReportsAReadErrorWithinThePicture)
{
    struct Card
    {
        Bytes bytes;
        size_t place = 0;
        size_t firstBad;
    };
    Card card{FirstGenerationFile::Small().Bytes(), 0, 8500};
    cookie_io_functions_t functions{};
    functions.read = [](void* cookie, char* buffer, size_t size) -> ssize_t {
        auto& from = *static_cast<Card*>(cookie);
        if (from.place + size > from.firstBad && from.place >= 8192)
            return -1;
        size = std::min(size, from.bytes.size() - from.place);
        std::copy_n(&from.bytes[from.place], size, buffer);
        from.place += size;
        return static_cast<ssize_t>(size);
    };
    functions.seek = [](void* cookie, off64_t* place, int whence) {
        auto& from = *static_cast<Card*>(cookie);
        const size_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? from.place : from.bytes.size();
        from.place = base + static_cast<size_t>(*place);
        *place = static_cast<off64_t>(from.place);
        return 0;
    };
    const File file(fopencookie(&card, "rb", functions));
    PNX10toKT2Converter converter;
    EXPECT_EQ(converter.Convert(file.get(), m_path.c_str()), WriterUnreadable);
    EXPECT_TRUE(HasDestination());
}

TEST_F(FirstGenerationConversion, ReportsWhatItCouldNotWrite)
{
    const Bytes source = FirstGenerationFile::Small().Bytes();
    m_path = "/dev/full";
    EXPECT_EQ(Convert(source), WriterNotWritten);
    m_path = (m_folder / "none/converted.kt2").c_str();
    EXPECT_EQ(Convert(source), WriterNotWritten);
    // The last bytes leave the stream's buffer when it is closed.
    m_path = (m_folder / "converted.kt2").c_str();
    ChildProcess child([&] {
        ChildProcess::LimitFileSize(convertedSize - 1);
        return Convert(source);
    });
    EXPECT_EQ(child.Wait(), WriterNotWritten);
}
