#include "BfDocument.h"
#include "BfDocumentWriter.h"
#include "BfPictureFile.h"
#include "PictureFile.h"
#include "Program.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "XpPathText.h"

#include <gmock/gmock.h>

using testing::SizeIs;

namespace {

class BfDocumentControllerSaveThreads : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(quor_velmic::InitializeEngine(2), 0); }
    static void TearDownTestSuite() { quor_velmic::TerminateEngine(); }

    BfDocumentControllerSaveThreads() { m_program.configuration.SetExportDirPath(m_exports.GetPath()); }
    ~BfDocumentControllerSaveThreads() override { m_controller.CloseDocument(m_document); }

    void Open(const XpString& name, int size = 32)
    {
        const std::vector<uint8_t> jpeg =
            EncodeJpeg(std::vector<uint8_t>(size_t(size) * size * 3, 90), size, size, 90);
        const XpString path = m_folder.Write(name, {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
        XpResult result = XpErrGeneric;
        m_document = m_controller.OpenDocument(path, result);
        ASSERT_TRUE(m_document);
        (void)m_program.log.TakeMessages();
    }
    // The name of the written file.
    XpString Export(const BfExportParameters& parameters)
    {
        XpString path;
        const XpResult result = m_controller.ExportWithParameters(m_document, parameters, path);
        return result == XpOK && m_document->GetWriter()->Wait() == XpOK ? XpGetFileName(path) : "";
    }

    const ScratchFolder m_folder;
    const ScratchFolder m_exports;
    Program m_program;
    BfDocumentController& m_controller = m_program.controller;
    XpSharedPtr<BfDocument> m_document;
};

TEST_F(BfDocumentControllerSaveThreads, ExportsUnderAFreeName)
{
    ASSERT_NO_FATAL_FAILURE(Open("IMG.JPEG"));
    BfExportParameters parameters;
    EXPECT_STREQ(Export(parameters), "IMG.JPG");
    EXPECT_STREQ(Export(parameters), "IMG(1).JPG");
    EXPECT_STREQ(Export(parameters), "IMG(2).JPG");
    parameters.SetType(BF_FILE_KIND_TIFF);
    EXPECT_STREQ(Export(parameters), "IMG.TIF");
    parameters.SetType(0);
    EXPECT_STREQ(Export(parameters), "");
    EXPECT_EQ(m_exports.List(), "IMG(1).JPG IMG(2).JPG IMG.JPG IMG.TIF ");
}

TEST_F(BfDocumentControllerSaveThreads, ShortensANameByWholeCharacters)
{
    // 2 x 125 bytes and the extension fill the name; the export's number takes three more.
    XpString title;
    for (int i = 0; i < 125; ++i)
        title += "é";
    ASSERT_NO_FATAL_FAILURE(Open(title + ".jpg"));
    EXPECT_EQ(Export({}), title + ".JPG");
    EXPECT_EQ(Export({}), title.Mid(2, 248) + ".JPG");
    EXPECT_EQ(Export({}), title.Mid(2, 248) + "(1).JPG");
}

// The first save is neither cut short nor mixed with the second.
TEST_F(BfDocumentControllerSaveThreads, FinishesOneSaveBeforeTheNext)
{
    ASSERT_NO_FATAL_FAILURE(Open("a.jpg", 1000));
    ASSERT_EQ(m_controller.ExportTiff(false, m_document, m_exports / "a.tif", XpColorSpaceSrgb, 16, nullptr,
                                      0, false),
              XpOK);
    const XpSharedPtr<BfDocumentWriter> first = m_document->GetWriter();
    ASSERT_EQ(m_controller.ExportJpeg(false, m_document, m_exports / "a.jpg", XpColorSpaceSrgb, 3, nullptr, 0,
                                      false),
              XpOK);
    EXPECT_TRUE(first->IsFinished());
    EXPECT_EQ(first->GetResult(), XpOK);
    EXPECT_EQ(m_document->GetWriter()->Wait(), XpOK);
    EXPECT_EQ(m_exports.List(), "a.jpg a.tif ");
}

TEST_F(BfDocumentControllerSaveThreads, LeavesNoPictureHalfDeveloped)
{
    ASSERT_NO_FATAL_FAILURE(Open("a.jpg", 300));
    do {
        m_document->StartRendering();
    } while (!m_document->StopRendering()); // as a save does
    EXPECT_STREQ(Export({}), "a.JPG");
    m_document->WaitForFullRendering();
    EXPECT_FALSE(m_document->IsRendering());
}

// The browser writes stars into files that are open in the edit layout.
TEST_F(BfDocumentControllerSaveThreads, KeepsTheStarsThatAFileHasGotMeanwhile)
{
    RawFile raw({});
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {48, 64});
    raw.makerNote.Set(0x2002, TagType::Long, {1});
    XpString path = m_folder / "a.PNX";
    ASSERT_TRUE(raw.Save(path.c_str()));
    XpResult result = XpErrGeneric;
    m_document = m_controller.OpenDocument(path, result);
    ASSERT_TRUE(m_document);
    for (const int type : {BF_FILE_KIND_JPEG, BF_FILE_KIND_TIFF}) {
        BfExportParameters parameters;
        parameters.SetType(type);
        ASSERT_FALSE(Export(parameters).IsEmpty());
    }
    for (const XpString& file : {path, m_exports / "a.JPG", m_exports / "a.TIF"}) {
        SCOPED_TRACE(file);
        m_document = m_controller.OpenDocument(file, result);
        ASSERT_TRUE(m_document);
        ASSERT_EQ(XpImageIo::CreateByPathname(file)->SetRating(file, 4), XpOK);
        ASSERT_EQ(
            m_controller.SaveWithParameters(m_document, file, BfDocumentManager::GetOwnFormat(*m_document)),
            XpOK);
        ASSERT_EQ(m_document->GetWriter()->Wait(), XpOK);
        uint32_t stars = 0;
        EXPECT_EQ(XpImageIo::CreateByPathname(file)->GetRating(file, &stars), XpOK);
        EXPECT_EQ(stars, 4u);
    }
}

TEST_F(BfDocumentControllerSaveThreads, SavesOnlyWhatIsOpen)
{
    ASSERT_NO_FATAL_FAILURE(Open("a.jpg"));
    m_document->SetOpen(false);
    EXPECT_EQ(m_controller.SaveRaw(true, m_document, m_folder / "b.pnx", XpColorSpaceSrgb), XpErrGeneric);
    EXPECT_EQ(m_controller.SaveRaw(true, nullptr, m_folder / "b.pnx", XpColorSpaceSrgb), XpErrGeneric);
    EXPECT_THAT(m_program.log.TakeMessages(), SizeIs(0));
    m_document->SetOpen(true);
    // A JPEG file has no sensor data to write.
    ASSERT_EQ(m_controller.SaveRaw(true, m_document, m_folder / "b.pnx", XpColorSpaceSrgb), XpOK);
    EXPECT_EQ(m_document->GetWriter()->Wait(), XpErrFile);
    EXPECT_THAT(m_program.log.TakeMessages(), SizeIs(1));
    EXPECT_EQ(m_folder.List(), "a.jpg ");
}

} // namespace
