#pragma once

class BfExportParameters;
class QComboBox;
class QRadioButton;
class QWidget;
class RadioGroup;

// The controls for how a picture is written. Each dialog lays out all of them, in its own order; it owns them
// from then on.
class ExportControls
{
public:
    explicit ExportControls(QWidget* dialog);

    void Show(const BfExportParameters& parameters);
    // Sets what is chosen, also by controls that are disabled.
    void Store(BfExportParameters* parameters) const;
    // Quality belongs to JPEG files, the bits to TIFF files, and a raw file has none of these.
    void EnableFor(int type);

    QComboBox* const m_colorSpace;
    QComboBox* const m_quality;
    QRadioButton* const m_eightBits;
    QRadioButton* const m_sixteenBits;

private:
    RadioGroup* const m_bitCount;
    int m_chosenBits = 8; // while the buttons show those of a JPEG file
};
