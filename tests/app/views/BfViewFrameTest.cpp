#include "BfViewFrame.h"

#include "BfDocument.h"
#include "Window.h"

#include <gtest/gtest.h>

TEST(BfViewFrame, PassesOnWhatConcernsTheWindow)
{
    const auto shown = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    const auto other = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/other.PNX"));
    const auto closed = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/closed.PNX"));
    closed->SetOpen(false);
    const auto progress = [](const XpSharedPtr<BfDocument>& document) {
        return std::make_shared<BfNotificationProgress>(document, BF_NOTIFY_RENDERING_PROGRESS, nullptr);
    };
    const struct
    {
        const char* name;
        XpSharedPtr<BfDocument> shown;
        XpSharedPtr<BfNotification> notification;
        bool isPassedOn, isHandled;
    } cases[] = {
        {"zoom", shown, MakeEvent(BF_NOTIFY_ZOOM_CHANGED, shown), true, true},
        {"colour", shown, MakeEvent(BF_NOTIFY_PIXEL_INFO_READY, shown), true, true},
        {"progress", shown, progress(shown), true, true},
        {"picture", shown, MakeEvent(BF_NOTIFY_IMAGE_UPDATED, shown), false, false},
        {"another document", shown, MakeEvent(BF_NOTIFY_ZOOM_CHANGED, other), false, false},
        {"closed document", closed, progress(closed), false, false},
        {"prompt", shown, std::make_shared<BfNotificationError>(shown, BF_COMMAND_SAVE, nullptr), false,
         false},
        {"lightbox", nullptr,
         std::make_shared<BfLightboxNotification>(nullptr, BF_NOTIFY_LIGHTBOX_UPDATE, nullptr, false, true),
         true, false},
    };
    for (const auto& c : cases) {
        Window<BfViewFrame> window;
        window->SetDocument(c.shown);
        window->Update(c.notification);
        EXPECT_EQ(window.TakeCalls().size(), size_t(c.isPassedOn)) << c.name;
        EXPECT_EQ(c.notification->IsHandled(), c.isHandled) << c.name;
    }
}
