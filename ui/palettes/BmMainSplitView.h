#pragma once

#include <QSplitter>

class BmWidgetView;

// The palettes, and below them the versions, which keep their height when that of the window changes. Closed,
// they are as high as their header.
class BmMainSplitView : public QSplitter
{
    Q_OBJECT

public:
    BmMainSplitView(QWidget* column, BmWidgetView* versions);

protected:
    QSplitterHandle* createHandle() override;

private:
    void FitVersions(bool isOpen);

    BmWidgetView* m_VersionView;
    int m_openHeight;
};
