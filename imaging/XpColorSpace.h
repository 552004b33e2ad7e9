#pragma once

#include "XpTypes.h"

// Colour spaces of pictures, in files and on the screen. Settings files hold these numbers.
enum XpColorSpace : xpint32
{
    XpColorSpaceUnknown = 0,
    XpColorSpaceSrgb = 1,
    XpColorSpaceAdobeRgb = 2,
    XpColorSpaceWideGamut = 3,    // with the white of D50
    XpColorSpaceWideGamutD65 = 4, // the working space of developed pictures
};

// Curves of 65,536 entries; index and value stand for i / 65535. An 8-bit value v is read at 257 v.
enum XpGammaCurve
{
    XpPowerDecode, // the power 563/256
    XpPowerEncode,
    XpSrgbDecode,
    XpSrgbEncode,
};
const uint16_t* XpGetGammaTable(XpGammaCurve curve);

// Makes the tables of the converters below; these do it themselves when it has not been called.
void BuildColorSpaceTables();

// From the working space of developed pictures (wide gamut, D65, power curve 563/256) to `colorSpace`.
void ConvertRGB8ForColorSpace(XpColorSpace colorSpace, unsigned r, unsigned g, unsigned b,
                              unsigned char* outR, unsigned char* outG, unsigned char* outB);
// The same for inputs in units of 1/16384. Outputs are 0 to 255.
void ConvertRGB16ForColorSpace(XpColorSpace colorSpace, unsigned r, unsigned g, unsigned b, int16_t* outR,
                               int16_t* outG, int16_t* outB);

// The steps of these converters, for loops over many pixels.
struct XpColorSteps
{
    const int16_t* decode; // to linear light; points to the entry for 0 in a table for -32768 to 32767
    const xpint32* matrix; // a row for each of red, green and blue
    const uint8_t* encode; // indexed by the sums that the matrix gives, >> 11 and limited to 16 bits
};
XpColorSteps XpGetColorSteps(XpColorSpace colorSpace);
