#pragma once

#include "ApplicationController.h"
#include "BcLabelInfo.h"
#include "BfDocument.h"
#include "BmApplication.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "SingleInstance.h"
#include "Texts.h"
#include "WaitWithWindows.h"

#include <QApplication>
#include <QPushButton>
#include <QTimer>
#include <gtest/gtest.h>

#include <sys/stat.h>

// The whole program without a display, and a user who presses buttons in the dialogs that open. The thread
// sanitizer leaves these suites out: it doesn't see the locks of Qt, and would report all that passes through
// its queues.
class Program : public testing::Test
{
protected:
    Program()
    {
        qputenv("XDG_RUNTIME_DIR", m_folder.GetPath().c_str());
        chmod(m_folder.GetPath(), 0700);
        QObject::connect(&m_user, &QTimer::timeout, [this] { Answer(); });
        m_user.start(1);
    }
    ~Program() override
    {
        m_controller.reset();
        // After the user has quit, dialogs of the next test would close at once until the application's loop
        // has run again.
        QTimer::singleShot(0, [] { QApplication::exit(); });
        QApplication::exec();
        BcLabelInfo::GetInstance()
            .Close(); // or the next test would ask about labels that can't be saved any more
        EXPECT_TRUE(m_answers.isEmpty()) << "nobody has asked: " << m_answers.join(", ").toStdString();
    }

    // A picture whose samples rise, with one version to change beside that as shot.
    XpString MakeRawFile(const char* name, int brightness = 2000, bool hasStars = false) const
    {
        RawFileOptions options;
        for (int i = 0; i < options.width * options.height; ++i)
            options.mosaic.push_back(uint16_t(brightness + i * 3));
        RawFile raw(options);
        raw.AddWhiteBalancePresets();
        raw.MakeRewritable();
        if (hasStars)
            raw.makerNote.Set(0x2002, TagType::Long, {0});
        raw.makerNote.Set(0xB02C, TagType::Long, {48, 64}); // small previews, so that saving takes no time
        EXPECT_TRUE(raw.Save((m_folder / name).c_str()));
        return m_folder / name;
    }

    void Start(const QStringList& files)
    {
        m_controller = std::make_unique<ApplicationController>(m_parts, std::make_unique<SingleInstance>());
        m_controller->Start(files);
        if (!files.isEmpty())
            WaitFor([] { return BmDocumentController::current_doc() != nullptr; });
    }

    static BmDocumentController& Files() { return *BmGetDocumentController(); }
    static BmDocumentController::Summary File(unsigned index) { return Files().GetFiles().at(index); }
    static bool IsOpen(const XpString& path)
    {
        return std::ranges::any_of(Files().GetFiles(),
                                   [&](const auto& file) { return file->m_sourcePath == path; });
    }

    static int GetExposure()
    {
        const XpSharedPtr<BfDocument> document = BmDocumentController::current_doc();
        return document ? document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure : -1;
    }
    static void SetExposure(int value)
    {
        BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
        WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
        model.SetExposure(value);
        model.ApplyDevelopment();
        EXPECT_EQ(GetExposure(), value);
    }

    template <class Condition>
    static void WaitFor(Condition condition)
    {
        ASSERT_TRUE(WaitWithWindows(condition));
    }

    const ScratchFolder m_folder;
    BmParts m_parts;
    QStringList m_answers; // the buttons to press, one after the other
    std::unique_ptr<ApplicationController> m_controller;

private:
    void Answer()
    {
        const QWidget* const dialog = QApplication::activeModalWidget();
        if (!dialog || m_answers.isEmpty())
            return;
        for (QPushButton* const button : dialog->findChildren<QPushButton*>()) {
            if (button->isVisible() && button->text() == m_answers.front()) {
                m_answers.removeFirst();
                return button->click();
            }
        }
    }

    QTimer m_user;
};
