#pragma once

#include "BcThumbnailItem.h"
#include "BfBatchNames.h"
#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"

#include <QDialog>

class DialogForm;
class ElidedLabel;
class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

// Makes new files from many raw files: the user chooses the settings to develop them with, where the new
// files go, their format and their names. Save has the choice checked, and shows the progress until the last
// file is done. The dialog remembers all but the settings for the next time.
//
//     BatchDialogController(pictures, window).exec();
class BatchDialogController : public QDialog
{
    Q_OBJECT

public:
    BatchDialogController(const BcThumbnailItems& pictures, QWidget* parent);

    void done(int result) override;

private:
    void AddSettingsRows();
    void AddFileRows();
    void _loadControls();
    void _saveControls() const;
    void ShowTargetFolder(const XpString& path);
    XpString GetTargetFolder() const;
    void _updateControls();
    void ShowExample();

    void _receiveBrowseDevParam();
    void _receiveViewParameter();
    void _receiveBrowseTargetFolder();
    void _receiveDetail();
    void _receiveSave();
    bfBatchParameters MakeJob(std::vector<bfBatchFileName> files) const;
    bfBatchNaming GetNaming() const;
    void Run(const bfBatchParameters& job);

    const XpString m_pictureFolder;           // from which typed folders count
    BfBatchNames m_names;                     // of the pictures
    std::vector<BfExportParameters> m_params; // for each entry of the menu of types
    BfDevelopmentParameters m_developParams;  // of the settings file

    DialogForm* m_form;
    QRadioButton* m_radioParamOwnFile;
    QRadioButton* m_radioParamBrowser;
    QLineEdit* m_editSavedParameter;
    QPushButton* m_buttonBrowseDevParam;
    QPushButton* m_buttonViewParameter;
    QLineEdit* m_editTargetFolder;
    QPushButton* m_buttonBrowseTargetFolder;
    QComboBox* m_popupFileType;
    QPushButton* m_buttonDetail;
    ElidedLabel* m_textCurrentParameter;
    QComboBox* m_popupNamingPattern;
    QLineEdit* m_editPrefixName;
    ElidedLabel* m_textExample; // the name of the first new file
    QWidget* m_rowText;         // both
    QPushButton* m_buttonSave;
};
