#pragma once

#include "BmTabSlipView.h"

class BfDocument;
class BmView;
class EmptyView;
class QStackedLayout;

// The edit layout without its palettes: the tabs, and below them the picture or the reason why there is none.
// In the compare view, a copy is shown beside the picture.
class BmEditView : public QWidget
{
    Q_OBJECT

public:
    explicit BmEditView(QWidget* parent = nullptr);

    BmTabSlipView* GetTabs() const { return m_tabs; }
    BmView* GetPicture() const { return m_picture; }
    BmView* GetCopy() const { return m_copy; }

    // Shows the document, or an empty canvas if there is none.
    void SetDocument(const XpSharedPtr<BfDocument>& document);
    void ShowNoDocument();
    // Shows what is wrong with the file of the chosen tab.
    void ShowFault(const QString& message);

    // Shows or hides the copy beside the picture, as the document's settings say.
    void UpdateCompareView();

signals:
    void OpenClicked();
    void FilesDropped(const QStringList& paths);

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void ShowEmptyView();

    BmTabSlipView* m_tabs;
    QStackedLayout* m_pages;
    BmView* m_picture;
    BmView* m_copy;
    EmptyView* m_empty;
    XpSharedPtr<BfDocument> m_document;
};
