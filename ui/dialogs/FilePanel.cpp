#include "FilePanel.h"

#include "Look.h"
#include "Texts.h"
#include "XpDateTime.h"
#include "XpLocale.h"

#include <QAction>
#include <QApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QIdentityProxyModel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QStyle>
#include <QTreeView>

#include <algorithm>

namespace {

constexpr int placesWidth = 152; // of the list of places at the left; the user may widen it

enum Column
{
    Name,
    Size,
    Kind,
    Changed,
};

// The unit is in English, as all texts of the program; the decimal separator is that of the user's system.
QString DescribeSize(qint64 size)
{
    return QLocale::c()
        .formattedDataSize(size, 1, QLocale::DataSizeTraditionalFormat)
        .replace('.', ToQString(XpGetLocale().decimalSeparator));
}

// The program's own icons: those of the desktop may be colourful. Also used by a thread of the toolkit.
class FileIcons : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override
    {
        return !file.isDir()                         ? m_file
               : file.isRoot()                       ? m_disk
               : file.filePath() == QDir::homePath() ? m_home
                                                     : m_folder;
    }

private:
    static QIcon Get(QStyle::StandardPixmap icon) { return QApplication::style()->standardIcon(icon); }

    const QIcon m_file = Get(QStyle::SP_FileIcon);
    const QIcon m_disk = Get(QStyle::SP_DriveHDIcon);
    const QIcon m_home = Get(QStyle::SP_DirHomeIcon);
    const QIcon m_folder = Get(QStyle::SP_DirIcon);
};

// Makes the list of files look like the program's other lists.
class FileList : public QIdentityProxyModel
{
public:
    using QIdentityProxyModel::QIdentityProxyModel;

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignVCenter | (section == Size ? Qt::AlignRight : Qt::AlignLeft));
        if (role != Qt::DisplayRole)
            return role == Qt::DecorationRole ? QVariant()
                                              : QIdentityProxyModel::headerData(section, orientation, role);
        return GetText(section == Name   ? "SaveDialog/ColumnName"
                       : section == Size ? "SaveDialog/ColumnSize"
                                         : "SaveDialog/ColumnChanged");
    }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const auto& files = *static_cast<QFileSystemModel*>(sourceModel());
        const QModelIndex file = mapToSource(index);
        const int column = index.column();
        if (role == Qt::ForegroundRole && column != Name)
            return Look::quietText;
        if (role == Qt::DisplayRole && column == Size && !files.isDir(file))
            return DescribeSize(files.size(file));
        if (role == Qt::DisplayRole && column == Changed)
            return ToQString(XpDateTime(files.lastModified(file).toSecsSinceEpoch()).GetLocaleString());
        return QIdentityProxyModel::data(index, role);
    }

    // Only allows copies: other programs would move the dragged files away.
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction; }

    FileIcons m_icons; // not in the panel, whose members are destroyed before the thread that uses the icons
};

// Marks the file with exactly this path. If there is none, the toolkit interprets what was typed, which may
// be several names in quotation marks.
void MarkFile(const QTreeView& list, const QString& path)
{
    const auto& files = static_cast<const FileList&>(*list.model());
    const QModelIndex file =
        files.mapFromSource(static_cast<QFileSystemModel*>(files.sourceModel())->index(path));
    QItemSelectionModel& marks = *list.selectionModel();
    if (!file.isValid() || marks.isSelected(file))
        return;
    marks.clearSelection();
    // In another folder, nobody would see the mark, and "Back" would restore it. But a path with quotation
    // marks must be marked, or the toolkit would misread it.
    if (file.parent() == list.rootIndex() || path.contains('"'))
        marks.select(file, QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

bool HasChoice(const QFileDialog& panel)
{
    const QStringList paths = panel.selectedFiles();
    return !paths.isEmpty() && std::ranges::all_of(paths, [&](const QString& path) {
        const QFileInfo file(path);
        return panel.fileMode() == QFileDialog::Directory ? file.isDir() : file.exists();
    });
}

} // namespace

FilePanel::FilePanel(QWidget* parent, const QString& title, const QString& start, const QString& filter)
    : QFileDialog(parent, title, start, filter)
{
    setOptions(DontUseNativeDialog);
    setFileMode(ExistingFile);
    auto* const files = new FileList(this);
    auto* const list = findChild<QTreeView*>("treeView");
    // When another program deletes a marked file, the list would mark its neighbour.
    connect(files, &FileList::rowsAboutToBeRemoved, list,
            [list](const QModelIndex& folder, int first, int last) {
                const QModelIndex current = list->currentIndex();
                if (current.parent() == folder && current.row() >= first && current.row() <= last)
                    list->selectionModel()->clearCurrentIndex();
            });
    setProxyModel(files);
    setIconProvider(&files->m_icons);
    // Hides the kinds of files, which the toolkit names in the language of the desktop.
    m_hidesKind = list->header()->isSectionHidden(Kind);
    list->header()->hideSection(Kind);
    findChild<QWidget*>("sidebar")->setMinimumWidth(placesWidth);
    // The toolkit interprets even the names that it has put into the field itself. In a name with quotation
    // marks it sees several files, and marks these as well.
    auto* const name = findChild<QLineEdit*>("fileNameEdit");
    disconnect(name, &QLineEdit::textChanged, this, nullptr);
    connect(name, &QLineEdit::textEdited, list, &QTreeView::clearSelection);
    const auto updateButton = [this] {
        setFileMode(fileMode()); // updates the text of the button: "Save" becomes "Open" for a folder
        if (QPushButton* const open = findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open))
            open->setEnabled(HasChoice(*this));
    };
    connect(name, &QLineEdit::textChanged, this, [this, name, list, updateButton](const QString& text) {
        if (const QSignalBlocker once(name); !text.isEmpty())
            MarkFile(*list, directory().filePath(text));
        updateButton();
    });
    connect(findChild<QFileSystemModel*>(), &QFileSystemModel::rootPathChanged, this, updateButton);
    // The toolkit's "Delete" would not move files to the Trash, but delete them for good.
    findChild<QAction*>("qt_delete_action")->setVisible(false);
    for (QShortcut* const shortcut : findChildren<QShortcut*>())
        if (shortcut->key() == QKeySequence(QKeySequence::Delete))
            shortcut->setEnabled(false);
    for (const char* const form : {"listView", "treeView"}) {
        auto* const view = findChild<QAbstractItemView*>(form);
        // The toolkit would move files that are dropped on a folder, without a question. Dragging stays
        // possible, because folders can be dropped on the places at the side.
        view->setDragDropMode(QAbstractItemView::DragOnly);
        // When a click takes the mark from a file, the toolkit would leave its name in the field.
        connect(view, &QAbstractItemView::clicked, name, [this, view, name] {
            if (acceptMode() == AcceptOpen && !view->selectionModel()->hasSelection())
                name->clear();
        });
    }
    setLabelText(LookIn, GetText("SaveDialog/Folder"));
    setLabelText(FileName, GetText("SaveDialog/FileName"));
    setLabelText(FileType, GetText("RegisteredProgramsSettings/FileType"));
    setLabelText(Reject, GetText("Strings/Cancel"));
}

// The toolkit stores the columns for the file dialogs of all programs, so they are put back as they were.
FilePanel::~FilePanel()
{
    findChild<QTreeView*>("treeView")->header()->setSectionHidden(Kind, m_hidesKind);
}

QStringList FilePanel::Run()
{
    return exec() == Accepted ? selectedFiles() : QStringList();
}

QString RunFolderPanel(QWidget* parent, const XpString& start)
{
    FilePanel panel(parent, GetText("Strings/ChooseFolder"), ToQString(start));
    panel.setFileMode(QFileDialog::Directory);
    panel.setOption(QFileDialog::ShowDirsOnly);
    panel.setLabelText(QFileDialog::FileName, GetText("SaveDialog/ColumnName"));
    for (const char* name : {"fileTypeLabel", "fileTypeCombo"}) // there is one type only
        panel.findChild<QWidget*>(name)->hide();
    // A name belongs to the folder in which it was typed or marked.
    QObject::connect(panel.findChild<QFileSystemModel*>(), &QFileSystemModel::rootPathChanged,
                     panel.findChild<QLineEdit*>("fileNameEdit"), &QLineEdit::clear);
    return QDir::cleanPath(panel.Run().value(0)); // without the slash that may have been typed
}
