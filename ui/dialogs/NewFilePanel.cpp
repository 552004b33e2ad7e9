#include "NewFilePanel.h"

#include "BfStringsManager.h"
#include "BfViewBatch.h"
#include "MessageDialogController.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QAbstractItemDelegate>
#include <QApplication>
#include <QDialogButtonBox>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeView>

namespace {

class PanelWithExtension : public NewFilePanel
{
public:
    PanelWithExtension(QWidget* parent, const QString& title, const XpString& proposal, const QString& filter,
                       const char* extension)
        : NewFilePanel(parent, title, XpGetDirectory(proposal)), m_extension(extension)
    {
        setNameFilter(filter); // before the name is set, or it would cut off what follows a dot
        m_name->setText(ToQString(XpGetFileName(proposal)));
        m_name->selectAll();
        LetWaitForName(findChild<QDialogButtonBox*>("buttonBox")->button(QDialogButtonBox::Save));
    }

private:
    XpString Complete(const XpString& name) const override
    {
        return XpGetExtension(name).CompareNoCase(m_extension) == 0 ? name : name + m_extension;
    }

    // The folder may come from anybody, with a link that leads to one of the user's other files.
    bool MayReplace(const XpString& path) const override
    {
        if (XpGetExtension(XpFollowLinks(path)).CompareNoCase(m_extension) == 0)
            return NewFilePanel::MayReplace(path);
        const XpString reason = BfFormatString("Errors/File/LeadsToOther/Target", XpGetFileName(path));
        MessageDialogController(ToQString(reason), BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
        return false;
    }

    const char* const m_extension;
};

// Marks the folder with this name. If the user has given a new folder the name of an existing one, renaming
// has failed, and they mean the existing one.
void MarkFolder(QAbstractItemView& list, const QString& name)
{
    const QModelIndex first = list.model()->index(0, 0, list.rootIndex());
    for (const QModelIndex& folder : list.model()->match(first, Qt::DisplayRole, name, 1, Qt::MatchExactly))
        list.setCurrentIndex(folder);
}

} // namespace

NewFilePanel::NewFilePanel(QWidget* parent, const QString& title, const XpString& folder)
    : FilePanel(parent, title)
{
    setAcceptMode(AcceptSave);
    setFileMode(AnyFile);
    // The toolkit sees no folder whose name isn't UTF-8, and would show the one that was used last.
    const QString wanted = ToQString(folder);
    setDirectory(QDir(wanted).exists() ? wanted
                                       : ToQString(XpGetSpecialFolder(XpSpecialFolderPictures, true)));
    m_name = findChild<QLineEdit*>("fileNameEdit");
    connect(qApp, &QApplication::focusChanged, &m_life, [this](const QWidget*, const QWidget* now) {
        if (now == m_name)
            EnterMarkedFolder(); // typing takes the mark away
    });
    for (const char* const name : {"listView", "treeView"}) {
        auto* const list = findChild<QAbstractItemView*>(name);
        connect(list->itemDelegate(), &QAbstractItemDelegate::closeEditor, &m_life,
                [this, list](QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
                    if (hint == QAbstractItemDelegate::RevertModelCache) {
                        list->clearSelection(); // the user doesn't want the new folder after all
                    } else {
                        MarkFolder(*list, qobject_cast<QLineEdit*>(editor)->text());
                        EnterMarkedFolder();
                    }
                    m_name->setFocus(); // the list would keep the next Return
                });
    }
}

void NewFilePanel::LetWaitForName(QPushButton* button)
{
    const auto update = [this, button] { button->setEnabled(HasName()); };
    connect(m_name, &QLineEdit::textChanged, button, update);
    update();
}

// Spaces or an extension alone are no name. What ends in "/" is a folder to open.
bool NewFilePanel::HasName() const
{
    const QString typed = m_name->text();
    return typed.endsWith('/') || !ToQString(XpGetFileTitle(ToXpString(typed))).trimmed().isEmpty();
}

bool NewFilePanel::EnterMarkedFolder()
{
    // A file or folder with the typed name is selected, too, but isn't the current item.
    auto* const list = findChild<QTreeView*>("treeView");
    const QModelIndex marked = list->currentIndex();
    if (!list->selectionModel()->isSelected(marked) ||
        !QFileInfo(marked.data(QFileSystemModel::FilePathRole).toString()).isDir())
        return false;
    emit list->activated(marked); // as a double click does
    return true;
}

XpString NewFilePanel::GetTypedPath() const
{
    return XpToFullPath(ToXpString(m_name->text()), ToXpString(directory().path()));
}

XpString NewFilePanel::GetPath() const
{
    const XpString path = GetTypedPath();
    return XpJoinPath(XpGetDirectory(path), Complete(XpGetFileName(path)));
}

bool NewFilePanel::MayReplace(const XpString& path) const
{
    if (!XpIsFile(path))
        return true;
    MessageDialogController question(
        ToQString(BfFormatString("Messages/Batch/OverWrite", XpGetFileName(path))),
        BF_PROMPT_OK | BF_PROMPT_CANCEL | BF_PROMPT_ICON_WARNING);
    return question._doModal() == BF_PROMPT_OK;
}

void NewFilePanel::accept()
{
    if (EnterMarkedFolder() || !HasName())
        return;
    if (const XpString folder = GetTypedPath(); XpIsDirectory(folder)) {
        setDirectory(ToQString(folder));
        m_name->clear();
        return;
    }
    const XpString path = GetPath();
    const XpString name = XpGetFileName(path);
    const auto refuse = [](const QString& reason) {
        MessageDialogController(reason, BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
    };
    if (name.GetLength() > XpLongestFileName)
        return refuse(GetText("Errors/File/NameTooLong"));
    if (!BfViewBatch::CheckFolder(XpGetDirectory(path)))
        return;
    if (!XpCanHoldName(path))
        return refuse(ToQString(BfFormatString("Errors/File/NameRefused/Target", name)));
    if (MayReplace(path))
        QDialog::accept(); // QFileDialog would read the name in its own way
}

XpString RunNewFilePanel(const QString& title, const XpString& proposal, const QString& filter,
                         const char* extension, QWidget* parent)
{
    PanelWithExtension panel(parent, title, proposal, filter, extension);
    return panel.exec() == QDialog::Accepted ? panel.GetPath() : XpString();
}
