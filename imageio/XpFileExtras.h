#pragma once

class XpAbstractFile;

// What a JPEG or TIFF file holds besides the red, green and blue of the picture that is opened. All of this
// is lost when the picture is saved over the file.
struct XpFileExtras
{
    bool hasLayers = false;
    bool hasTransparency = false;
    bool hasSelections = false; // of an editor, which stores them as further samples of each pixel
    bool hasPages = false;      // further pictures; small copies of the first one don't count
    bool hasInks = false;       // the colours are those of printing inks (CMYK)

    // Reads directories and headers, but no pixels.
    static XpFileExtras Find(XpAbstractFile* file);
};
