#pragma once

class XpAbstractFile;

// What a JPEG or TIFF file holds beside the picture that opens, in red, green and blue. None of it goes along
// when that picture is saved.
struct XpFileExtras
{
    bool hasLayers = false;
    bool hasTransparency = false;
    bool hasSelections = false; // which editors store as samples beside the colours
    bool hasPages = false;      // further pictures; small copies of the first one don't count
    bool hasInks = false;       // the picture is made for a printing press

    // Reads directories only, not what they point to.
    static XpFileExtras Find(XpAbstractFile* file);
};
