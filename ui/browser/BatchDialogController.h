#pragma once

#include "BcThumbnailItem.h"
#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"

#include <QDialog>

class DialogForm;
class ElidedLabel;
class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;
struct bfBatchParameters;

// Makes new files from many raw files: the user chooses the settings to develop them with, where the new
// files go, their format and their names. Save checks the choice with the user, and shows the progress until
// the last file is done. The dialog remembers all but the settings file for the next time.
//
//     BatchDialogController(pictures, window).exec();
class BatchDialogController : public QDialog
{
    Q_OBJECT

public:
    BatchDialogController(const BcThumbnailItems& pictures, QWidget* parent);

    void done(int result) override;

private:
    void AddSettingsRows(DialogForm* form);
    void AddFileRows(DialogForm* form);
    void _loadControls();
    void _saveControls() const;
    void ShowTargetFolder(const XpString& path);
    void _updateControls();
    BfExportParameters& CurrentParams();

    void _receiveRadioUseParameter();
    void _receiveBrowseDevParam();
    void _receiveViewParameter();
    void _receiveBrowseTargetFolder();
    void _receiveDetail();
    void _receiveSave();
    bfBatchParameters MakeJob();
    void Run(const bfBatchParameters& job);

    std::vector<XpString> m_batchContents;    // the paths of the pictures
    std::vector<BfExportParameters> m_params; // of each output type, in the order of the menu
    BfDevelopmentParameters m_developParams;  // from the settings file
    bool m_bUseSettingParams = false; // the file panel has been offered since the second radio button is on

    QRadioButton* m_radioParamOwnFile;
    QRadioButton* m_radioParamBrowser;
    QLineEdit* m_editSavedParameter;
    QPushButton* m_buttonBrowseDevParam;
    QPushButton* m_buttonViewParameter;
    QLineEdit* m_editTargetFolder;
    QComboBox* m_popupFileType;
    QPushButton* m_buttonDetail;
    ElidedLabel* m_textCurrentParameter;
    QComboBox* m_popupNamingPattern;
    QLineEdit* m_editPrefixName;
    DialogForm* m_files; // has the row of the text, which not all names need
    QPushButton* m_buttonSave;
};
