#pragma once

#include "BmSaveTarget.h"
#include "XpSharedPtr.h"

#include <QFileDialog>

#include <optional>

class BfDocument;
class QComboBox;
class QLineEdit;
class SavePanelView;

// Asks where a picture is saved or exported to, and in which form. Raw files are saved as raw files; from all
// other pictures, and for exports, JPEG and TIFF files are made.
class SavePanel : public QFileDialog
{
    Q_OBJECT

public:
    // Nothing when the user has cancelled.
    static std::optional<BmSaveTarget> Run(const XpSharedPtr<BfDocument>& document, bool isExport,
                                           QWidget* window);

    SavePanel(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window);

    BmSaveTarget GetTarget() const;

protected:
    void accept() override;

private:
    void SetTypes(bool isPicture);
    void Arrange();
    int GetType() const;
    void ShowName(const XpString& name);

    QLineEdit* m_name;
    QComboBox* m_popupType;
    SavePanelView* m_choices;
    QString m_nameBefore; // a choice of type
};
