#include "BfViewInformation.h"

#include "BfLensTable.h"
#include "CBcThumbnailBrowser.h"
#include "PictureFile.h"
#include "ScratchFolder.h"
#include "ShownPicture.h"
#include "WaitFor.h"
#include "XpImageIo.h"

#include <gmock/gmock.h>

using testing::IsEmpty;

namespace {

class InformationThreads : public ShownPicture
{
protected:
    InformationThreads()
    {
        PictureInformation information;
        information.dateTime = "2024:09:21 17:42:08";
        const auto jpeg = EncodeJpeg(std::vector<uint8_t>(size_t{64} * 48 * 3, 200), 64, 48, 95, information);
        m_path = m_folder.Write("grey.JPG", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
    }

    // The value of a row, once there is one.
    XpString Await(const char* label)
    {
        XpString value;
        (void)WaitFor([&] {
            for (const auto& row : m_information->GetRows())
                if (row.label == BfGetString(label))
                    value = row.value;
            return !value.IsEmpty();
        });
        return value;
    }

    const ScratchFolder m_folder;
    XpString m_path;
    BfLensTable m_lenses;
    Window<BfViewInformation> m_information;
};

} // namespace

TEST_F(InformationThreads, ListThePictureOfTheLayout)
{
    // In the edit layout, the panel describes the document, whose tags are known already.
    m_program.settings.SetViewMode(BF_VIEW_MODE_EDIT);
    Post(BF_NOTIFY_VIEW_MODE_CHANGED);
    EXPECT_THAT(m_information->GetRows(), IsEmpty());
    m_document->GetImageInformation()->SetTagManager(
        XpImageIo::CreateByPathname(m_path)->GetTiffTagManager(m_path));
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    XpDateTime date;
    EXPECT_TRUE(date.Parse("2024:09:21 17:42:08", "%04d:%02d:%02d %02d:%02d:%02d"));
    EXPECT_EQ(Await("InformationPanel/3"), date.GetLocaleString());
    Post(BF_NOTIFY_BROWSER_ITEM_INFO_CHANGED); // the browser, which nobody sees, has another folder
    EXPECT_EQ(Await("InformationPanel/3"), date.GetLocaleString());
    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_THAT(m_information->GetRows(), IsEmpty());

    // In the browser, it describes the current picture.
    m_program.settings.SetViewMode(BF_VIEW_MODE_THUMBNAIL);
    Window<CBcThumbnailBrowser> grid;
    grid->SetFolder(m_folder.GetPath());
    EXPECT_EQ(Await("InformationPanel/0"), "grey.JPG");
}
