#pragma once

#include "XpTypes.h"

// The kinds of samples a plane holds, as a bit set.
enum XpPixelFlags : xpint32
{
    XpPixelR = 1,
    XpPixelG = 2,
    XpPixelB = 4,
    XpPixelA = 8,
    XpPixelY = 0x10,
    XpPixelCb = 0x20,
    XpPixelCr = 0x40,
};

template <class T>
struct XpPixelRGB
{
    using Component = T;
    static constexpr xpint32 components = 3;
    static constexpr xpint32 flags = XpPixelR | XpPixelG | XpPixelB;
    T r, g, b;
};

template <class T>
struct XpPixelRGBA
{
    using Component = T;
    static constexpr xpint32 components = 4;
    static constexpr xpint32 flags = XpPixelR | XpPixelG | XpPixelB | XpPixelA;
    T r, g, b, a;
};

template <class T>
struct XpPixelYCbCr
{
    using Component = T;
    static constexpr xpint32 components = 3;
    static constexpr xpint32 flags = XpPixelY | XpPixelCb | XpPixelCr;
    T y, cb, cr;
};

// Stands for a plane that a pixmap does not have.
template <class T>
struct XpPixelNull
{
    using Component = T;
    static constexpr xpint32 components = 1;
    static constexpr xpint32 flags = 0;
    T none;
};

// One plane of a pixmap, inside the pixmap's block. Pixel (x, y) starts at
// data + y * widthBytes + x * bytes per pixel; rows follow each other without a gap.
class XpPlaneBase
{
public:
    unsigned char* data = nullptr;
    xpint32 width = 0;
    xpint32 height = 0;
    xpint32 widthBytes = 0;

    virtual ~XpPlaneBase() = default;
    virtual xpint32 GetPlaneDepth() const = 0;
    virtual xpint32 GetPlaneComponentDepth() const = 0;
    virtual xpint32 GetPlaneNumComponents() const = 0;
    virtual xpint32 GetPlanePixelFlags() const = 0;
    xpint32 WidthBytes() const { return widthBytes; }

    template <class Component>
    Component* Row(xpint32 y) const
    {
        return reinterpret_cast<Component*>(data + int64_t{y} * widthBytes);
    }
};

template <class Pixel>
class XpPlane : public XpPlaneBase
{
public:
    xpint32 GetPlaneDepth() const override { return sizeof(Pixel) * 8; }
    xpint32 GetPlaneComponentDepth() const override { return sizeof(typename Pixel::Component) * 8; }
    xpint32 GetPlaneNumComponents() const override { return Pixel::components; }
    xpint32 GetPlanePixelFlags() const override { return Pixel::flags; }
};
