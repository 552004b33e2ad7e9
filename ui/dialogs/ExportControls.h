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
    // Copies all choices into the parameters, also those of disabled controls.
    void Store(BfExportParameters* parameters) const;
    // Enables the controls that matter for files of this type: the quality for JPEG, the bits for TIFF, the
    // colour space for both, and nothing for raw files.
    void EnableFor(int type);

    QComboBox* const m_colorSpace;
    QComboBox* const m_quality;
    QRadioButton* const m_eightBits;
    QRadioButton* const m_sixteenBits;

private:
    RadioGroup* const m_bitCount;
    int m_chosenBits = 8; // for TIFF files; with all other types, the buttons show 8
};
