#pragma once

#include "XpSharedPtr.h"

#include <QTabBar>

#include <vector>

class BfDocSummary;

// The open files of the edit layout. It shows what the document controller says; a click, or Ctrl with Page
// Up and Page Down, only asks for another one. Where there is no room for all names, the longest are cut
// first.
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

    std::vector<Summary> m_files;
    int m_widestTab;
};
