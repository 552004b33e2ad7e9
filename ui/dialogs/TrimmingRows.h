#pragma once

#include "TrimmingAndInclinationView.h"

#include <functional>

class DialogForm;
class TextLabel;

// The rows for trimming in the save panel and the print dialog: they tell what was chosen, and have the
// button that opens the trimming dialog. The choice holds for one save or print.
class TrimmingRows : public QObject
{
    Q_OBJECT

public:
    // `bind` gives the trimming dialog its picture, when the user opens it for the first time. The size is
    // that of the picture: small ones can't be trimmed.
    TrimmingRows(DialogForm* form, const XpSize& imageSize,
                 std::function<void(TrimmingAndInclinationView&)> bind, QWidget* dialog);
    ~TrimmingRows() override;

    bool IsTrimming() const { return m_isTrimming; }
    // The part of the picture that is left, all of it without trimming.
    XpRect GetRect() const { return m_rect; }
    double GetAngle() const { return m_angle; }

signals:
    void Changed();

private:
    void OpenDialog();
    void ShowStatus();

    const XpSize m_imageSize;
    const std::function<void(TrimmingAndInclinationView&)> m_bind;
    QWidget* const m_window;
    TrimmingAndInclinationView* m_dialog = nullptr;
    TextLabel* m_trimStatus;
    TextLabel* m_inclinationStatus;

    bool m_isTrimming = false;
    XpRect m_rect;
    double m_angle = 0;
};
