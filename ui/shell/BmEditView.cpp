#include "BmEditView.h"

#include "BfDocument.h"
#include "BmView.h"
#include "EmptyView.h"
#include "Texts.h"

#include <QDragEnterEvent>
#include <QHBoxLayout>
#include <QMimeData>
#include <QStackedLayout>

namespace {

constexpr int paneDistance = 1;

QStringList GetFiles(const QMimeData& data)
{
    QStringList paths;
    for (const QUrl& url : data.urls())
        if (url.isLocalFile())
            paths << GetPathOfFileUrl(url.toEncoded());
    return paths;
}

} // namespace

BmEditView::BmEditView(QWidget* parent)
    : QWidget(parent), m_tabs(new BmTabSlipView), m_picture(new BmView(0)), m_copy(new BmView(1)),
      m_empty(new EmptyView)
{
    setAcceptDrops(true);

    auto* panes = new QWidget;
    auto* paneLayout = new QHBoxLayout(panes);
    paneLayout->setContentsMargins(0, 0, 0, 0);
    paneLayout->setSpacing(paneDistance);
    paneLayout->addWidget(m_picture, 1);
    paneLayout->addWidget(m_copy, 1);
    m_copy->hide();

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_tabs);
    m_pages = new QStackedLayout;
    m_pages->addWidget(m_empty);
    m_pages->addWidget(panes);
    layout->addLayout(m_pages, 1);

    connect(m_empty, &EmptyView::ButtonClicked, this, &BmEditView::OpenClicked);
    ShowNoDocument();
}

void BmEditView::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    m_document = document;
    m_pages->setCurrentIndex(1);
    m_picture->SetDocument(document);
    if (document)
        m_picture->setFocus();
    UpdateCompareView();
}

void BmEditView::ShowNoDocument()
{
    m_empty->Show("open", GetText("Strings/EmptyView/NoDocument"),
                  GetText("Strings/EmptyView/NoDocument/Hint"),
                  GetText("Strings/EmptyView/NoDocument/Button"));
    ShowEmptyView();
}

void BmEditView::ShowFault(const QString& message)
{
    // The first sentence says what is wrong, the others what to do.
    const qsizetype end = message.indexOf(". ");
    m_empty->Show("warning", end < 0 ? message : message.left(end),
                  end < 0 ? QString() : message.mid(end + 2));
    ShowEmptyView();
}

void BmEditView::ShowEmptyView()
{
    m_pages->setCurrentIndex(0);
    if (isVisible())
        m_empty->setFocus(); // or a button beside it would have it
}

void BmEditView::UpdateCompareView()
{
    const bool isComparing = m_document && m_document->GetViewSettings()->IsTwoPane();
    if (isComparing == m_copy->isVisibleTo(this))
        return;
    if (m_copy->hasFocus())
        m_picture->setFocus(); // or a button beside it would have it
    m_copy->setVisible(isComparing);
    m_copy->SetDocument(isComparing ? m_document : nullptr);
}

void BmEditView::dragEnterEvent(QDragEnterEvent* event)
{
    if (!GetFiles(*event->mimeData()).isEmpty() && event->possibleActions() & Qt::CopyAction) {
        event->setDropAction(Qt::CopyAction);
        event->accept();
    }
}

void BmEditView::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    emit FilesDropped(GetFiles(*event->mimeData()));
}
