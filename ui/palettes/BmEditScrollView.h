#pragma once

#include <QScrollArea>

class BmEditPanelView;

// Scrolls the column of palettes, which is equally wide with and without a scroll bar. What the user opens
// comes into view.
class BmEditScrollView : public QScrollArea
{
    Q_OBJECT

public:
    explicit BmEditScrollView(BmEditPanelView* column);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Reveal(const QWidget& frame);
};
