#pragma once

#include "XpSharedPtr.h"

#include <QTabBar>

#include <vector>

class BfDocSummary;
class IconButton;

// The open files of the edit layout. It shows what the document controller says; a click, or Ctrl with Tab or
// Page Down, only asks for another one. Where there is no room for all names, the longest are cut
// first. Where there is no room for all files, a button at the end lists them; those that have a tab keep it
// until one without is chosen.
class BmTabSlipView : public QTabBar
{
    Q_OBJECT

public:
    using Summary = XpSharedPtr<BfDocSummary>;

    explicit BmTabSlipView(QWidget* parent = nullptr);

    void Show(const std::vector<Summary>& files, const Summary& current);

signals:
    // Copies: the tabs may change while the receiver asks the user.
    void Chosen(Summary file);
    void CloseClicked(Summary file);

protected:
    QSize sizeHint() const override;
    QSize tabSizeHint(int index) const override;
    QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index); }
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void FitTabs();
    void ShowTabs(int tabCount);
    void FillList(QMenu* menu);

    std::vector<Summary> m_files;
    IconButton* m_list;
    int m_first = 0;        // that has a tab, when not all have
    int m_narrowestTab = 0; // equal to the widest one when not all have a tab
    int m_widestTab = QWIDGETSIZE_MAX;
};
