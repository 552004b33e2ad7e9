#pragma once

namespace TIFFTagParser {
class TIFFIFD;
}

namespace quor_velmic {

struct Property;

// Files of format 0x2100 from models 2 and 256 describe their development in tags and scales of their own.
// The two readers turn them into what newer files hold.

constexpr bool IsOldModel(int modelId)
{
    return modelId == 2 || modelId == 256;
}

// Over what the other readers put into the record of one picture style. `defaultColorMode` is the image's.
void ReadOldFormatProperties(const TIFFTagParser::TIFFIFD& mainDirectory,
                             const TIFFTagParser::TIFFIFD& modeDirectory, int defaultColorMode,
                             Property& record);

// These two models keep fixed presets beside those of the file, in every format.
void SetOldWhiteBalancePresets(const TIFFTagParser::TIFFIFD& mainDirectory, Property& record);

} // namespace quor_velmic
