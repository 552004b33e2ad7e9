#include "FirstGenerationFile.h"
#include "ScratchFolder.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <string>
#include <sys/wait.h>

namespace {

constexpr size_t convertedSize = 20'534'752;
constexpr size_t plane = 254'944;

struct Answer
{
    std::string output;
    int status;
};

class Kt2Convert : public testing::Test
{
protected:
    // Runs kt2convert in the scratch folder, after the shell command `preparation`.
    Answer Convert(const std::string& arguments, const std::string& preparation = "true") const
    {
        const std::string command =
            "cd '" + Path("") + "' && " + preparation + " && \"" KT2CONVERT "\" " + arguments;
        FILE* program = popen(command.c_str(), "r");
        std::string output;
        std::array<char, 256> text;
        while (const size_t length = fread(text.data(), 1, text.size(), program))
            output.append(text.data(), length);
        return {output, WEXITSTATUS(pclose(program))};
    }

    std::string Path(const char* name) const { return (m_folder / name).c_str(); }

    void Save(const FirstGenerationFile& file, const char* name) const { ASSERT_TRUE(file.Save(Path(name))); }

    ScratchFolder m_folder;
};

int Sample(const std::string& file, int x, int y)
{
    const size_t place = plane + 2 * static_cast<size_t>(3888 * y + x);
    return static_cast<uint8_t>(file[place]) << 8 | static_cast<uint8_t>(file[place + 1]);
}

// Works out single samples as the definition of the noise reduction says.
class NoiseReductionReference
{
public:
    NoiseReductionReference(int greenThreshold, int differenceThreshold, std::array<int, 4> gains,
                            std::function<int(int, int)> original)
        : m_greenThreshold(greenThreshold), m_differenceThreshold(differenceThreshold), m_gains(gains),
          m_original(std::move(original))
    {
    }

    int At(int x, int y) const
    {
        if (!IsWithin(x, y, 5))
            return Green(x, y);
        return Decode((x + y) % 2 == 0 ? Bright(x, y) : Smooth(x, y)) * 256 / Gain(x, y);
    }

private:
    static bool IsWithin(int x, int y, int border)
    {
        return x >= border && y >= border && x < 3888 - border && y < 2608 - border;
    }

    int Gain(int x, int y) const
    {
        const int gain = m_gains[static_cast<size_t>(2 * (y % 2) + x % 2)];
        return gain == 0 ? 256 : gain;
    }

    int Green(int x, int y) const
    {
        const int centre = m_original(x, y);
        if (!IsWithin(x, y, 4) || (x + y) % 2 != 0)
            return centre;
        int sum = 0;
        int weights = 0;
        for (int dy = -4; dy <= 4; dy += 2)
            for (int dx = -4; dx <= 4; dx += 2) {
                const int value = m_original(x + dx, y + dy);
                const int distance = std::abs(value - centre);
                const int weight =
                    distance < m_greenThreshold ? (m_greenThreshold - distance) * 1024 / m_greenThreshold : 0;
                sum += value * weight;
                weights += weight;
            }
        return sum / weights;
    }

    int Bright(int x, int y) const
    {
        const int value = std::clamp(Green(x, y) * Gain(x, y) >> 8, 0, 16383);
        if (value <= 2000)
            return value * 4;
        if (value <= 3200)
            return value * 2 + 4000;
        if (value <= 5700)
            return value + 7200;
        return value <= 8100 ? value / 2 + 10050 : value / 4 + 12075;
    }

    static int Decode(int value)
    {
        value = std::clamp(value, 0, 16383);
        if (value <= 8000)
            return value / 4;
        if (value <= 10400)
            return (value - 4000) / 2;
        if (value <= 12900)
            return value - 7200;
        return value <= 14100 ? (value - 10050) * 2 : (value - 12075) * 4;
    }

    int Around(int x, int y) const
    {
        return (Bright(x - 1, y) + Bright(x + 1, y) + Bright(x, y - 1) + Bright(x, y + 1)) / 4;
    }

    int Smooth(int x, int y) const
    {
        const int around = Around(x, y);
        const int centre = Bright(x, y) - around;
        int sum = 0;
        int count = 0;
        for (int dy = -4; dy <= 4; dy += 2)
            for (int dx = -4; dx <= 4; dx += 2) {
                if (!IsWithin(x + dx, y + dy, 5))
                    continue;
                const int green = Around(x + dx, y + dy);
                const int difference = Bright(x + dx, y + dy) - green;
                if (std::abs(difference - centre) < m_differenceThreshold &&
                    std::abs(green - around) < 2000) {
                    sum += difference;
                    ++count;
                }
            }
        return sum / count + around;
    }

    int m_greenThreshold;
    int m_differenceThreshold;
    std::array<int, 4> m_gains;
    std::function<int(int, int)> m_original;
};

} // namespace

TEST_F(Kt2Convert, ShowsTheProgressOfACompleteConversion)
{
    FirstGenerationFile file;
    file.sensorData = EncodeScene([](int row, int column) { return (31 * row + 17 * column) & 4095; });
    Save(file, "picture.pnx");
    const Answer answer = Convert("picture.pnx picture.kt2 ignored");
    EXPECT_EQ(answer.output, std::string(99, '+') + "C");
    EXPECT_EQ(answer.status, 0);
    const std::string converted = ReadWholeFile(Path("picture.kt2").c_str());
    ASSERT_EQ(converted.size(), convertedSize);
    EXPECT_EQ(Sample(converted, 2000, 1000), 4 * ((31 * 1000 + 17 * 2000) & 4095));
}

TEST_F(Kt2Convert, SaysWhyItRefuses)
{
    Save(FirstGenerationFile::Small(), "small.pnx");
    const std::string small = ReadWholeFile(Path("small.pnx").c_str());
    std::string unmarked = small;
    unmarked[1089] = 0;
    m_folder.Write("unmarked.pnx", unmarked);
    std::string wrongLength = small;
    wrongLength.replace(1132, 4, std::string("\0\0\0\x0C", 4));
    m_folder.Write("length.pnx", wrongLength);
    m_folder.Write("cut.pnx", small.substr(0, 100));

    struct Case
    {
        const char* arguments;
        const char* output;
    };
    const Case cases[] = {
        {"", "E101L"},
        {"small.pnx", "E101L"},
        {"none.pnx new.kt2", "+E102S"},
        {". new.kt2", "+E102S"},
        {"cut.pnx new.kt2", "+E102S"},
        {"unmarked.pnx new.kt2", "++EF"},
        {"length.pnx new.kt2", "++EF"},
        {"small.pnx none/new.kt2", "+++E401D+C"},
        {"small.pnx /dev/full", "++++++E403D"},
    };
    for (const auto& [arguments, output] : cases) {
        const Answer answer = Convert(arguments);
        EXPECT_EQ(answer.output, output) << arguments;
        EXPECT_EQ(answer.status, 0) << arguments;
    }
    EXPECT_FALSE(std::filesystem::exists(Path("new.kt2")));
}

TEST_F(Kt2Convert, NeverWritesOverItsSource)
{
    Save(FirstGenerationFile::Small(), "small.pnx");
    const std::string original = ReadWholeFile(Path("small.pnx").c_str());
    std::filesystem::create_symlink("small.pnx", Path("link.pnx"));
    std::filesystem::create_hard_link(Path("small.pnx"), Path("twin.pnx"));
    for (const char* destination : {"small.pnx", "./small.pnx", "link.pnx", "twin.pnx"}) {
        EXPECT_EQ(Convert(std::string("small.pnx ") + destination).output, "+++E401D+C") << destination;
        EXPECT_EQ(ReadWholeFile(Path("small.pnx").c_str()), original) << destination;
    }
}

TEST_F(Kt2Convert, WritesOnlyRawFilesThroughALink)
{
    Save(FirstGenerationFile::Small(), "small.pnx");
    m_folder.Write(".profile", "settings");
    m_folder.Write("old.kt2", "raw");
    std::filesystem::create_symlink(".profile", Path("new.kt2"));
    std::filesystem::create_symlink("/dev/full", Path("disk.kt2"));
    std::filesystem::create_symlink("old.kt2", Path("link.KT2"));
    for (const char* destination : {"new.kt2", "disk.kt2"})
        EXPECT_EQ(Convert(std::string("small.pnx ") + destination).output, "+++E401D+C") << destination;
    EXPECT_TRUE(ReadWholeFile(Path(".profile").c_str()) == "settings");
    EXPECT_EQ(Convert("small.pnx link.KT2").status, 0);
    EXPECT_EQ(std::filesystem::file_size(Path("old.kt2")), convertedSize);
}

// Started by a service, it has no streams: what it says must not land in the picture.
TEST_F(Kt2Convert, SaysNothingIntoTheNewFile)
{
    Save(FirstGenerationFile::Small(), "small.pnx");
    EXPECT_EQ(Convert("small.pnx a.kt2").status, 0);
    EXPECT_EQ(Convert("small.pnx b.kt2 <&- >&- 2>&-").status, 0);
    EXPECT_TRUE(ReadWholeFile(Path("a.kt2").c_str()) == ReadWholeFile(Path("b.kt2").c_str()));
}

TEST_F(Kt2Convert, EndsWithAStatusWhenThePictureDoesNotFitOnTheDisk)
{
    Save(FirstGenerationFile::Small(), "small.pnx");
    m_folder.Write("new.kt2", "developed");
    // In blocks of 512 bytes: half a picture, and one without its last bytes.
    for (const char* size : {"20000", "40106"}) {
        const Answer answer = Convert("small.pnx new.kt2", "trap '' XFSZ && ulimit -f " + std::string(size));
        EXPECT_EQ(answer.status, 403 & 0xFF) << size;
        EXPECT_EQ(answer.output.back(), '+') << size;
        EXPECT_EQ(ReadWholeFile(Path("new.kt2").c_str()), "developed") << size;
        EXPECT_EQ(m_folder.List(), "new.kt2 small.pnx ");
    }
}

TEST_F(Kt2Convert, ReducesTheNoiseOfHighSensitivities)
{
    // Noise, an edge and a bright corner.
    const auto scene = [](int row, int column) {
        const uint32_t noise = static_cast<uint32_t>(row * 3888 + column) * 2654435761U >> 24;
        const int light = column < 2000 ? 300 : row < 1300 ? 1500 : 3700;
        return light + static_cast<int>(noise);
    };
    // The border repeats the nearest sample of the same colour.
    const auto original = [&](int x, int y) {
        const auto nearest = [](int place, int last) {
            return place < 4 ? 4 + place % 2 : place > last ? last - (place - last) % 2 : place;
        };
        return 4 * scene(nearest(y, 2603), nearest(x, 3883));
    };
    struct Case
    {
        int sensitivity, greenThreshold, differenceThreshold;
        std::array<int, 4> gains; // as stored: red, green, green, blue
    };
    const Case cases[] = {
        {75, 175, 1000, {512, 256, 256, 384}},
        {88, 600, 5000, {0, 256, 256, 300}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.sensitivity);
        FirstGenerationFile file;
        file.sensitivityCode = each.sensitivity;
        file.gains = each.gains;
        file.sensorData = EncodeScene(scene);
        Save(file, "noisy.pnx");
        EXPECT_EQ(Convert("noisy.pnx noisy.kt2").output, std::string(99, '+') + "C");
        const std::string converted = ReadWholeFile(Path("noisy.kt2").c_str());
        ASSERT_EQ(converted.size(), convertedSize);

        const auto [red, green, green2, blue] = each.gains;
        const NoiseReductionReference reference(each.greenThreshold, each.differenceThreshold,
                                                {green, red, blue, green2}, original);
        int wrong = 0;
        const auto compare = [&](int x, int y) { wrong += Sample(converted, x, y) != reference.At(x, y); };
        for (int i = 0; i < 12; ++i)
            for (int j = 0; j < 12; ++j) {
                compare(i, j);
                compare(3887 - i, 2607 - j);
                compare(1994 + i, 1294 + j);
            }
        for (int i = 0; i < 3000; ++i)
            compare(i * 1009 % 3888, i * 773 % 2608);
        EXPECT_EQ(wrong, 0);
    }
}
