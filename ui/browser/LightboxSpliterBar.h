#pragma once

#include <QSplitter>

// The folders, the pictures beside them, and a line between that the user drags. A new width of the window
// only changes the width of the pictures, down to a minimum. The folders are hidden when the user drags them
// very narrow, and as long as the window has no room for them.
class LightboxSpliterBar : public QSplitter
{
    Q_OBJECT

public:
    LightboxSpliterBar(QWidget* folders, QWidget* pictures, QWidget* parent = nullptr);

    // Shows or hides the folders, as the user has chosen (BcFolderViewController).
    void UpdateFolders();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    bool m_isWaitingForRoom = false; // the folders are hidden, but not by the user
};
