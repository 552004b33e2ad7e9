#include "BatchDialogController.h"

#include "BatchDetailWindow.h"
#include "BfApplication.h"
#include "BfDocSummary.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BfViewBatch.h"
#include "ButtonRow.h"
#include "DialogForm.h"
#include "ElidedLabel.h"
#include "FilePanel.h"
#include "Look.h"
#include "ParametersViewController.h"
#include "ProgressDialogController.h"
#include "RunSettingsFilePanel.h"
#include "SettingsTransfer.h"
#include "TextLabel.h"
#include "Texts.h"
#include "XpPathText.h"
#include "XpRegistry.h"
#include "XpStandardFolders.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

#include <algorithm>

namespace {

constexpr int windowWidth = 645;
constexpr int nameWidth = 104;
constexpr int menuWidth = 112; // of the menu with the file types
constexpr int textWidth = 224;
constexpr int longestFolder = 200;
constexpr int longestText = 30;

struct OutputType
{
    bfFileKind kind;
    const char* name;
    const char* parametersFile;
};

constexpr OutputType outputTypes[] = {
    {BF_FILE_KIND_RAW, "BatchDialog/Pnx2type", "BatchParameterKtf.xml"},
    {BF_FILE_KIND_JPEG, "Strings/FileFilter/Jpeg/Type", "BatchParameterJpeg.xml"},
    {BF_FILE_KIND_TIFF, "Strings/FileFilter/Tiff/Type", "BatchParameterTiff.xml"},
};
constexpr int usualType = 1;

struct Naming
{
    bfBatchNaming naming;
    const char* name;
    bool hasText; // whether the name contains a text that the user types
};

constexpr Naming namings[] = {
    {BF_BATCH_NAME_OF_ORIGINAL, "BatchDialog/UseOriginalName", false},
    {BF_BATCH_DATE_NUMBER, "BatchDialog/FileName_ShotDate_Number", false},
    {BF_BATCH_DATE_TIME, "BatchDialog/FileName_ShotDate_Time", false},
    {BF_BATCH_TEXT_NUMBER, "BatchDialog/FileName_String_Number", true},
    {BF_BATCH_TEXT_DATE_NUMBER, "BatchDialog/FileName_String_Date_Number", true},
    {BF_BATCH_TEXT_DATE_TIME, "BatchDialog/FileName_String_Date_Time", true},
};

BfExportParameters LoadParameters(const OutputType& type)
{
    BfExportParameters parameters;
    (void)parameters.LoadFromFile(XpJoinPath(XpGetPreferencePath(false), type.parametersFile));
    parameters.SetType(type.kind);
    if (parameters.GetBitCount() != 16)
        parameters.SetBitCount(8);
    return parameters;
}

std::vector<XpChosenFile> GetFiles(const BcThumbnailItems& pictures)
{
    std::vector<XpChosenFile> files;
    files.reserve(pictures.size());
    for (const XpSharedPtr<BcThumbnailItem>& picture : pictures)
        files.push_back(picture->GetFile());
    return files;
}

// Only raw files are developed: others are left out.
QString CountRawFiles(const BcThumbnailItems& pictures)
{
    const int count = int(pictures.size());
    const int rawCount = int(std::ranges::count_if(
        pictures, [](const auto& picture) { return BfGetFileKind(picture->GetPath()) == BF_FILE_KIND_RAW; }));
    return rawCount == count ? GetPictureCount(count)
                             : ToQString(BfFormatString("BatchDialog/RawFilesOf", rawCount, count));
}

XpString Describe(const BfExportParameters& parameters)
{
    const XpString colorSpace = BfGetColorSpaceName(parameters.GetColorSpace());
    switch (parameters.GetType()) {
    case BF_FILE_KIND_JPEG:
        return BfFormatString("Strings/TwoParts", colorSpace,
                              ToXpString(GetText("Strings/Quality", parameters.GetQuality())));
    case BF_FILE_KIND_TIFF:
        return BfFormatString("Strings/TwoParts",
                              BfFormatString("Strings/BitCount", parameters.GetBitCount()), colorSpace);
    default:
        return {};
    }
}

} // namespace

BatchDialogController::BatchDialogController(const BcThumbnailItems& pictures, QWidget* parent)
    : QDialog(parent),
      m_pictureFolder(pictures.empty() ? XpString() : XpGetDirectory(pictures.front()->GetPath())),
      m_names(GetFiles(pictures)), m_form(new DialogForm),
      m_radioParamOwnFile(new QRadioButton(GetText("BatchDialog/RadioUseOwnParameter"))),
      m_radioParamBrowser(new QRadioButton(GetText("BatchDialog/RadioUseSaveParameter"))),
      m_editSavedParameter(new QLineEdit),
      m_buttonBrowseDevParam(new QPushButton(GetText("BatchDialog/ButtonBrowse"))),
      m_buttonViewParameter(new QPushButton(GetText("BatchDialog/ButtonView"))),
      m_editTargetFolder(new QLineEdit),
      m_buttonBrowseTargetFolder(new QPushButton(GetText("BatchDialog/ButtonBrowse"))),
      m_popupFileType(new QComboBox), m_buttonDetail(new QPushButton(GetText("BatchDialog/ButtonAdvance"))),
      m_textCurrentParameter(new ElidedLabel({}, TextLabel::Quiet)), m_popupNamingPattern(new QComboBox),
      m_editPrefixName(new QLineEdit), m_textExample(new ElidedLabel({}, TextLabel::Quiet))
{
    for (const OutputType& type : outputTypes)
        m_params.push_back(LoadParameters(type));

    setWindowTitle(GetText("BatchDialog/Title"));
    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    layout->addLayout(m_form); // first, so that the keyboard reaches the rows before the buttons
    AddSettingsRows();
    AddFileRows();
    auto* buttons = new ButtonRow(this);
    buttons->AddLeft(new TextLabel(CountRawFiles(pictures), TextLabel::Quiet));
    connect(buttons->Add(GetText("BatchDialog/ButtonCancel")), &QPushButton::clicked, this, &QDialog::reject);
    m_buttonSave = buttons->Add(GetText("BatchDialog/ButtonSave"));
    connect(m_buttonSave, &QPushButton::clicked, this, &BatchDialogController::_receiveSave);
    layout->addStretch();
    layout->addLayout(buttons);
    resize(windowWidth, 0);
    setFixedHeight(sizeHint().height()); // with all rows, so that hiding one doesn't change the height

    _loadControls();
    _updateControls();
}

void BatchDialogController::AddSettingsRows()
{
    m_radioParamOwnFile->setChecked(true);
    m_editSavedParameter->setReadOnly(true);
    m_form->AddGroup(GetText("BatchDialog/Method"));
    auto* choice = new QWidget;
    auto* radios = new QVBoxLayout(choice);
    radios->setContentsMargins(0, 0, 0, 0);
    radios->setSpacing(0);
    radios->addWidget(m_radioParamOwnFile);
    radios->addWidget(m_radioParamBrowser);
    m_form->AddWide(choice);
    m_form->AddRow(GetText("BatchDialog/TitleEditSaveParameter"),
                   {m_editSavedParameter, m_buttonBrowseDevParam, m_buttonViewParameter});

    connect(m_radioParamBrowser, &QRadioButton::toggled, this, [this](bool isOn) {
        _updateControls();
        if (isOn && m_editSavedParameter->text().isEmpty())
            QTimer::singleShot(0, this, &BatchDialogController::_receiveBrowseDevParam);
    });
    connect(m_buttonBrowseDevParam, &QPushButton::clicked, this,
            &BatchDialogController::_receiveBrowseDevParam);
    connect(m_buttonViewParameter, &QPushButton::clicked, this,
            &BatchDialogController::_receiveViewParameter);
}

void BatchDialogController::AddFileRows()
{
    for (const OutputType& type : outputTypes)
        m_popupFileType->addItem(GetText(type.name));
    for (const Naming& naming : namings)
        m_popupNamingPattern->addItem(GetText(naming.name));
    m_popupFileType->setMinimumWidth(menuWidth);
    m_popupNamingPattern->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_editPrefixName->setMaxLength(longestText);
    m_editPrefixName->setFixedWidth(textWidth);

    m_form->AddGroup(GetText("BatchDialog/BoxFileSettings"));
    m_form->AddRow(GetText("BatchDialog/TitleEditSaveIn"), {m_editTargetFolder, m_buttonBrowseTargetFolder});
    m_form->AddRow(GetText("BatchDialog/TitleComboSaveFormat"),
                   {m_popupFileType, m_buttonDetail, m_textCurrentParameter});
    m_form->AddRow(GetText("BatchDialog/FileName"), m_popupNamingPattern);
    m_form->labelForField(m_popupNamingPattern)->setMinimumWidth(nameWidth);
    m_rowText = m_form->AddRow(GetText("BatchDialog/String"), {m_editPrefixName, m_textExample});

    connect(m_editTargetFolder, &QLineEdit::editingFinished, this,
            [this] { ShowTargetFolder(GetTargetFolder()); });
    connect(m_buttonBrowseTargetFolder, &QPushButton::clicked, this,
            &BatchDialogController::_receiveBrowseTargetFolder);
    connect(m_buttonDetail, &QPushButton::clicked, this, &BatchDialogController::_receiveDetail);
    for (const QComboBox* menu : {m_popupFileType, m_popupNamingPattern})
        connect(menu, &QComboBox::currentIndexChanged, this, &BatchDialogController::_updateControls);
    connect(m_editPrefixName, &QLineEdit::textChanged, this, &BatchDialogController::ShowExample);
}

void BatchDialogController::_loadControls()
{
    const std::unique_ptr<XpRegistry> stored = BfOpenRegistryKeyForRead("DialogBatch");
    const auto get = [&](const char* name) { return stored ? stored->GetString(name, "") : XpString(); };
    XpString folder = get("SaveDirectory");
    BfRunSlowWork(BfGetString("Messages/Batch/Name"), [&] {
        folder = XpToHFSPath(folder.IsEmpty() ? XpGetSpecialFolder(XpSpecialFolderPictures, true) : folder);
    });
    ShowTargetFolder(folder);
    const int type = m_popupFileType->findText(ToQString(get("SaveFileType")));
    m_popupFileType->setCurrentIndex(type < 0 ? usualType : type);
    m_editPrefixName->setText(ToQString(get("SavePrefixName")));
    const int naming = m_popupNamingPattern->findText(ToQString(get("SaveNamingPattern")));
    m_popupNamingPattern->setCurrentIndex(std::max(naming, 0));
}

void BatchDialogController::_saveControls() const
{
    const std::unique_ptr<XpRegistry> stored = BfOpenRegistryKeyForWrite("DialogBatch");
    if (!stored)
        return;
    (void)stored->SetString("SaveDirectory", GetTargetFolder());
    (void)stored->SetString("SaveFileType", ToXpString(m_popupFileType->currentText()));
    (void)stored->SetString("SavePrefixName", ToXpString(m_editPrefixName->text()));
    (void)stored->SetString("SaveNamingPattern", ToXpString(m_popupNamingPattern->currentText()));
}

// The maximum length is for what users type: the path of a folder that exists must not be cut off.
void BatchDialogController::ShowTargetFolder(const XpString& path)
{
    const QString text = ToQString(path);
    m_editTargetFolder->setMaxLength(std::max(longestFolder, int(text.size())));
    m_editTargetFolder->setText(text);
}

XpString BatchDialogController::GetTargetFolder() const
{
    return XpToFullPath(ToXpString(m_editTargetFolder->text()), m_pictureFolder);
}

void BatchDialogController::_updateControls()
{
    const bool usesFile = m_radioParamBrowser->isChecked();
    const bool hasSettings = !m_editSavedParameter->text().isEmpty();
    m_editSavedParameter->setEnabled(usesFile);
    m_buttonBrowseDevParam->setEnabled(usesFile);
    m_buttonViewParameter->setEnabled(usesFile && hasSettings);
    const BfExportParameters& parameters = m_params[size_t(m_popupFileType->currentIndex())];
    m_buttonDetail->setEnabled(parameters.GetType() != BF_FILE_KIND_RAW);
    m_textCurrentParameter->setText(ToQString(Describe(parameters)));
    m_form->setRowVisible(m_rowText, namings[m_popupNamingPattern->currentIndex()].hasText);
    m_buttonSave->setEnabled(!usesFile || hasSettings);
    ShowExample();
}

void BatchDialogController::ShowExample()
{
    const bfBatchFileName file = m_names.MakeFirst(GetNaming(), ToXpString(m_editPrefixName->text()));
    m_textExample->setText(ToQString(BfViewBatch::MakeTargetName(MakeJob({}), file)));
}

void BatchDialogController::_receiveBrowseDevParam()
{
    XpString path;
    if (!RunSettingsFilePanel(&path, false, "", this))
        return;
    const std::optional<BfDevelopmentParameters> settings = LoadSettingsFile(path);
    if (!settings)
        return;
    m_developParams = *settings;
    m_editSavedParameter->setText(ToQString(path));
    _updateControls();
    _receiveViewParameter();
}

void BatchDialogController::_receiveViewParameter()
{
    ParametersViewController viewer(this);
    viewer.setDataSet(m_developParams);
    viewer.setTitle(ToXpString(m_editSavedParameter->text()));
    viewer.exec();
    m_editSavedParameter->setFocus(); // so that Return means "Save", and doesn't open that window again
}

void BatchDialogController::_receiveBrowseTargetFolder()
{
    const QString folder = RunFolderPanel(this, GetTargetFolder());
    if (folder.isEmpty())
        return;
    ShowTargetFolder(ToXpString(folder));
    m_editTargetFolder->setFocus();
}

void BatchDialogController::_receiveDetail()
{
    BfExportParameters& parameters = m_params[size_t(m_popupFileType->currentIndex())];
    BatchDetailWindow details(parameters, this);
    if (details.exec() != Accepted)
        return;
    parameters = details.GetParameters();
    m_popupFileType->setFocus();
    _updateControls();
}

bfBatchNaming BatchDialogController::GetNaming() const
{
    return namings[m_popupNamingPattern->currentIndex()].naming;
}

bfBatchParameters BatchDialogController::MakeJob(std::vector<bfBatchFileName> files) const
{
    bfBatchParameters job;
    job.fileNameList = std::move(files);
    job.targetFolder = GetTargetFolder();
    job.exportParams = m_params[size_t(m_popupFileType->currentIndex())];
    job.useDevelopParams = m_radioParamBrowser->isChecked();
    if (job.useDevelopParams)
        job.developParams = m_developParams;
    return job;
}

void BatchDialogController::_receiveSave()
{
    _saveControls();
    bfBatchParameters job = MakeJob(m_names.Make(GetNaming(), ToXpString(m_editPrefixName->text())));
    if (BfViewBatch::ValidateParameters(job) == XpOK)
        Run(job);
    accept();
}

void BatchDialogController::Run(const bfBatchParameters& job)
{
    const std::unique_ptr<BfViewBatch, decltype(&ReleaseViewPeer)> worker(new BfViewBatch, &ReleaseViewPeer);
    ProgressDialogController progress(ProgressJob::SaveSeveral, int(job.fileNameList.size()), this);
    if (worker->StartBatch(job) == XpOK)
        progress.exec();
}

void BatchDialogController::done(int result)
{
    for (size_t i = 0; i < m_params.size(); ++i)
        (void)m_params[i].SaveToFile(XpJoinPath(XpGetPreferencePath(true), outputTypes[i].parametersFile));
    QDialog::done(result);
}
