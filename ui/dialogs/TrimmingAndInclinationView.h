#pragma once

#include "BfViewTrimAndInclination.h"
#include "ViewPeer.h"

#include <QDialog>

class NumberField;
class PaletteSlider;
class QCheckBox;
class QComboBox;
class SizeField;
class TrimmingPreviewView;

// The dialog in which the user chooses the part of a picture that is printed or exported, and levels its
// horizon. One dialog serves one picture, and each exec begins with what was confirmed last.
class TrimmingAndInclinationView : public QDialog, private IUIPlugOwner
{
    Q_OBJECT

public:
    // "1.5°"
    static QString FormatAngle(double degrees);

    explicit TrimmingAndInclinationView(QWidget* parent = nullptr);

    void initWithDocument(const XpSharedPtr<BfDocument>& document);
    void initWithLbDocument(BcLbDocument& document);

    // Whether the user has confirmed.
    int exec() override;
    void accept() override;

    bool isTrim() const;
    // Returns the model, which holds the chosen frame and angle.
    const BfViewTrimAndInclination& getCropAndInclination() const { return *m_view; }

private:
    void UpdateUI() override;

    QLayout* MakeFrameRow();
    QLayout* MakeInclinationRow();
    void ShowTrimming(bool isOn);
    void ApplyAspectRatio();

    TrimmingPreviewView* m_imagePreview;
    QComboBox* m_comboSize;
    SizeField* m_widthTrim;
    SizeField* m_heightTrim;
    QCheckBox* m_showTrimRect;
    QCheckBox* m_showGridCheck;
    PaletteSlider* m_inclinationSlider; // in tenths of a degree
    NumberField* m_inclinationValue;

    ViewPeer<BfViewTrimAndInclination> m_view{*this};
};
