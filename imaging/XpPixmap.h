#pragma once

#include "XpDisplayImage.h"
#include "XpPixelMemory.h"
#include "XpPlane.h"
#include "XpResult.h"
#include "XpSharedPtr.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <memory>
#include <new>
#include <utility>

// A raster image in memory. The pixels lie in one block, rows unpadded, so that a whole picture
// can be copied with one copy of `bytes` bytes. A pixmap belongs to one thread at a time.
class XpPixmapBase
{
public:
    unsigned char* buffer = nullptr;
    xpint32 bytes = 0;
    xpint32 width = 0;
    xpint32 height = 0;

    XpPixmapBase() = default;
    XpPixmapBase(const XpPixmapBase&) = delete;
    XpPixmapBase& operator=(const XpPixmapBase&) = delete;
    virtual ~XpPixmapBase() = default;

    // Empties the pixmap first, so that a failure leaves it empty: XpErrNoMemory, also for sizes
    // below 0 and blocks of 2 GiB and more.
    [[nodiscard]] virtual XpResult Create(xpint32 width, xpint32 height) = 0;
    virtual void Destroy() = 0;
    // A copy of the same kind, owned by the caller; null when there is no memory.
    virtual XpPixmapBase* Clone() const = 0;

    // Plane 0 holds the pixels; planes 1 to 3 exist with size 0. Null while the pixmap is empty.
    virtual XpPlaneBase* GetPlane(xpint32 index) const = 0;
    xpint32 GetPlaneCount() const { return 1; }
    virtual xpint32 GetPlaneDepth(xpint32 index) const = 0;
    virtual xpint32 GetPlaneComponentDepth(xpint32 index) const = 0;
    virtual xpint32 GetPlaneNumComponents(xpint32 index) const = 0;
    virtual xpint32 GetPlanePixelFlags(xpint32 index) const = 0;

    // The image that a view paints; empty for pixmaps that are not made for the screen. Each Create
    // makes a new one, and an old one lives as long as somebody holds it.
    virtual XpSharedPtr<XpDisplayImage> GetPrivateHandle() const = 0;
    XpSharedPtr<XpDisplayImage> GetBitmapRep() const { return GetPrivateHandle(); }
};

// Plain memory, all 0 at first: several callers fill a picture only partly, and the rest has to be black.
class XpDefaultAllocator
{
public:
    static constexpr int firstValue = 0; // of all bytes of a new picture, unless it was given its memory
    // The memory, with the function that frees it.
    using Block = std::unique_ptr<unsigned char, void (*)(void*)>;

    XpDefaultAllocator() = default;
    explicit XpDefaultAllocator(Block block) : m_block(std::move(block)) {}

    unsigned char* Allocate(xpint32 width, xpint32 height, xpint32 rowBytes)
    {
        static_cast<void>(width);
        if (!m_block)
            m_block = {static_cast<unsigned char*>(XpAllocatePixels(size_t(rowBytes) * size_t(height))),
                       std::free};
        return m_block.get();
    }
    void Free() { m_block = {nullptr, std::free}; }
    XpSharedPtr<XpDisplayImage> GetPrivateHandle() const { return {}; }
    void NotifyUpdatedInRect(const XpRect&) const {}

private:
    Block m_block{nullptr, std::free};
};

// The block is the pixels of a display image, opaque white at first.
template <bool premultiplied>
class XpDisplayAllocator
{
public:
    static constexpr int firstValue = 0xFF;

    unsigned char* Allocate(xpint32 width, xpint32 height, xpint32)
    {
        m_image =
            XpSharedPtr<XpDisplayImage>(new (std::nothrow) XpDisplayImage(width, height, premultiplied));
        return m_image ? m_image->pixels : nullptr;
    }
    void Free() { m_image = XpSharedPtr<XpDisplayImage>(); }
    XpSharedPtr<XpDisplayImage> GetPrivateHandle() const { return m_image; }
    void NotifyUpdatedInRect(const XpRect& rect) const
    {
        if (m_image)
            m_image->NotifyUpdatedInRect(rect);
    }

private:
    XpSharedPtr<XpDisplayImage> m_image;
};

template <class Pixel, class Allocator>
class XpPixmap final : public XpPixmapBase
{
public:
    using PixelType = Pixel;
    using Component = typename Pixel::Component;
    static constexpr xpint32 components = Pixel::components;

    XpPixmap() = default;
    ~XpPixmap() override { Destroy(); }

    XpResult Create(xpint32 newWidth, xpint32 newHeight) override
    {
        const XpResult result = CreateZeroed(newWidth, newHeight);
        if (result == XpOK && Allocator::firstValue != 0)
            std::memset(buffer, Allocator::firstValue, size_t(bytes));
        return result;
    }

    // Makes a picture whose bytes are all 0, which takes hardly any time. For callers that write every pixel
    // anyway.
    [[nodiscard]] XpResult CreateZeroed(xpint32 newWidth, xpint32 newHeight)
    {
        return CreateIn(Allocator(), newWidth, newHeight);
    }

    // Uses the allocator's block if it has one, which must be large enough and keeps its bytes.
    [[nodiscard]] XpResult CreateIn(Allocator allocator, xpint32 newWidth, xpint32 newHeight)
    {
        Destroy();
        if (newWidth < 0 || newHeight < 0)
            return XpErrNoMemory;
        const int64_t rowBytes = int64_t{newWidth} * int64_t{sizeof(Pixel)};
        const int64_t limit = std::numeric_limits<xpint32>::max();
        if (rowBytes > limit || (newHeight && rowBytes > limit / newHeight))
            return XpErrNoMemory;
        m_allocator = std::move(allocator);
        buffer = m_allocator.Allocate(newWidth, newHeight, xpint32(rowBytes));
        if (!buffer) {
            m_allocator.Free();
            return XpErrNoMemory;
        }
        bytes = xpint32(rowBytes * newHeight);
        width = newWidth;
        height = newHeight;
        m_pixels.data = buffer;
        m_pixels.width = newWidth;
        m_pixels.height = newHeight;
        m_pixels.widthBytes = xpint32(rowBytes);
        for (auto& plane : m_placeholders)
            plane.data = buffer + bytes;
        return XpOK;
    }

    void Destroy() override
    {
        m_allocator.Free();
        buffer = nullptr;
        bytes = width = height = 0;
    }

    XpPixmap* Clone() const override
    {
        auto* copy = new (std::nothrow) XpPixmap;
        if (copy && buffer) {
            if (copy->CreateZeroed(width, height) != 0) {
                delete copy;
                return nullptr;
            }
            std::memcpy(copy->buffer, buffer, size_t(bytes));
        }
        return copy;
    }

    XpPlaneBase* GetPlane(xpint32 index) const override
    {
        if (!buffer)
            return nullptr;
        return index == 0 ? static_cast<XpPlaneBase*>(&m_pixels) : &m_placeholders[size_t(index - 1)];
    }
    xpint32 GetPlaneDepth(xpint32 index) const override { return Described(index).GetPlaneDepth(); }
    xpint32 GetPlaneComponentDepth(xpint32 index) const override
    {
        return Described(index).GetPlaneComponentDepth();
    }
    xpint32 GetPlaneNumComponents(xpint32 index) const override
    {
        return Described(index).GetPlaneNumComponents();
    }
    xpint32 GetPlanePixelFlags(xpint32 index) const override { return Described(index).GetPlanePixelFlags(); }

    XpSharedPtr<XpDisplayImage> GetPrivateHandle() const override { return m_allocator.GetPrivateHandle(); }
    // To be called after writing pixels of a pixmap that is drawn on screen.
    void NotifyUpdated() const { NotifyUpdatedInRect({0, 0, width, height}); }
    void NotifyUpdatedInRect(const XpRect& rect) const { m_allocator.NotifyUpdatedInRect(rect); }

    Component* Row(xpint32 y) const { return m_pixels.template Row<Component>(y); }

    // Exchanges the pixels and the display image.
    void Swap(XpPixmap& other)
    {
        std::swap(buffer, other.buffer);
        std::swap(bytes, other.bytes);
        std::swap(width, other.width);
        std::swap(height, other.height);
        std::swap(m_allocator, other.m_allocator);
        std::swap(m_pixels, other.m_pixels);
        std::swap(m_placeholders, other.m_placeholders);
    }

private:
    const XpPlaneBase& Described(xpint32 index) const
    {
        return index == 0 ? static_cast<const XpPlaneBase&>(m_pixels) : m_placeholders[size_t(index - 1)];
    }

    Allocator m_allocator;
    mutable XpPlane<Pixel> m_pixels;
    mutable std::array<XpPlane<XpPixelNull<Component>>, 3> m_placeholders;
};

using XpPixmapRGB8 = XpPixmap<XpPixelRGB<unsigned char>, XpDefaultAllocator>;
using XpPixmapRGB16 = XpPixmap<XpPixelRGB<uint16_t>, XpDefaultAllocator>;
using XpPixmapYCbCr8 = XpPixmap<XpPixelYCbCr<unsigned char>, XpDefaultAllocator>;
using XpPixmapNSImageRGBA8 = XpPixmap<XpPixelRGBA<unsigned char>, XpDisplayAllocator<true>>;
using XpPixmapNSImageRGBA8NonPremultiplied = XpPixmap<XpPixelRGBA<unsigned char>, XpDisplayAllocator<false>>;

// Reads a picture of the program's resources; the shell installs it, since the core decodes no PNG.
using XpNamedImageLoader = XpPixmapNSImageRGBA8NonPremultiplied* (*)(const char* name);
void XpSetNamedImageLoader(XpNamedImageLoader loader);
// A new pixmap owned by the caller; null when there is no such picture or no loader.
XpPixmapNSImageRGBA8NonPremultiplied* XpLoadNamedImage(const char* name);
