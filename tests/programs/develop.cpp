// Develops a raw, JPEG or TIFF file into a JPEG file and tells how long each step took.

#include "DevelopedPicture.h"
#include "OpenImage.h"
#include "PictureFile.h"
#include "TagSet.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"
#include "VmUserParameter.h"
#include "XpFileType.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <system_error>
#include <vector>

using namespace quor_velmic;

namespace {

struct Setting
{
    const char* name;
    int32_t VmUserParameter::*member;
    const char* meaning;
};

constexpr Setting settings[] = {
    {"exposure", &VmUserParameter::Exposure, "-600 to 600, 300 for each stop"},
    {"contrast", &VmUserParameter::Contrast, "-100 to 100"},
    {"saturation", &VmUserParameter::Saturation, "-100 to 100"},
    {"hue", &VmUserParameter::Hue, "-100 to 100"},
    {"white-balance", &VmUserParameter::WhiteBalanceMode,
     "1 camera, 2 temperature, 3 grey area, 4 to 13 presets"},
    {"temperature", &VmUserParameter::ColorTemperature, "kelvin, with white-balance 2"},
    {"temperature-shift", &VmUserParameter::TemperatureAdjust, "kelvin, with the other white balances"},
    {"rendering", &VmUserParameter::ColorRendering, "-100 to 100, less or more red and blue"},
    {"grey-left", &VmUserParameter::GrayPointX0, "the grey area, in pixels of the sensor"},
    {"grey-top", &VmUserParameter::GrayPointY0, ""},
    {"grey-right", &VmUserParameter::GrayPointX1, ""},
    {"grey-bottom", &VmUserParameter::GrayPointY1, ""},
    {"style", &VmUserParameter::ColorModeByNum,
     "1 as shot, 2 Standard, 4 Vivid, 7 Neutral, 8 Portrait, 16 BW, ..."},
    {"advanced", &VmUserParameter::FlagHueTurnBlock, "0 standard, 1 advanced colours"},
    {"sharpness", &VmUserParameter::ApConGain, "-100 to 100"},
    {"overshoot", &VmUserParameter::OverShoot, "-100 to 100"},
    {"undershoot", &VmUserParameter::UnderShoot, "-100 to 100"},
    {"threshold", &VmUserParameter::Threshold, "-100 to 100"},
    {"noise-reduction", &VmUserParameter::enableNR, "0 off, 1 on"},
    {"noise-strength", &VmUserParameter::nrGain, "-100 to 100"},
    {"noise-edges", &VmUserParameter::nrEdge, "-100 to 100"},
    {"noise-colour", &VmUserParameter::nrChroma, "-100 to 100"},
    {"range", &VmUserParameter::enableKVD, "0 off, 1 automatic, 2 manual"},
    {"range-level", &VmUserParameter::KVDAnkle, "0 to 100"},
    {"range-lights", &VmUserParameter::KVDShoulder, "0 to 100"},
    {"range-shadows", &VmUserParameter::KVDShadowDetail, "0 to 100"},
    {"lens", &VmUserParameter::DistortionCorrection, "1 corrected, 2 not"},
};

struct Order
{
    VmRenderMode mode = VmRenderModeFull;
    int version = -1;
    int times = 1;
    std::vector<std::pair<const Setting*, int>> changes;
};

void PrintUsage()
{
    std::fprintf(stderr, "Usage: develop INPUT OUTPUT.jpg [--size=full|half|rough] [--version=N] [--times=N] "
                         "[--SETTING=NUMBER ...]\n\nSettings:\n");
    for (const Setting& setting : settings)
        std::fprintf(stderr, "  %-18s %s\n", setting.name, setting.meaning);
}

bool ReadNumber(std::string_view text, int& number)
{
    const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
    return failure == std::errc() && end == text.data() + text.size();
}

bool ReadOption(std::string_view option, Order& order)
{
    const size_t equals = option.find('=');
    if (!option.starts_with("--") || equals == std::string_view::npos)
        return false;
    const std::string_view name = option.substr(2, equals - 2);
    const std::string_view value = option.substr(equals + 1);
    if (name == "size") {
        order.mode = value == "rough"  ? VmRenderModeRough
                     : value == "half" ? VmRenderModeHalf
                                       : VmRenderModeFull;
        return value == "full" || value == "half" || value == "rough";
    }
    if (name == "version")
        return ReadNumber(value, order.version);
    if (name == "times")
        return ReadNumber(value, order.times) && order.times > 0;
    const auto* const setting =
        std::ranges::find(settings, name, [](const Setting& s) { return std::string_view(s.name); });
    int number = 0;
    if (setting == std::end(settings) || !ReadNumber(value, number))
        return false;
    order.changes.emplace_back(setting, number);
    return true;
}

using Clock = std::chrono::steady_clock;

double MillisecondsSince(Clock::time_point start)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Quarter turns counter-clockwise.
std::vector<uint8_t> Turn(const std::vector<uint8_t>& rgb, int& width, int& height, int quarterTurns)
{
    std::vector<uint8_t> turned(rgb.size());
    const bool isOnSide = quarterTurns % 2 != 0;
    const int newWidth = isOnSide ? height : width;
    const int newHeight = isOnSide ? width : height;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const std::array<std::array<int, 2>, 4> places{{{x, y},
                                                            {y, newHeight - 1 - x},
                                                            {newWidth - 1 - x, newHeight - 1 - y},
                                                            {newWidth - 1 - y, x}}};
            const auto [column, row] = places[quarterTurns & 3];
            std::copy_n(&rgb[(static_cast<size_t>(y) * width + x) * 3], 3,
                        &turned[(static_cast<size_t>(row) * newWidth + column) * 3]);
        }
    }
    width = newWidth;
    height = newHeight;
    return turned;
}

int Fail(const char* path, const char* problem, int code)
{
    std::fprintf(stderr, "%s %s (%d).\n", path, problem, code);
    return 1;
}

int Develop(const char* input, const char* output, const Order& order)
{
    std::FILE* file = std::fopen(input, "rb");
    if (!file)
        return Fail(input, "cannot be opened", errno);
    const XpString path(input);
    const VmImageType type = XpIsJpegPath(path)   ? VmImageTypeJPEG
                             : XpIsTiffPath(path) ? VmImageTypeTIFF
                                                  : VmImageTypePNX;

    auto start = Clock::now();
    std::unique_ptr<IVmImage> image;
    error code = OpenImage(image, file, type);
    const double opened = MillisecondsSince(start);
    start = Clock::now();
    if (code == VmErrorNone)
        code = image->Load(file);
    const double loaded = MillisecondsSince(start);
    std::fclose(file);
    if (code != VmErrorNone)
        return Fail(input, "is not a picture that can be developed", code);

    const int version = order.version >= 0       ? order.version
                        : type == VmImageTypePNX ? 0
                                                 : image->GetCurrentVersion();
    if (version >= image->GetVersionCount())
        return Fail(input, "has no such version", version);
    VmUserParameter parameter = *image->GetVersion(version);
    for (const auto& [setting, number] : order.changes)
        parameter.*setting->member = number;
    std::printf("%s: %d x %d, open %.0f ms, load %.0f ms\n", input, image->GetWidth(), image->GetHeight(),
                opened, loaded);

    const VmRenderMode mode = type == VmImageTypePNX ? order.mode : VmRenderModeFull;
    for (int i = 0; i < order.times; ++i) {
        start = Clock::now();
        DevelopedPicture picture;
        code = picture.Develop(*image, parameter, type, mode);
        if (code != VmErrorNone)
            return Fail(input, "could not be developed", code);
        std::printf("  developed in %.0f ms, first tile after %.0f ms\n", MillisecondsSince(start),
                    picture.GetMillisecondsToFirstTile());
        if (i + 1 < order.times)
            continue;
        int width = picture.GetWidth();
        int height = picture.GetHeight();
        const std::vector<uint8_t> rgb = Turn(picture.GetRgb(), width, height, image->GetRotation());
        if (!SaveBytes(output, EncodeJpeg(rgb, width, height, 92)))
            return Fail(output, "could not be written", errno);
    }
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    Order order;
    bool isClear = argc >= 3;
    for (int i = 3; i < argc; ++i)
        isClear = ReadOption(argv[i], order) && isClear;
    if (!isClear) {
        PrintUsage();
        return 2;
    }
    if (InitializeEngine() != 0) {
        std::fprintf(stderr, "The engine could not start its threads.\n");
        return 1;
    }
    const int result = Develop(argv[1], argv[2], order);
    TerminateEngine();
    return result;
}
