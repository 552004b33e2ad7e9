#pragma once

#include "XpSharedPtr.h"

#include <QTabBar>

#include <vector>

class BfDocSummary;
class IconButton;

// The tabs of the edit layout. A click, or Ctrl with Tab or Page Down, only asks the document controller for
// another file. Without room for all names, the longest are cut first. Without room for all tabs, only some
// are visible, and a button at the end lists all files.
class BmTabSlipView : public QTabBar
{
    Q_OBJECT

public:
    using Summary = XpSharedPtr<BfDocSummary>;

    explicit BmTabSlipView(QWidget* parent = nullptr);

    void Show(const std::vector<Summary>& files, const Summary& current);

signals:
    // The files are passed by value, because the tabs may change while the receiver asks the user.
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
    int m_first = 0;        // index of the first visible tab
    int m_narrowestTab = 0; // equal to m_widestTab when not all tabs are visible
    int m_widestTab = QWIDGETSIZE_MAX;
};
