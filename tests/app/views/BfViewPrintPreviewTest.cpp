#include "BfViewPrintPreview.h"

#include "BfShell.h"
#include "FailingDisk.h"
#include "PictureFile.h"
#include "Program.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "WaitFor.h"
#include "Window.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

// A print preview, and a print dialog that takes its pages.
class PrintPreviewThreads : public testing::Test
{
protected:
    PrintPreviewThreads()
    {
        (void)quor_velmic::InitializeEngine(2);
        m_view->SetCallbacks(
            [](XpSharedPtr<BfNotification>* event, void* context) {
                return static_cast<PrintPreviewThreads*>(context)->Take(**event);
            },
            nullptr, this);
    }
    ~PrintPreviewThreads() override
    {
        ReleaseViewPeer(m_view);
        m_program.notifications.Stop();
        (void)quor_velmic::TerminateEngine();
    }

    bool Take(const BfNotification& event)
    {
        m_codes.push_back(event.GetCode());
        if (const auto* picture = event.GetValueOf<BfPrintPicture>())
            m_pages.push_back(*picture);
        if (m_onPage)
            m_onPage();
        m_isFinished = event.GetCode() == BF_NOTIFY_PRINT_FINISHED;
        BfWakeWaiters();
        return true;
    }
    void WaitForEnd()
    {
        EXPECT_TRUE(BfWaitUntil([this] { return m_isFinished.load(); }, patience.count()));
    }

    // 400 x 300, with a white field from (300, 200) on.
    XpString WriteJpeg(const char* name) const
    {
        std::vector<uint8_t> rgb;
        for (int i = 0; i < 400 * 300; ++i)
            rgb.insert(rgb.end(), 3, uint8_t(i % 400 >= 300 && i / 400 >= 200 ? 250 : 40));
        const std::vector<uint8_t> file = EncodeJpeg(rgb, 400, 300, 95);
        return m_folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    }
    static XpSharedPtr<BcThumbnailItem> MakeItem(const XpString& path)
    {
        return std::make_shared<BcThumbnailItem>(path, 0, nullptr, nullptr);
    }

    // The place is given in parts of the width and height: 1 is the right or lower edge.
    static int GetRed(const BfPrintPicture& picture, double x, double y)
    {
        return picture->Row(int(y * picture->height))[4 * int(x * picture->width)];
    }

    Program m_program;
    const ScratchFolder m_folder;
    std::vector<int> m_codes;
    std::vector<BfPrintPicture> m_pages;
    std::function<void()> m_onPage;
    std::atomic<bool> m_isFinished = false;
    BfViewPrintPreview* const m_view = new BfViewPrintPreview;
};

} // namespace

TEST_F(PrintPreviewThreads, PrintThePartThatWasChosen)
{
    m_view->SetDocumentFile(WriteJpeg("a.JPG"));
    EXPECT_EQ(m_view->GetImageSize(), (XpSize{400, 300}));
    EXPECT_EQ(m_view->GetPrintJobTitle(), "a.JPG");
    m_view->SetPrintArea({300, 200, 400, 300}, 0);
    m_view->StartPrint();
    WaitForEnd();
    ASSERT_THAT(m_pages, SizeIs(1));
    EXPECT_EQ((XpSize{m_pages[0]->width, m_pages[0]->height}), (XpSize{100, 100}));
    EXPECT_GT(GetRed(m_pages[0], 0.1, 0.1), 200);
    EXPECT_GT(GetRed(m_view->GetPreview(), 0.1, 0.1), 200);

    m_view->SetPrintArea({0, 0, 400, 300}, 0);
    EXPECT_GT(GetRed(m_view->GetPreview(), 0.99, 0.7), 200);
    m_view->SetPrintArea({0, 0, 400, 300}, 10); // clockwise, so the white field goes down
    EXPECT_LT(GetRed(m_view->GetPreview(), 0.99, 0.7), 100);
}

TEST_F(PrintPreviewThreads, LeaveOutWhatCannotBeRead)
{
    const XpString raw = m_folder / "b.PNX";
    ASSERT_TRUE(RawFile(RawFileOptions()).Save(raw.c_str()));
    const XpSharedPtr<BcThumbnailItem> broken = MakeItem(m_folder.Write("c.JPG", "no picture"));
    const XpSharedPtr<BcThumbnailItem> onBadCard = MakeItem(WriteJpeg("d.JPG"));
    const FailingDisk disk(onBadCard->GetPath(), 1000);
    m_view->StartPluralPrint(
        {MakeItem(WriteJpeg("a.JPG")), broken, onBadCard, MakeItem(m_folder / "gone.PNX"), MakeItem(raw)});
    WaitForEnd();
    EXPECT_THAT(m_codes,
                ElementsAre(BF_NOTIFY_PRINT_NEW_PAGE, BF_NOTIFY_PRINT_NEW_PAGE, BF_NOTIFY_PRINT_FINISHED));
    EXPECT_EQ(m_pages.back()->width, 64);
    m_view->StartPluralPrint({}); // waits for the thread, which tells the user last
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_THAT(messages, SizeIs(1));
    EXPECT_THAT(messages[0].c_str(),
                AllOf(HasSubstr("“c.JPG” was left out. It is damaged"),
                      HasSubstr("“d.JPG” could not be read"), HasSubstr("“gone.PNX” no longer exists")));
}

TEST_F(PrintPreviewThreads, StopWhenTheUserWantsThat)
{
    const XpSharedPtr<BcThumbnailItem> item = MakeItem(WriteJpeg("a.JPG"));
    m_onPage = [this] {
        m_view->Update(MakeEvent(BF_NOTIFY_PROGRESS_ABORT, {}, BfMakeData(BF_COMMAND_SAVE)));
        if (m_pages.size() == 2)
            m_view->Update(MakeEvent(BF_NOTIFY_PROGRESS_ABORT, {}, BfMakeData(BF_COMMAND_PRINT)));
    };
    m_view->StartPluralPrint({item, item, item, item});
    WaitForEnd();
    EXPECT_THAT(m_codes, ElementsAre(BF_NOTIFY_PRINT_NEW_PAGE, BF_NOTIFY_PRINT_NEW_PAGE,
                                     BF_NOTIFY_PRINT_ABORTED, BF_NOTIFY_PRINT_FINISHED));
    EXPECT_THAT(m_program.log.TakeMessages(), SizeIs(0));
}
