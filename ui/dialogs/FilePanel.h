#pragma once

#include "XpString.h"

#include <QFileDialog>

// The file dialogs of the program. They are never those of the desktop, and so all speak the same language;
// sizes and dates look as everywhere in the program.
class FilePanel : public QFileDialog
{
    Q_OBJECT

public:
    // For a file that is there, until told otherwise. Begins in the folder, or at the file, of this path.
    FilePanel(QWidget* parent, const QString& title, const QString& start = {}, const QString& filter = {});
    ~FilePanel() override;

    // What the user chooses; nothing when that is cancelled.
    QStringList Run();

private:
    bool m_hidesKind; // in other programs
};

// Lets the user choose a folder that is there. Empty when that is cancelled.
QString RunFolderPanel(QWidget* parent, const XpString& start);
