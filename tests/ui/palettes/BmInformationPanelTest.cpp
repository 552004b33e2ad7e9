#include "BmInformationPanel.h"

#include "BfLensTable.h"
#include "ShownPicture.h"
#include "WaitWithWindows.h"
#include "WindowController.h"

#include <QTreeWidget>
#include <gtest/gtest.h>

namespace {

class InformationPanelThreads : public ShownPicture
{
};

} // namespace

TEST_F(InformationPanelThreads, ListWhatIsKnownAboutThePicture)
{
    m_program.settings.SetViewMode(BF_VIEW_MODE_EDIT);
    const BfLensTable lenses;
    WindowController window;
    BmInformationPanel panel;
    const auto* list = panel.findChild<QTreeWidget*>();
    EXPECT_EQ(list->topLevelItemCount(), 0);
    panel.show();
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    EXPECT_TRUE(
        WaitWithWindows([&] { return !list->findItems("picture.PNX", Qt::MatchExactly, 1).isEmpty(); }));
    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_TRUE(WaitWithWindows([&] { return list->topLevelItemCount() == 0; }));

    EXPECT_EQ(window.informationResets, 0);
    panel.close();
    EXPECT_EQ(window.informationResets, 1);
}
