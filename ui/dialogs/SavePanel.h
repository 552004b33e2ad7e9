#pragma once

#include "BmSaveTarget.h"
#include "XpSharedPtr.h"

#include <QFileDialog>

#include <optional>

class BfDocument;
class SavePanelView;

// Asks where a picture is saved or exported to, and in which form.
class SavePanel : public QFileDialog
{
    Q_OBJECT

public:
    // Nothing when the user has cancelled.
    static std::optional<BmSaveTarget> Run(const XpSharedPtr<BfDocument>& document, bool isExport,
                                           QWidget* window);

    SavePanel(const XpSharedPtr<BfDocument>& document, bool isExport, QWidget* window);

    // Below the files.
    SavePanelView* GetChoices() const { return m_choices; }
    XpString GetPath() const;

protected:
    void accept() override;

private:
    void Arrange();
    int GetType() const;
    void ChangeType();

    SavePanelView* m_choices;
};
