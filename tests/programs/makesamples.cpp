// Fills a folder with pictures to try the application on: raw files of every generation, JPEG and TIFF files,
// taken upright and on the side, with several cameras and lenses.

#include "Camera.h"
#include "FirstGenerationFile.h"
#include "PNX10toKT2Converter.h"
#include "PictureFile.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

namespace {

constexpr Lens wide{16, 35, 35, 45, true};
constexpr Lens normal{50, 0, 14, 0, false};
constexpr Lens zoom{70, 200, 28, 0, false};

struct Sample
{
    const char* name;
    Shot shot;
};

std::vector<Sample> RawSamples()
{
    std::vector<Sample> samples(10);
    const Shot modern;
    Shot older;
    older.width = 4288;
    older.height = 2856;
    auto next = samples.begin();
    const auto add = [&next](const char* name, const char* dateTime, Shot shot) -> Shot& {
        shot.dateTime = dateTime;
        *next = {name, shot};
        return next++->shot;
    };

    add("Still life", "2024:09:21 17:42:08", modern);

    Shot& eggs = add("Eggs", "2024:09:21 17:43:51", modern);
    eggs.lens = normal;
    eggs.LookAt(-0.75F, 0.52F, 2.3F);

    Shot& chart = add("Chart", "2024:09:21 17:45:12", modern);
    chart.lens = zoom;
    chart.iso = 400;
    chart.LookAt(-0.72F, 0.05F, 2.4F);

    add("Wide angle", "2024:09:21 17:47:30", modern).lens = wide;

    Shot& apple = add("Apple upright", "2024:09:21 17:49:02", modern);
    apple.lens = normal;
    apple.quarterTurns = 1;
    apple.LookAt(0.22F, 0.05F, 1.45F);

    Shot& dark = add("Against the light", "2024:09:21 17:50:40", modern);
    dark.iso = 200;
    dark.stops = -1.7F;
    dark.adjustment = RangeAdjustment::Manual;
    dark.adjustmentLevel = 30;

    Shot& lamp = add("Lamp at night", "2019:12:24 22:10:05", older);
    lamp.SetCamera("ZOR-3", 295, 0x3220, 1);
    lamp.lens = normal;
    lamp.iso = 6400;
    lamp.stops = -1;
    lamp.LookAt(-0.1F, -0.35F, 1.6F);

    Shot& leaves = add("Leaves upright", "2017:05:14 09:31:17", older);
    leaves.SetCamera("ZOR-8K", 296, 0x3210, 0);
    leaves.pattern = {0, 1, 1, 2};
    leaves.lens = zoom;
    leaves.iso = 800;
    leaves.quarterTurns = 3;
    leaves.style = "Vivid";
    leaves.LookAt(0.95F, -0.3F, 1.9F);

    Shot& print = add("Print in black and white", "2017:05:14 09:40:00", older);
    print.SetCamera("ZOR-8K", 296, 0x3210, 2);
    print.lens = normal;
    print.style = "BW";
    print.LookAt(0.35F, 0.35F, 2);

    Shot& old = add("Early KT2", "2008:08:08 20:08:00", older);
    old.SetCamera("KPC-TQ4", 260, 0x3200, 3);
    old.width = 4600;
    old.height = 3064;
    old.lens = normal;
    old.iso = 400;
    old.stops = -0.4F;
    return samples;
}

// Two more ways to develop the picture, as an earlier session would have left them.
void AddVersions(RawFile& file)
{
    file.AddVersion("As shot", "2024:09:21 17:42:08");
    TagSet& warm = file.AddVersion("Bright and warm", "2024:09:22 10:00:00");
    warm.Set(0x8014, TagType::SLong, {600});
    warm.Set(0x8018, TagType::SLong, {150});
    TagSet& strong = file.AddVersion("Strong", "2024:09:22 10:05:00");
    strong.Set(0x8016, TagType::SLong, {30});
    strong.Set(0x8017, TagType::SLong, {40});
}

FirstGenerationFile FirstGeneration()
{
    Shot shot;
    shot.width = 3880;
    shot.height = 2600;
    shot.stops = -0.5F;
    const std::vector<uint16_t> mosaic = Expose(StillLife, shot);
    FirstGenerationFile file;
    // 12 bits, and 0 for no light.
    file.sensorData = EncodeScene([&](int row, int column) {
        const size_t place = static_cast<size_t>(row - 4) * shot.width + static_cast<size_t>(column - 4);
        return std::max(mosaic[place] - 512, 0) / 4;
    });
    file.preview = EncodeJpeg(AsRgb8(StillLife, 1616, 1080), 1616, 1080, 60);
    file.thumbnail = EncodeJpeg(AsRgb8(StillLife, 160, 120), 160, 120, 70);
    file.orientation = 1;
    file.gains = {460, 256, 256, 395};
    file.colorMode = 0;
    file.saturation = 0;
    file.contrast = -1;
    file.sharpness = 0;
    return file;
}

bool Convert(const std::string& source, const std::string& target)
{
    std::FILE* file = std::fopen(source.c_str(), "rb");
    if (!file)
        return false;
    const int result = quor_velmic::PNX10toKT2Converter().Convert(file, target.c_str());
    std::fclose(file);
    return result == 0;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::fprintf(stderr, "Usage: makesamples FOLDER\n");
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    std::error_code failure;
    std::filesystem::create_directories(folder, failure);

    const auto report = [&folder](const std::string& name, bool isWritten) {
        const std::string path = folder / name;
        if (!isWritten) {
            std::fprintf(stderr, "%s could not be written. Is there room on the disk?\n", path.c_str());
            std::exit(1);
        }
        std::printf("%s\n", path.c_str());
        std::fflush(stdout);
    };
    const auto write = [&](const std::string& name, const std::vector<uint8_t>& bytes) {
        report(name, SaveBytes(folder / name, bytes));
    };

    const std::vector<Sample> samples = RawSamples();
    for (const Sample& sample : samples) {
        RawFile file = Photograph(StillLife, sample.shot);
        if (&sample == &samples.front())
            AddVersions(file);
        write(sample.name + std::string(".KT2"), file.Bytes());
    }
    write("Benchmark.KT2", BenchmarkFile().Bytes());
    write("First generation.PNX", FirstGeneration().Bytes());
    report("First generation, converted.KT2",
           Convert(folder / "First generation.PNX", folder / "First generation, converted.KT2"));

    const std::vector<uint8_t> picture = AsRgb8(StillLife, 3000, 2000);
    write("Still life.JPG", EncodeJpeg(picture, 3000, 2000, 92));
    write("Still life.TIF", EncodeTiff(picture, 3000, 2000));
    Shot upright;
    upright.quarterTurns = 1;
    upright.LookAt(0.22F, 0.05F, 1.45F);
    const std::vector<uint8_t> turned = AsRgb8(OnSensor(StillLife, upright), 2400, 1600);
    write("Apple upright.JPG", EncodeJpeg(turned, 2400, 1600, 92, {.orientation = 6}));
    return 0;
}
