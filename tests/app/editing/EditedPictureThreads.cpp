#include "BfCommandDevelopment.h"
#include "BfCommandRotate.h"
#include "BfCommandUnfinished.h"
#include "BfCommandVersionAdd.h"
#include "BfDocument.h"
#include "BfDocumentWriter.h"
#include "BfViewRenderPlan.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "Program.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "WaitFor.h"
#include "XpImageIo.h"
#include "XpSingleLock.h"

#include <gtest/gtest.h>
#include <malloc.h>

using quor_velmic::VmUserParameter;

namespace {

// Asks for the development of whatever has changed, as the window does.
class ImagePane : public IBfNotificationObserver
{
public:
    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        const XpSharedPtr<BfDocument> document = notification->GetDocument();
        switch (notification->GetCode()) {
        case BF_NOTIFY_DOCUMENT_LOADED:
        case BF_NOTIFY_IMAGE_GEOMETRY_CHANGED:
        case BF_NOTIFY_DEVELOPMENT_CHANGED:
            BfGetDocumentController()->PrepareViewPixmap(document, {});
            break;
        default:
            break;
        }
    }
};

// A picture in the hands of a user, from the file on the disk to the file on the disk.
class EditedPictureThreads : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(quor_velmic::InitializeEngine(), 0); }
    static void TearDownTestSuite() { quor_velmic::TerminateEngine(); }

    EditedPictureThreads()
    {
        m_program.notifications.AddObserver(&m_pane);
        RawFileOptions options;
        for (int i = 0; i < options.width * options.height; ++i)
            options.mosaic.push_back(uint16_t(2000 + i * 3 + i % 7 * 300));
        RawFile raw(options);
        raw.AddWhiteBalancePresets();
        raw.MakeRewritable();
        raw.makerNote.Set(0xB02C, TagType::Long, {48, 64}); // small previews, so that saving takes no time
        EXPECT_TRUE(raw.Save(m_path.c_str()));
    }
    ~EditedPictureThreads() override { m_program.controller.CloseDocument(m_document); }

    void Open()
    {
        XpResult result = XpErrGeneric;
        m_document = m_program.controller.OpenDocument(m_path, result);
        ASSERT_EQ(result, XpOK);
    }
    // As the sliders do it: one command for each position, and one step of the history at the end.
    void Drag(int32_t VmUserParameter::*setting, int id, std::initializer_list<int> positions)
    {
        for (const int position : positions) {
            BfDevelopmentParameters parameters(m_document->GetImage(0)->GetDevelopmentParameters());
            parameters.GetUserParameter()->*setting = position;
            BfExecuteCommand(std::make_shared<BfCommandUnfinished>(
                std::make_shared<BfCommandDevelopment>(m_document, id, parameters)));
        }
        m_document->GetCommandHistory()->FinishUnfinished();
    }
    const VmUserParameter& Settings()
    {
        return *m_document->GetImage(0)->GetDevelopmentParameters().GetUserParameter();
    }
    // The samples as they are stored.
    std::string SensorData() const
    {
        const quor_velmic::FileHandle file(fopen(m_path, "rb"));
        std::unique_ptr<quor_velmic::IVmImage> image;
        EXPECT_EQ(quor_velmic::OpenImage(image, file.get(), quor_velmic::VmImageTypePNX), 0);
        EXPECT_EQ(image->Load(file.get()), 0);
        const auto& raw = dynamic_cast<const quor_velmic::VmPNX&>(*image);
        return ReadWholeFile(m_path).substr(raw.GetRawOffset(), raw.GetRawLength());
    }

    const ScratchFolder m_folder;
    const XpString m_path = m_folder / "IMG_1.PNX";
    ImagePane m_pane; // outlives the notifications
    Program m_program;
    XpSharedPtr<BfDocument> m_document;
};

TEST_F(EditedPictureThreads, HasThumbnailsOfItsVersionsAsTheyWereLeft)
{
    ASSERT_NO_FATAL_FAILURE(Open());
    const BfVersionStack& versions = *m_document->GetVersionStack();
    const auto getBrightness = [&](xpint32 id) {
        const auto thumbnail = versions.Find(id)->GetThumbnail();
        return thumbnail ? thumbnail->Row(thumbnail->height / 2)[4 * (thumbnail->width / 2) + 1] : -1;
    };
    ASSERT_TRUE(WaitFor([&] { return getBrightness(0) >= 0 && getBrightness(1) >= 0; }));
    const int asShot = getBrightness(0);

    // Each is left before the picture of its last change is there.
    {
        const XpSingleLock operation(m_document->GetOperationLock());
        Drag(&VmUserParameter::Exposure, BF_COMMAND_DEVELOP_EXPOSURE, {-100, -200});
        BfExecuteCommand(std::make_shared<BfCommandVersionAdd>(m_document, 1));
    }
    ASSERT_EQ(versions.GetEditedId(), 2);
    EXPECT_TRUE(WaitFor([&] { return getBrightness(1) < asShot && getBrightness(2) < asShot; }));
    {
        const XpSingleLock operation(m_document->GetOperationLock());
        Drag(&VmUserParameter::Exposure, BF_COMMAND_DEVELOP_EXPOSURE, {100, 200});
        m_program.controller.EditVersion(m_document, 0);
    }
    EXPECT_TRUE(WaitFor([&] { return getBrightness(2) > asShot; }));
    EXPECT_LT(getBrightness(1), asShot);
    EXPECT_EQ(getBrightness(0), asShot);
}

TEST_F(EditedPictureThreads, IsAsItWasLeftWhenItOpensAgain)
{
    const std::string sensorData = SensorData();
    ASSERT_NO_FATAL_FAILURE(Open());
    BfDocumentController& controller = m_program.controller;

    // Beside the picture as it was shot, a file has one version for the user to change.
    BfVersionStack* versions = m_document->GetVersionStack();
    ASSERT_EQ(versions->GetCount(), 2u);
    ASSERT_EQ(versions->GetEditedId(), 1);
    Drag(&VmUserParameter::Exposure, BF_COMMAND_DEVELOP_EXPOSURE, {30, 60, 90});
    EXPECT_EQ(controller.Undo(m_document), XpOK);
    EXPECT_EQ(Settings().Exposure, 0);
    EXPECT_EQ(controller.Redo(m_document), XpOK);
    EXPECT_EQ(Settings().Exposure, 90);
    BfExecuteCommand(std::make_shared<BfCommandVersionAdd>(m_document, 1));
    Drag(&VmUserParameter::Saturation, BF_COMMAND_DEVELOP_SATURATION, {-20, -40});
    BfExecuteCommand(std::make_shared<BfCommandRotateLeft90>(m_document));

    const XpString exported = m_folder / "IMG_1.JPG";
    ASSERT_EQ(controller.ExportJpeg(false, m_document, exported, XpColorSpaceSrgb, 3, nullptr, 0, false),
              XpOK);
    EXPECT_EQ(m_document->GetWriter()->Wait(), XpOK);
    XpSize size;
    EXPECT_EQ(XpImageIo::CreateByPathname(exported)->GetAvailableDimension(exported, &size), XpOK);
    EXPECT_EQ(size, (XpSize{48, 64}));

    ASSERT_EQ(controller.SaveRaw(true, m_document, m_path, XpColorSpaceSrgb), XpOK);
    EXPECT_EQ(m_document->GetWriter()->Wait(), XpOK);
    controller.ClearHistory(m_document);
    controller.CloseDocument(m_document);
    const XpSharedPtr<BfDocSummary> tab = m_program.manager.GetSummaryAt(0);
    EXPECT_EQ(m_program.manager.CloseSummary(tab, {}), XpOK);
    EXPECT_EQ(m_program.manager.GetSummaryCount(), 0);

    ASSERT_NO_FATAL_FAILURE(Open());
    EXPECT_NE(m_document->GetSummary(), tab);
    EXPECT_EQ(m_document->GetImageInformation()->GetOrientation(), 1);
    versions = m_document->GetVersionStack();
    EXPECT_EQ(versions->GetCount(), 3u);
    EXPECT_EQ(versions->GetEditedId(), 1);
    EXPECT_EQ(Settings().Exposure, 90);
    EXPECT_EQ(Settings().Saturation, 0);
    controller.EditVersion(m_document, 2);
    EXPECT_EQ(Settings().Exposure, 90);
    EXPECT_EQ(Settings().Saturation, -40);
    EXPECT_EQ(SensorData(), sensorData);

    (void)m_program.log.Take();
    m_document->WaitForFullRendering();
    const auto pixmap = controller.GetViewPixmap(m_document, BF_PIXMAP_DISPLAY, 0, BF_RESOLUTION_FULL, false);
    EXPECT_EQ(pixmap->GetWidth(), 48);
    EXPECT_LT(pixmap->GetXpPixmap()->Row(63)[1], pixmap->GetXpPixmap()->Row(0)[4 * 47 + 1]);
    EXPECT_EQ(m_folder.List(), "IMG_1.JPG IMG_1.PNX ");
    EXPECT_TRUE(m_program.log.TakeMessages().empty());
}

TEST_F(EditedPictureThreads, CostsMemoryByTheChangeAndNotByThePicture)
{
    const auto usedMemory = [] {
        const struct mallinfo2 memory = mallinfo2();
        return memory.uordblks + memory.hblkhd;
    };
    ASSERT_NO_FATAL_FAILURE(Open());
    Drag(&VmUserParameter::Exposure, BF_COMMAND_DEVELOP_EXPOSURE, {1});
    (void)m_program.log.Take();
    m_document->WaitForFullRendering();
    m_program.notifications.RemoveObserver(&m_pane); // developing each step takes time, and nothing else
    const size_t before = usedMemory();
    for (int i = 0; i < 1000; ++i)
        Drag(&VmUserParameter::Exposure, BF_COMMAND_DEVELOP_EXPOSURE, {2 + i});
    (void)m_program.log.Take();
    EXPECT_EQ(m_document->GetCommandHistory()->GetUndoCount(), 1001);
    EXPECT_LT(usedMemory(), before + 10'000'000);
}

} // namespace
