#pragma once

#include "BmSaveTarget.h"
#include "NewFilePanel.h"
#include "XpSharedPtr.h"

class BfDocument;
class QComboBox;
class SavePanelView;

// Asks where a picture is saved or exported to, and in which form. Raw files are saved as raw files; from all
// other pictures, and for exports, JPEG and TIFF files are made. The extension of a typed name chooses
// between these, like the menu.
class SavePanel : public NewFilePanel
{
    Q_OBJECT

public:
    // Comes back with all that the user has set as long as `save` answers false.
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
    const bool m_isPicture; // and no raw file that is written
    QString m_proposal;     // the last name that the user didn't type
    QComboBox* m_popupType;
    SavePanelView* m_choices;
};
