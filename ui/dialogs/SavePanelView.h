#pragma once

#include "BmSaveTarget.h"
#include "ExportControls.h"
#include "XpSharedPtr.h"

#include <QWidget>

class BfDocument;
class DialogForm;
class SizeField;
class TrimmingRows;

// The lower part of the save panel: in which form a picture is written, how large, and which part of it. It
// remembers the form for the next time.
class SavePanelView : public QWidget
{
    Q_OBJECT

public:
    // Of the column with the names of the controls, which goes on above.
    static constexpr int nameWidth = 84;

    // `isPicture` says that a JPEG or TIFF file is written; a raw file is written as it is.
    SavePanelView(const XpSharedPtr<BfDocument>& document, bool isPicture, QWidget* dialog);

    // A bfFileKind: the one chosen last.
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
    // Of the written picture, as typed; 0 for its own. Its proportions stay, also at the limits.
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
