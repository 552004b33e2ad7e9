#pragma once

#include "FilePanel.h"

class QLineEdit;
class QPushButton;

// Asks for the path of a new file. What is typed counts as it stands, also quotes and dots, and gets the
// extension of what is written.
class NewFilePanel : public FilePanel
{
    Q_OBJECT

public:
    // Begins in the folder, or in that of the user's pictures when it has gone.
    NewFilePanel(QWidget* parent, const QString& title, const XpString& folder);

    XpString GetPath() const;

protected:
    // Enables the button only while there is a name.
    void LetWaitForName(QPushButton* button);
    // The name with its extension.
    virtual XpString Complete(const XpString& name) const = 0;
    // Asks the user when there is a file already.
    virtual bool MayReplace(const XpString& path) const;
    void accept() override;

    QLineEdit* m_name;

private:
    bool HasName() const;
    XpString GetTypedPath() const;
    // Goes into the folder that the user has marked: he means to save there. False when there is none.
    bool EnterMarkedFolder();

    QObject m_life; // ends before the toolkit's dialog, which still moves the focus then
};

// Lets the user choose a file to write, beginning with the proposed path. The extension (".pdf") is added to
// names without it. Empty when the user has cancelled.
XpString RunNewFilePanel(const QString& title, const XpString& proposal, const QString& filter,
                         const char* extension, QWidget* parent);
