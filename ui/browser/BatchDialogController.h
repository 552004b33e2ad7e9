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
// files go, their format and their names. The Save button checks the choices, stores all but the settings for
// the next time, and shows the progress.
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

    const XpString m_pictureFolder;           // in which a relative target folder lies
    BfBatchNames m_names;                     // the pictures, and the names for their new files
    std::vector<BfExportParameters> m_params; // one for each entry of m_popupFileType
    BfDevelopmentParameters m_developParams;  // from the settings file that the user has chosen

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
    QWidget* m_rowText;         // the row with the two above
    QPushButton* m_buttonSave;
};
