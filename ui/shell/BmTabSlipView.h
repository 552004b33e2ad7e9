#pragma once

#include "XpSharedPtr.h"

#include <QTabBar>

#include <vector>

class BfDocSummary;

// The open files of the edit layout. It shows what the document controller says; a click, or Ctrl with Page
// Up and Page Down, only asks for another one.
class BmTabSlipView : public QTabBar
{
    Q_OBJECT

public:
    using Summary = XpSharedPtr<BfDocSummary>;

    explicit BmTabSlipView(QWidget* parent = nullptr);

    void Show(const std::vector<Summary>& files, const Summary& current);

signals:
    void Chosen(const Summary& file);
    void CloseClicked(const Summary& file);

protected:
    QSize sizeHint() const override;
    void mousePressEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    std::vector<Summary> m_files;
};
