#pragma once

#include <QSplitter>

class BmWidgetView;

// The palettes, and below them the versions, whose part keeps its height when the window changes. While the
// versions are closed, it is as high as their header.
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
