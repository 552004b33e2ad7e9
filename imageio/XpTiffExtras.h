#pragma once

class XpAbstractFile;

// What a TIFF file holds beside the picture that opens. None of it goes along when that picture is saved.
struct XpTiffExtras
{
    bool hasLayers = false;
    bool hasTransparency = false;
    bool hasSelections = false; // which editors store as samples beside the colours
    bool hasPages = false;      // further pictures; small copies of the first one don't count

    // Nothing when this is no TIFF file. Reads directories only, not what they point to.
    static XpTiffExtras Find(XpAbstractFile* file);
};
