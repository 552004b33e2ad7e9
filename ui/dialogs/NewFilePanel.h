#pragma once

#include "FilePanel.h"

class QLineEdit;
class QPushButton;

// Asks for the path of a new file. The typed name is taken literally, also with quotation marks and dots, and
// gets the extension of the file's type.
class NewFilePanel : public FilePanel
{
    Q_OBJECT

public:
    // Begins in this folder, or in the user's pictures folder if it doesn't exist.
    NewFilePanel(QWidget* parent, const QString& title, const XpString& folder);

    XpString GetPath() const;

protected:
    // Enables the button only while there is a name.
    void LetWaitForName(QPushButton* button);
    // Returns the name with the right extension.
    virtual XpString Complete(const XpString& name) const = 0;
    // Whether the path can be used. If there is a file already, asks the user.
    virtual bool MayReplace(const XpString& path) const;
    void accept() override;

    QLineEdit* m_name;

private:
    bool HasName() const;
    XpString GetTypedPath() const;
    // Opens the folder that is marked in the list, because the user means to save there. Returns false when
    // no folder is marked.
    bool EnterMarkedFolder();

    // Ends the connections before the toolkit's dialog is destroyed, which still moves the focus.
    QObject m_life;
};

// Lets the user choose a file to write, beginning with the proposed path. The extension (".pdf") is added to
// names without it. Empty when the user has cancelled.
XpString RunNewFilePanel(const QString& title, const XpString& proposal, const QString& filter,
                         const char* extension, QWidget* parent);
