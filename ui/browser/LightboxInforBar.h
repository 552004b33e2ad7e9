#pragma once

#include "BcThumbnailItem.h"

#include <QWidget>

// The bar below the large preview: what is known of the current picture, and its stars and colour labels,
// which can be clicked.
class LightboxInforBar : public QWidget
{
    Q_OBJECT

public:
    explicit LightboxInforBar(QWidget* parent = nullptr);

    // An empty pointer stands for no picture. The grid calls this whenever something may have changed.
    void setCurrentThumbnailItem(XpSharedPtr<BcThumbnailItem> item);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    QRect GetPlace(const CBcPixmapButton& button, int fromRight, int index) const;

    XpSharedPtr<BcThumbnailItem> m_currentItem;
    bool m_hasMissed = false; // whether the picture that was clicked last had just disappeared
};
