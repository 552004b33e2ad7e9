#pragma once

#include "BmSaveTarget.h"
#include "XpSharedPtr.h"

#include <QWidget>

class BfDocument;
class DialogForm;
class QComboBox;
class RadioGroup;
class SizeField;
class TrimmingRows;

// The lower part of the save panel: in which form the picture is written, how large, and which part of it. It
// remembers the form for the next time.
class SavePanelView : public QWidget
{
    Q_OBJECT

public:
    // `withPicture`: a picture is written, of which there may be a part; else a raw file as it is.
    SavePanelView(const XpSharedPtr<BfDocument>& document, bool withPicture, QWidget* dialog);

    // The one of the last time: 1 raw, 2 JPEG, 3 TIFF.
    int GetStoredType() const { return m_params.GetType(); }
    // Shows what can be chosen for this type.
    void _updateControls(int type);
    // All but the path.
    BmSaveTarget GetTarget() const;
    void _storeParameter();

private:
    QLayout* MakeFormatRows();
    QLayout* MakePictureRows(const XpSharedPtr<BfDocument>& document, QWidget* dialog);
    void receiveEditSize(const SizeField* field, int size);
    void ShowResultSize();

    const XpSize m_imageSize;
    BfExportParameters m_params;
    int m_type = 0;
    XpSize m_typedSize; // empty until the user has typed one

    QComboBox* m_popupQuality;
    QComboBox* m_popupColorSpace;
    RadioGroup* m_radioBitCount;
    SizeField* m_editResultW = nullptr; // null for a raw file, as the next two
    SizeField* m_editResultH = nullptr;
    TrimmingRows* m_trimming = nullptr;
};
