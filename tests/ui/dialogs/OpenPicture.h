#pragma once

#include "BfApplication.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "PictureFile.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

// The whole program without its window, and pictures of 600 x 400 fields in different colours.
class OpenPicture : public testing::Test
{
protected:
    OpenPicture()
    {
        qputenv("XDG_CACHE_HOME", (m_folder / "cache").c_str());
        BfCreateApplication();
    }
    ~OpenPicture() override { BfDestroyApplication(); }

    // The orientation is 1, or 6 for a picture that is shown upright, with 400 x 600 pixels.
    XpString WritePicture(const char* name, int orientation = 1) const
    {
        std::vector<uint8_t> rgb;
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < 600; ++x)
                rgb.insert(rgb.end(), {uint8_t(x / 50 * 20 + 10), uint8_t(y / 50 * 30 + 10), 128});
        const std::vector<uint8_t> file = EncodeJpeg(rgb, 600, 400, 95, {.orientation = orientation});
        return m_folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    }

    static XpSharedPtr<BfDocument> Open(const XpString& path)
    {
        auto document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
        document->SetReader(BfDocumentManager::CreateReader(document->GetFileKind()));
        EXPECT_EQ(BfGetDocumentController()->ReadDocument(document), XpOK);
        return document;
    }

    const ScratchFolder m_folder;
};
