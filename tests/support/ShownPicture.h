#pragma once

#include "BfDocument.h"
#include "BfPixmapCache.h"
#include "Program.h"
#include "Window.h"

#include <gtest/gtest.h>

// The program with a picture of 1600 x 1200 pixels in its window. Nothing is developed.
class ShownPicture : public testing::Test
{
protected:
    ShownPicture()
    {
        ShowPixmap(1600, 1200, BF_RESOLUTION_FULL);
        BfDocument::SetCurrent(m_document);
    }
    ~ShownPicture() override { BfDocument::SetCurrent({}); }

    XpSharedPtr<BfPixmap> ShowPixmap(xpint32 width, xpint32 height, bfImageResolution resolution)
    {
        const auto pixmap = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
        EXPECT_EQ(pixmap->Resize(width, height), XpOK);
        m_document->GetImage(0)->SetPixmap(pixmap, resolution);
        return pixmap;
    }

    // Gives an event to all view models, and waits for what they make of it.
    void Post(bfNotificationCode code, const XpSharedPtr<BfDocumentObject>& sender = {})
    {
        BfPostEvent(sender, code);
        (void)m_program.log.Take();
    }

    Program m_program;
    const XpSharedPtr<BfDocument> m_document =
        BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    BfViewSettings& m_settings = *m_document->GetViewSettings();
};
