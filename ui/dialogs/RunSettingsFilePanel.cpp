#include "RunSettingsFilePanel.h"

#include "FilePanel.h"
#include "NewFilePanel.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QDir>
#include <QLineEdit>

namespace {

class OpenPanel : public FilePanel
{
public:
    using FilePanel::FilePanel;

private:
    // Also finds a file by the name that the user gave it, which has no ".xml" but may have other dots.
    void accept() override
    {
        auto* const name = findChild<QLineEdit*>("fileNameEdit");
        const XpString typed = XpToFullPath(ToXpString(name->text()), ToXpString(directory().path()));
        // What is marked in the list, such as a folder, counts more than the typed name.
        const bool isMeant = QDir::cleanPath(selectedFiles().value(0)) == QDir::cleanPath(ToQString(typed));
        if (isMeant && XpIsFile(typed + ".xml"))
            name->setText(name->text() + QStringLiteral(".xml"));
        FilePanel::accept();
    }
};

XpString RunOpenPanel(const QString& filter, QWidget* parent)
{
    OpenPanel panel(parent, GetText("Strings/SettingsFile/OpenTitle"), ToQString(XpGetSettingsFolder()),
                    filter);
    return ToXpString(panel.Run().value(0));
}

} // namespace

bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent)
{
    const QString filter = GetText("Strings/FileFilter/Settings") + QStringLiteral(" (*.xml)");
    const XpString chosen =
        save ? RunNewFilePanel(GetText("Strings/SettingsFile/SaveTitle"),
                               XpJoinPath(XpGetSettingsFolder(), name), filter, ".xml", parent)
             : RunOpenPanel(filter, parent);
    if (chosen.IsEmpty())
        return false;
    *path = chosen;
    return true;
}
