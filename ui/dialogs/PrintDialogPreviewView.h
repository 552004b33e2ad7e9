#pragma once

#include "PrintPage.h"

#include <QPageLayout>
#include <QWidget>

// A sheet of paper with what will be printed on it.
class PrintDialogPreviewView : public QWidget
{
    Q_OBJECT

public:
    explicit PrintDialogPreviewView(QWidget* parent = nullptr);

    void setCurrentPrintInfo(const QPageLayout& layout);
    void ShowPage(PagePainter page);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QPageLayout m_layout;
    PagePainter m_page;
};
