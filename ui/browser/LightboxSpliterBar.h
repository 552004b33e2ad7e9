#pragma once

#include <QSplitter>

// The line between the folders and the pictures, which the user drags. Another width of the window only
// changes that of the pictures, until they have their least width. Folders that are dragged narrow are
// hidden, and so are those for which the window has no room, until it has.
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
