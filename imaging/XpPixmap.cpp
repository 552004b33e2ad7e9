#include "XpPixmap.h"

#include <atomic>

static std::atomic<XpNamedImageLoader> namedImageLoader{nullptr};

void XpSetNamedImageLoader(XpNamedImageLoader loader)
{
    namedImageLoader = loader;
}

XpPixmapNSImageRGBA8NonPremultiplied* XpLoadNamedImage(const char* name)
{
    const XpNamedImageLoader loader = namedImageLoader;
    return loader && name ? loader(name) : nullptr;
}
