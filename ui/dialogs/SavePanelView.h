#pragma once

#include "BmSaveTarget.h"
#include "ExportControls.h"
#include "XpSharedPtr.h"

#include <QWidget>

class BfDocument;
class DialogForm;
class SizeField;
class TrimmingRows;

// The lower part of the save panel: the format in which a picture is written, its size, and which part of it.
// Remembers the type, bits and quality for the next time.
class SavePanelView : public QWidget
{
    Q_OBJECT

public:
    // The width of the column with the names of the controls. The rows above this view have the same.
    static constexpr int nameWidth = 84;

    // A raw file can be neither resized nor trimmed.
    SavePanelView(const XpSharedPtr<BfDocument>& document, bool writesJpegOrTiff, QWidget* dialog);

    // The type of file that was chosen last, as bfFileKind.
    int GetStoredType() const { return m_params.GetType(); }
    void SetStoredType(int type) { m_params.SetType(type); }
    void _storeParameter();
    // Enables what can be chosen for files of this type.
    void _updateControls(int type);

    // What was chosen, without the path.
    BmSaveTarget GetTarget(int type) const;

private:
    DialogForm* MakeFormRows();
    DialogForm* MakePictureRows(const XpSharedPtr<BfDocument>& document, QWidget* dialog);
    // Sets the width of the written picture, and the height in proportion, both within the limits; 0 for its
    // own size.
    void SetWidth(double width);
    void ShowResultSize();

    const XpSize m_imageSize;
    BfExportParameters m_params;
    XpSize m_typedSize; // 0 x 0 when the user has typed none

    ExportControls m_format{this};
    SizeField* m_editResultW = nullptr; // null for a raw file, like the next two
    SizeField* m_editResultH = nullptr;
    TrimmingRows* m_trimming = nullptr;
};
