#pragma once

#include "XpString.h"

#include <QFileDialog>

// The program's file dialog. It is never that of the desktop, so that its language, sizes and dates are the
// same as everywhere in the program.
class FilePanel : public QFileDialog
{
    Q_OBJECT

public:
    // Lets the user choose an existing file, unless setFileMode changes that. `start` is the folder or the
    // file with which the dialog begins.
    FilePanel(QWidget* parent, const QString& title, const QString& start = {}, const QString& filter = {});
    ~FilePanel() override;

    // Blocks until the user has chosen, and returns the paths; none after "Cancel".
    QStringList Run();

private:
    bool m_hidesKind; // whether other programs hide the column with the kind of file
};

// Lets the user choose an existing folder. Returns an empty path after "Cancel".
QString RunFolderPanel(QWidget* parent, const XpString& start);
