#include "SavePanel.h"

#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfPictureFile.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "DialogForm.h"
#include "FileFilter.h"
#include "Look.h"
#include "MessageDialogController.h"
#include "SavePanelView.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <QAbstractProxyModel>
#include <QComboBox>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>
#include <QToolButton>
#include <QTreeView>

namespace {

constexpr QSize windowSize{728, 440};
constexpr int folderWidth = 390;

// Returns the name with an extension for this type, unless it already has one. In "IMG.v2", ".v2" is none.
XpString MakeName(const XpString& name, int type)
{
    const int kind = BfGetFileKind(name);
    const XpString made = BfDocumentManager::MakeOutputPath(kind ? name : name + ".", type);
    // A raw file's name may have the extension of an older format, which must be replaced.
    const bool isRightPicture = kind == type && type != BF_FILE_KIND_RAW;
    return isRightPicture || XpGetExtension(name).CompareNoCase(XpGetExtension(made)) == 0 ? name : made;
}

bool IsJpegOrTiff(int kind)
{
    return kind == BF_FILE_KIND_JPEG || kind == BF_FILE_KIND_TIFF;
}

bool Refuse(const XpString& reason)
{
    MessageDialogController(ToQString(reason), BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
    return false;
}

} // namespace

void SavePanel::Run(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window,
                    const BmSaveTarget::Save& save)
{
    SavePanel panel(document, isExport, window);
    while (panel.exec() == Accepted) {
        panel.m_choices->_storeParameter();
        if (save(panel.GetTarget()))
            return;
    }
}

SavePanel::SavePanel(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window)
    : NewFilePanel(window, GetText(isExport ? "Strings/DevelopTitle" : "Strings/ToolTips/FileSaveAs"),
                   XpGetDirectory(document->GetSourcePath())),
      m_document(document), m_writesJpegOrTiff(isExport || document->GetFileKind() != BF_FILE_KIND_RAW)
{
    setOption(HideNameFilterDetails);
    setViewMode(Detail);

    m_popupType = findChild<QComboBox*>("fileTypeCombo");
    m_choices = new SavePanelView(document, m_writesJpegOrTiff, this);
    SetTypes();
    Arrange();
    ProposeName();
    connect(this, &QFileDialog::directoryEntered, this, [this] {
        if (m_name->text() == m_proposal)
            ProposeName();
    });
    connect(m_name, &QLineEdit::textChanged, this, [this](const QString& name) {
        const int typed = BfGetFileKind(ToXpString(name));
        if (m_writesJpegOrTiff && typed != GetType() && IsJpegOrTiff(typed))
            ChooseType(typed);
    });
}

void SavePanel::SetTypes()
{
    if (m_writesJpegOrTiff)
        setNameFilters({MakeFileFilter("Strings/FileFilter/Jpeg/Name", {XpFileTypeJpeg}),
                        MakeFileFilter("Strings/FileFilter/Tiff/Name", {XpFileTypeTiff})});
    else
        setNameFilter(MakeFileFilter("Strings/FileFilter/Pnx/Name", {XpFileTypePNX}));
    ShowType(m_choices->GetStoredType());

    // The toolkit would change the name itself, and take whatever follows a dot for its extension.
    disconnect(m_popupType, nullptr, this, nullptr);
    connect(m_popupType, &QComboBox::activated, this, [this] {
        const QString name = m_name->text();
        ChooseType(GetType());
        if (name == m_proposal)
            ProposeName();
        else if (!name.isEmpty())
            ShowName(MakeName(ToXpString(name), GetType()));
    });
}

int SavePanel::GetType() const
{
    if (!m_writesJpegOrTiff)
        return BF_FILE_KIND_RAW;
    return m_popupType->currentIndex() == 1 ? BF_FILE_KIND_TIFF : BF_FILE_KIND_JPEG;
}

void SavePanel::ChooseType(int type)
{
    m_choices->SetStoredType(type);
    ShowType(type);
}

void SavePanel::ShowType(int type)
{
    const int index = m_writesJpegOrTiff && type == BF_FILE_KIND_TIFF;
    m_popupType->setCurrentIndex(index);
    m_choices->_updateControls(GetType());
    // The toolkit's own function for this would change the name as well.
    const QString patterns = nameFilters()[index].section('(', -1).chopped(1);
    static_cast<QFileSystemModel*>(proxyModel()->sourceModel())->setNameFilters(patterns.split(' '));
}

// Proposes a name that no file in the folder has. The picture's own name is often taken: beside a raw file,
// the camera's JPEG file has it.
void SavePanel::ProposeName()
{
    const XpString wanted = XpJoinPath(ToXpString(directory().path()),
                                       MakeName(XpGetFileName(m_document->GetSourcePath()), GetType()));
    XpString path;
    BfRunSlowWork(BfGetString("Messages/DocumentWrite/Name"), [&] { path = XpFindFreePath(wanted); });
    ShowName(XpGetFileName(path));
    m_proposal = m_name->text();
}

// Shows the name, and selects what the user may want to change: all but the extension.
void SavePanel::ShowName(const XpString& name)
{
    m_name->setText(ToQString(name));
    m_name->setSelection(0, int(ToQString(XpGetFileTitle(name)).size()));
}

// Puts the parts of the dialog into the order of the program's other dialogs, with the choices below them.
void SavePanel::Arrange()
{
    delete layout(); // the parts stay
    for (const char* name :
         {"lookInLabel", "backButton", "forwardButton", "toParentButton", "newFolderButton", "listModeButton",
          "detailModeButton", "fileNameLabel", "fileTypeLabel", "buttonBox"})
        findChild<QWidget*>(name)->hide();
    auto* folder = findChild<QComboBox*>("lookInCombo");
    folder->setFixedWidth(folderWidth);
    auto* up = new QPushButton(GetText("SaveDialog/Up"));
    up->setFocusPolicy(Qt::TabFocus); // after a click, Return still means "Save"
    connect(up, &QPushButton::clicked, findChild<QToolButton*>("toParentButton"), &QToolButton::click);
    auto* newFolder = new QPushButton(GetText("SaveDialog/NewFolder"));
    connect(newFolder, &QPushButton::clicked, findChild<QToolButton*>("newFolderButton"),
            &QToolButton::click);

    auto* files = findChild<QSplitter*>("splitter");
    files->setHandleWidth(Look::dialogSpacing);

    auto* place = new DialogForm;
    place->SetNameWidth(SavePanelView::nameWidth);
    place->AddRow(GetText("SaveDialog/Folder"), {folder, nullptr, up, newFolder});
    auto* name = new DialogForm;
    name->SetNameWidth(SavePanelView::nameWidth);
    name->AddRow(GetText("SaveDialog/FileName"), m_name);
    name->AddRow(GetText("RegisteredProgramsSettings/FileType"), m_popupType);
    name->AddLine();
    auto* buttons = new ButtonRow(this);
    QPushButton* const cancel = buttons->Add(GetText("Strings/Cancel"));
    QPushButton* const save = buttons->Add(GetText("SaveDialog/Save"));
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &SavePanel::accept);
    LetWaitForName(save);

    auto* all = new QVBoxLayout(this);
    all->addLayout(place);
    all->addWidget(files, 1);
    all->addLayout(name);
    all->addWidget(m_choices);
    all->addLayout(buttons);
    setSizeGripEnabled(false);
    resize(windowSize);

    // The Tab key follows the order on the screen.
    QWidgetList way{
        folder, up,         newFolder, findChild<QWidget*>("sidebar"), findChild<QWidget*>("treeView"),
        m_name, m_popupType};
    way << m_choices->findChildren<QWidget*>() << cancel << save;
    way.removeIf([this](const QWidget* widget) {
        // The list of a combo box is a window of its own.
        return widget->focusPolicy() == Qt::NoFocus || widget->window() != this;
    });
    for (int i = 1; i < way.size(); ++i)
        setTabOrder(way[i - 1], way[i]);
}

XpString SavePanel::Complete(const XpString& name) const
{
    return MakeName(name, GetType());
}

BmSaveTarget SavePanel::GetTarget() const
{
    BmSaveTarget target = m_choices->GetTarget(GetType());
    target.path = GetPath();
    return target;
}

bool SavePanel::MayReplace(const XpString& path) const
{
    if (!m_writesJpegOrTiff && IsJpegOrTiff(BfGetFileKind(ToXpString(m_name->text()))))
        return Refuse(BfGetString("Errors/File/StaysRaw"));
    if (BfLeadsToOtherKind(path))
        return Refuse(BfFormatString("Errors/File/LeadsToOther/Target", XpGetFileName(path)));
    const XpSharedPtr<BfDocSummary> open = BfGetDocumentManager()->FindSummary(path);
    if (open && open != m_document->GetSummary())
        return Refuse(BfFormatString("Errors/File/TheFileOpenInEdit", open->m_name));
    const bool isOriginal =
        !m_writesJpegOrTiff && m_document->IsLegacyRaw() && XpIsSamePath(path, m_document->GetSourcePath());
    return isOriginal ? BfDocumentManager::MayReplaceOriginal(path) : NewFilePanel::MayReplace(path);
}
