#pragma once

#include "BmSaveTarget.h"
#include "NewFilePanel.h"
#include "XpSharedPtr.h"

class BfDocument;
class QComboBox;
class SavePanelView;

// Asks where a picture is saved or exported to. Raw files are saved as raw files; all other pictures, and all
// exports, become JPEG or TIFF files, as the menu or the extension of the typed name says.
class SavePanel : public NewFilePanel
{
    Q_OBJECT

public:
    // Shows the panel until `save` returns true or the user cancels. It keeps what the user has set.
    static void Run(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window,
                    const BmSaveTarget::Save& save);

    SavePanel(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window);

    BmSaveTarget GetTarget() const;

private:
    XpString Complete(const XpString& name) const override;
    bool MayReplace(const XpString& path) const override;
    void SetTypes();
    void Arrange();
    int GetType() const; // a bfFileKind, as the next two take it
    void ChooseType(int type);
    void ShowType(int type);
    void ProposeName();
    void ShowName(const XpString& name);

    const XpSharedPtr<BfDocument> m_document;
    const bool m_writesJpegOrTiff;
    QString m_proposal; // the last name that this panel has proposed
    QComboBox* m_popupType;
    SavePanelView* m_choices;
};
