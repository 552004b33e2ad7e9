#include "BmInformationPanel.h"

#include "BfLensTable.h"
#include "ShownPicture.h"
#include "WaitWithWindows.h"
#include "WindowController.h"

#include <QScrollBar>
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
    QScrollBar& place = *list->verticalScrollBar();
    place.setValue(3);
    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_TRUE(WaitWithWindows([&] { return list->topLevelItemCount() == 0 && place.maximum() == 0; }));

    // Files can give texts of any length. A tool tip would take memory for all of it.
    m_document->GetSummary()->m_sourcePath = std::string(100'000, 'a').c_str();
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    EXPECT_TRUE(WaitWithWindows([&] { return list->topLevelItemCount() > 0; }));
    EXPECT_LT(list->topLevelItem(0)->toolTip(1).size(), 1000);
    EXPECT_EQ(place.value(), 3); // the user compares the same values of several pictures

    EXPECT_EQ(window.informationResets, 0);
    panel.close();
    EXPECT_EQ(window.informationResets, 1);
}
