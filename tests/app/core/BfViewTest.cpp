#include "BfView.h"

#include <gtest/gtest.h>

class BfDocument : public BfDocumentObject
{
public:
    BfDocument* AsDocument() override { return this; }
};

namespace {

struct Owner
{
    bool doesHandle = false;
    int notifications = 0;
    int updates = 0;

    static bool Notify(XpSharedPtr<BfNotification>*, void* context)
    {
        ++static_cast<Owner*>(context)->notifications;
        return static_cast<Owner*>(context)->doesHandle;
    }
    static void Update(void* context) { ++static_cast<Owner*>(context)->updates; }
};

} // namespace

TEST(BfView, PassesOnWhatConcernsItsDocument)
{
    const auto shown = std::make_shared<BfDocument>();
    const auto other = std::make_shared<BfDocument>();
    const struct
    {
        const char* name;
        XpSharedPtr<BfDocument> shown, sender;
        bool isOfLightbox, doesHandle, isPassedOn;
    } cases[] = {
        {"its document", shown, shown, false, true, true},
        {"its document, not handled", shown, shown, false, false, true},
        {"another document", shown, other, false, true, false},
        {"no document", shown, nullptr, false, true, true},
        {"no document shown", nullptr, other, false, true, false},
        {"of the lightbox", shown, other, true, true, true},
    };
    for (const auto& c : cases) {
        Owner owner{c.doesHandle};
        BfView view;
        view.SetCallbacks(Owner::Notify, Owner::Update, &owner);
        view.SetDocument(c.shown);
        XpSharedPtr<BfNotification> notification;
        if (c.isOfLightbox)
            notification = std::make_shared<BfLightboxNotification>(c.sender, BF_NOTIFY_LIGHTBOX_UPDATE,
                                                                    nullptr, false, true);
        else
            notification = std::make_shared<BfNotificationInternal>(c.sender, BF_NOTIFY_IMAGE_UPDATED,
                                                                    nullptr, false, true);
        view.Update(notification);
        EXPECT_EQ(owner.notifications, int(c.isPassedOn)) << c.name;
        EXPECT_EQ(notification->IsHandled(), c.isPassedOn && c.doesHandle) << c.name;
    }
}

TEST(BfView, LeavesAnOwnerAloneThatIsGone)
{
    Owner owner;
    BfUIPlug plug;
    BfNotificationManager manager;
    plug.SetCallbacks(Owner::Notify, Owner::Update, &owner);
    plug.UpdateUI();
    EXPECT_EQ(owner.updates, 1);

    plug.SetCallbacks(nullptr, nullptr, nullptr);
    plug.UpdateUI();
    plug.PostNotification(nullptr);
    plug.SetCallbacks(Owner::Notify, Owner::Update, &owner);
    manager.Stop();
    plug.UpdateUI();
    plug.PostNotification(nullptr);
    EXPECT_EQ(owner.updates, 1);
    EXPECT_EQ(owner.notifications, 0);
}
