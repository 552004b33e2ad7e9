#include "BfViewInformation.h"

#include "BfDocument.h"
#include "BfLensTable.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "XpImageIo.h"
#include "XpSingleLock.h"
#include "XpStringsManagerList.h"

namespace {

using Rows = std::vector<BfViewInformation::Row>;

// The dates at which the picture was taken and changed, as the user writes dates.
void FormatDates(Rows& rows)
{
    const XpString labels[] = {BfGetString("InformationPanel/2"), BfGetString("InformationPanel/3")};
    int found = 0;
    for (BfViewInformation::Row& row : rows) {
        if (row.label != labels[0] && row.label != labels[1])
            continue;
        XpDateTime date;
        row.value =
            date.Parse(row.value, "%04d:%02d:%02d %02d:%02d:%02d") ? date.GetLocaleString() : XpString();
        if (++found == 2)
            return;
    }
}

Rows MakeRows(const XpString& path, const XpSharedPtr<XpTiffTagManager>& tags)
{
    const BfStringsManager* texts = BfGetStringsManager();
    const BfLensTable* lenses = BfGetLensTable();
    if (!texts || !lenses)
        return {};
    XpStringsManagerList strings;
    strings.Add(texts);
    Rows rows;
    XpTiffTagStringsFacade(path, tags, strings, *lenses).GetInformationPanelRows(&rows);
    FormatDates(rows);
    return rows;
}

Rows ReadRows(const XpString& path)
{
    const XpSharedPtr<XpImageIo> reader = XpImageIo::CreateByPathname(path);
    return reader ? MakeRows(path, reader->GetTiffTagManager(path)) : Rows();
}

} // namespace

BfViewInformation::BfViewInformation()
{
    Observe();
}

std::vector<BfViewInformation::Row> BfViewInformation::GetRows() const
{
    const XpSingleLock lock(&m_viewLock);
    return m_rows;
}

void BfViewInformation::ClearRows()
{
    m_job.Stop(); // first: what it finds from now on is outdated
    {
        const XpSingleLock lock(&m_viewLock);
        m_rows.clear();
    }
    UpdateUI();
}

void BfViewInformation::BuildRows()
{
    ClearRows();
    if (BfGetViewMode() == BF_VIEW_MODE_EDIT) {
        const XpSharedPtr<BfDocument> document = GetDocument();
        if (!document || !document->IsOpen())
            return;
        StartJob([path = document->GetSourcePath(), tags = document->GetImageInformation()->GetTagManager()] {
            return MakeRows(path, tags);
        });
    } else if (const CBcThumbnailBrowser* browser = BfGetThumbnailBrowser()) {
        if (const XpSharedPtr<BcThumbnailItem> item = browser->GetCurrentItem())
            StartJob([path = item->GetPath()] { return ReadRows(path); });
    }
}

void BfViewInformation::StartJob(const std::function<Rows()>& makeRows)
{
    m_job.Start([this, makeRows](const std::stop_token& stop) {
        Rows rows = makeRows();
        {
            const XpSingleLock lock(&m_viewLock);
            if (stop.stop_requested())
                return;
            m_rows.swap(rows);
        }
        UpdateUI();
    });
}

void BfViewInformation::Update(const XpSharedPtr<BfNotification>& notification)
{
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    switch (notification->GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        if (document != BfDocument::GetCurrent())
            return;
        SetDocument(document);
        break;
    case BF_NOTIFY_DOCUMENT_CLOSED:
        if (document != GetDocument())
            return;
        SetDocument({});
        break;
    case BF_NOTIFY_IMAGE_GEOMETRY_CHANGED:
        if (document != GetDocument())
            return;
        break;
    case BF_NOTIFY_FILE_SAVED:
    case BF_NOTIFY_BROWSER_ITEM_INFO_CHANGED:
    case BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED:
    case BF_NOTIFY_VIEW_MODE_CHANGED:
    case BF_NOTIFY_BROWSER_ITEMS_ROTATED:
    case BF_NOTIFY_TIME_PREFERENCES_CHANGED:
        break;
    default:
        return;
    }
    BuildRows();
}
