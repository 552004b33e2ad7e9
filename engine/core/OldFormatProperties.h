#pragma once

namespace TIFFTagParser {
class TIFFIFD;
}

namespace quor_velmic {

struct Property;

// Files of format 0x2100 from models 2 and 256 describe their development in tags and scales of their own.
// The functions below turn these into what newer files hold.

constexpr bool IsOldModel(int modelId)
{
    return modelId == 2 || modelId == 256;
}

// Replaces what the usual readers have put into a style's record. `defaultColorMode` is that of the image.
void ReadOldFormatProperties(const TIFFTagParser::TIFFIFD& mainDirectory,
                             const TIFFTagParser::TIFFIFD& modeDirectory, int defaultColorMode,
                             Property& record);

// Sets the white balance presets of these two models, most of them to fixed values. Files in newer formats
// need this, too, unless they hold the usual presets.
void SetOldWhiteBalancePresets(const TIFFTagParser::TIFFIFD& mainDirectory, Property& record);

} // namespace quor_velmic
