#include "XpSrgbConversion.h"

#include "XpColorProfile.h"
#include "XpColorTransform.h"

namespace {

// Between linear colours, in units of 1/1024.
using Matrix = int32_t[3][3];

// Only 256 levels go in and out, so small tables replace the big ones and stay in the cache.
struct Tables
{
    Tables()
    {
        const uint16_t* powerDecode = XpGetGammaTable(XpPowerDecode);
        const uint16_t* srgbEncode = XpGetGammaTable(XpSrgbEncode);
        for (int i = 0; i < 256; ++i)
            decode[i] = powerDecode[i * 257];
        for (int i = 0; i < 65536; ++i)
            encode[i] = static_cast<unsigned char>(srgbEncode[i] >> 8);
    }
    int32_t decode[256];
    unsigned char encode[65536];
};

void Convert(XpPixmapNSImageRGBA8* pixmap, const Matrix& matrix)
{
    static const Tables tables;
    for (xpint32 y = 0; y < pixmap->height; ++y) {
        unsigned char* pixel = pixmap->Row(y);
        for (xpint32 x = 0; x < pixmap->width; ++x, pixel += 4) {
            const int32_t r = tables.decode[pixel[0]];
            const int32_t g = tables.decode[pixel[1]];
            const int32_t b = tables.decode[pixel[2]];
            for (int i = 0; i < 3; ++i) {
                const int32_t value = (matrix[i][0] * r + matrix[i][1] * g + matrix[i][2] * b) >> 10;
                pixel[i] = tables.encode[std::clamp(value, 0, 65535)];
            }
        }
    }
}

} // namespace

void ConvertAdobeRGBToSrgb(XpPixmapNSImageRGBA8* pixmap)
{
    Convert(pixmap, {{1432, -408, 0}, {0, 1024, 0}, {0, -44, 1068}});
}

void ConvertWideGamutToSrgb(XpPixmapNSImageRGBA8* pixmap)
{
    Convert(pixmap, {{1871, -902, 55}, {-210, 1323, -89}, {-8, -89, 1121}});
}

void ConvertWorkingSpaceToSrgb(XpPixmapNSImageRGBA8* pixmap)
{
    Convert(pixmap, {{1789, -853, 88}, {-194, 1327, -109}, {-12, -92, 1128}});
}

void ConvertProfileToSrgb(XpPixmapNSImageRGBA8* pixmap, const XpColorProfile& profile)
{
    // Most pictures have this one, and their colours are right already.
    if (profile.FindColorSpace() == XpColorSpaceSrgb)
        return;
    const XpColorTransform transform(profile, XpPixels::RGBA8, XpColorProfile(XpColorSpaceSrgb),
                                     XpPixels::RGBA8);
    for (xpint32 y = 0; y < pixmap->height; ++y)
        transform.Convert(pixmap->Row(y), pixmap->Row(y), pixmap->width);
}
