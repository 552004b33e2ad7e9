#include "ScreenColors.h"

#include "VmRows.h"
#include "XpFile.h"
#include "XpMatrixProfile.h"
#include "XpStandardFolders.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstring>
#include <memory>
#include <mutex>

namespace {

using Matrix = XpMatrixProfile::Matrix;

// The linear light of one pixel: red, green, blue and nothing.
typedef float Light __attribute__((vector_size(16)));
typedef int32_t Places __attribute__((vector_size(16)));

// Linear light from 2^-24 to 1 is looked up by the leading bits of its floating-point form, which are as fine
// in the shadows as in the lights. Anything below is black, also for the steepest curves.
constexpr int fractionBits = 10;
constexpr int octaves = 24;
constexpr float darkest = 1.0f / (1 << octaves);
constexpr int droppedBits = 23 - fractionBits;
constexpr int32_t firstPlace = std::bit_cast<int32_t>(darkest) >> droppedBits;
constexpr int placeCount = (octaves << fractionBits) + 1;

constexpr int pixelsOfOneThread = 1 << 16;

} // namespace

// What a conversion needs from sample to sample.
struct ScreenColors::Tables
{
    std::array<std::array<Light, 256>, 3>
        decode; // what a red, green or blue sample adds to the screen's three
    std::array<std::array<uint8_t, placeCount>, 3> encode;
};

namespace {

using Tables = ScreenColors::Tables;

Matrix Invert(const Matrix& m)
{
    const auto cofactor = [&](size_t row, size_t column) {
        const size_t r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
    };
    const double determinant = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    Matrix inverse{};
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            inverse[row][column] = cofactor(column, row) / determinant;
    return inverse;
}

std::shared_ptr<const Tables> MakeTables(const XpMatrixProfile& picture, const XpMatrixProfile& screen)
{
    auto tables = std::make_shared<Tables>();
    const Matrix toScreen = Invert(screen.GetMatrix());
    for (size_t channel = 0; channel < 3; ++channel) {
        std::array<double, 3> added{};
        for (size_t row = 0; row < 3; ++row)
            for (size_t k = 0; k < 3; ++k)
                added[row] += toScreen[row][k] * picture.GetMatrix()[k][channel];
        for (size_t sample = 0; sample < 256; ++sample) {
            const double light = picture.GetLight(channel, double(sample) / 255);
            tables->decode[channel][sample] =
                Light{float(added[0] * light), float(added[1] * light), float(added[2] * light), 0};
        }
        // Each light becomes the sample that comes nearest to it on the screen.
        int sample = 0;
        for (int place = 0; place < placeCount; ++place) {
            const float light =
                std::bit_cast<float>(((firstPlace + place) << droppedBits) + (1 << (droppedBits - 1)));
            while (sample < 255 && screen.GetLight(channel, (sample + 0.5) / 255) < light)
                ++sample;
            tables->encode[channel][size_t(place)] = uint8_t(sample);
        }
    }
    return tables;
}

XpResult ReadProfile(const XpString& path, XpMatrixProfile& profile)
{
    XpFile file(path);
    if (const XpResult result = file.Open(XpOpenRead))
        return result;
    return profile.Read(&file);
}

constexpr char standardProfile[] = "Quor_sRGB.icc";

// The tables for both kinds of pictures, made when they are first needed.
class Screen
{
public:
    bool SetProfile(const XpString& path)
    {
        XpMatrixProfile profile;
        const bool isKnown = !path.IsEmpty() && ReadProfile(path, profile) == XpOK;
        if (!isKnown)
            (void)ReadProfile(XpGetResourcePath(standardProfile), profile);
        const std::lock_guard guard(m_lock);
        m_profile = profile;
        m_isSet = true;
        m_tables = {};
        ++m_changes;
        return isKnown;
    }

    std::shared_ptr<const Tables> GetTables(XpDisplayProfile picture)
    {
        const std::lock_guard guard(m_lock);
        std::shared_ptr<const Tables>& tables = m_tables[picture == XpDisplayProfile::WorkingSpace];
        if (tables)
            return tables;
        const char* name =
            picture == XpDisplayProfile::WorkingSpace ? "Quor_PLV_Internal.icc" : standardProfile;
        XpMatrixProfile profile;
        (void)ReadProfile(XpGetResourcePath(name), profile);
        if (!m_isSet)
            (void)ReadProfile(XpGetResourcePath(standardProfile), m_profile);
        m_isSet = true;
        return tables = MakeTables(profile, m_profile);
    }

    unsigned GetChanges() const { return m_changes; }

private:
    std::mutex m_lock; // guards what follows
    XpMatrixProfile m_profile;
    bool m_isSet = false;
    std::array<std::shared_ptr<const Tables>, 2> m_tables;
    std::atomic<unsigned> m_changes = 0;
};

Screen screen;

} // namespace

ScreenColors::ScreenColors(XpDisplayProfile profile) : m_tables(screen.GetTables(profile)) {}

void ScreenColors::ConvertRow(const uchar* source, QRgb* target, int count) const
{
    const Tables& tables = *m_tables;
    constexpr Light lowest = {darkest, darkest, darkest, darkest};
    constexpr Light highest = {1, 1, 1, 1};
    for (int x = 0; x < count; ++x, source += 4) {
        Light light = tables.decode[0][source[0]] + tables.decode[1][source[1]] + tables.decode[2][source[2]];
        light = light > lowest ? light : lowest;
        light = light < highest ? light : highest;
        const Places places = (std::bit_cast<Places>(light) >> droppedBits) - firstPlace;
        target[x] = qRgb(tables.encode[0][size_t(places[0])], tables.encode[1][size_t(places[1])],
                         tables.encode[2][size_t(places[2])]);
    }
}

QImage WrapImage(const XpSharedPtr<XpDisplayImage>& image)
{
    if (!image || !image->pixels)
        return {};
    auto* holder = new XpSharedPtr<XpDisplayImage>(image); // deleted with the last copy of the QImage
    const auto release = [](void* held) { delete static_cast<XpSharedPtr<XpDisplayImage>*>(held); };
    return {static_cast<const uchar*>(image->pixels),
            image->width,
            image->height,
            image->rowBytes,
            image->premultiplied ? QImage::Format_RGBA8888_Premultiplied : QImage::Format_RGBA8888,
            release,
            holder};
}

QImage ConvertForScreen(const QImage& picture, const QRect& area, XpDisplayProfile profile)
{
    const QRect visible = area & picture.rect();
    QImage converted(visible.size(), QImage::Format_RGB32);
    if (converted.isNull())
        return {};
    converted.setDevicePixelRatio(picture.devicePixelRatio());
    const ScreenColors colors(profile);

    uchar* const target = converted.bits(); // once: it would look for other users of the image each time
    const qsizetype targetBytes = converted.bytesPerLine();
    const int rowsOfOneThread = std::max(1, pixelsOfOneThread / visible.width());
    quor_velmic::VmForRows(0, visible.height() - 1, rowsOfOneThread, [&](int top, int bottom) {
        for (int y = top; y <= bottom; ++y)
            colors.ConvertRow(picture.constScanLine(visible.y() + y) + ptrdiff_t{4} * visible.x(),
                              reinterpret_cast<QRgb*>(target + targetBytes * y), visible.width());
    });
    return converted;
}

QImage ConvertForScreen(const QImage& picture, XpDisplayProfile profile)
{
    return ConvertForScreen(picture, picture.rect(), profile);
}

QImage ConvertForScreen(const XpSharedPtr<XpDisplayImage>& image)
{
    return image ? ConvertForScreen(WrapImage(image), image->GetProfile()) : QImage();
}

bool SetScreenProfile(const XpString& path)
{
    return screen.SetProfile(path);
}

unsigned GetScreenProfileCount()
{
    return screen.GetChanges();
}
