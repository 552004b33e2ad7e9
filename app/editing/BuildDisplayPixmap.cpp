#include "BuildDisplayPixmap.h"

#include "BfDocument.h"

bool BuildDisplayPixmap(const XpSharedPtr<BfDocument>& document, bfPixmapType type, int imageIndex)
{
    if (!document)
        return false;
    const BfImage& image = *document->GetImage(imageIndex);
    bool isComplete = true;
    for (const bfImageResolution resolution :
         {BF_RESOLUTION_SMALL, BF_RESOLUTION_PREVIEW, BF_RESOLUTION_FULL}) {
        const XpSharedPtr<BfPixmap> source = image.GetSourcePixmap(resolution);
        if (!source)
            continue;
        if (source->GetTileArray()->IsEmpty()) {
            const XpSize tileSize = resolution == BF_RESOLUTION_SMALL
                                        ? XpSize{source->GetWidth(), source->GetHeight()}
                                        : document->GetImageInformation()->GetTileSize();
            (void)BuildTileGrid(source, tileSize, *source->GetTileArray(), image.GetMargin(resolution));
            source->GetTileArray()->ValidateAll();
        }
        isComplete = isComplete && image.GetPixmap(type, resolution);
    }
    return isComplete;
}
