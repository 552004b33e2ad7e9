#pragma once

#include <QComboBox>

class NumberField;

// The zoom in the toolbar: shows it, offers some steps, and in the edit layout takes a typed number.
class BmZoomBox : public QComboBox
{
    Q_OBJECT

public:
    explicit BmZoomBox(bool isForLightbox, QWidget* parent = nullptr);

    void Refresh();
    void hidePopup() override;

private:
    void Choose(int index);
    void ZoomTo(double percent);

    NumberField* m_field = nullptr; // in the edit layout
    bool m_isListClosing = false;
};
