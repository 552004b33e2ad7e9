#pragma once

#include "BmTabSlipView.h"

class BfDocument;
class BmView;
class EmptyView;
class QStackedLayout;

// The edit layout without its palettes: the tabs, and below them the picture, in the compare view with its
// copy, or a word on why there is none.
class BmEditView : public QWidget
{
    Q_OBJECT

public:
    explicit BmEditView(QWidget* parent = nullptr);

    BmTabSlipView* GetTabs() const { return m_tabs; }
    BmView* GetPicture() const { return m_picture; }
    BmView* GetCopy() const { return m_copy; }

    // For a document: shows it. Without one there is nothing to see until another call.
    void SetDocument(const XpSharedPtr<BfDocument>& document);
    void ShowNoDocument();
    // What is wrong with the file of the chosen tab.
    void ShowFault(const QString& message);

    // The copy, beside the picture.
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
