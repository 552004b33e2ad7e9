#pragma once

#include <QComboBox>

// The zoom in the toolbar: shows it, offers some steps, and in the edit layout takes a typed number.
class BmZoomBox : public QComboBox
{
    Q_OBJECT

public:
    explicit BmZoomBox(bool isForLightbox, QWidget* parent = nullptr);

    void Refresh();

private:
    void Choose(int index);
    void EnterNumber();

    const bool m_isForLightbox;
};
