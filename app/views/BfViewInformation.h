#pragma once

#include "BcLatestJob.h"
#include "BfView.h"
#include "XpTiffTagStringsFacade.h"

// What the information palette lists of one picture: in the edit layout the current document, in the others
// the current thumbnail. A thread of its own reads the files. The owner only gets UpdateUI, for the empty
// list first and then for the full one.
class BfViewInformation : public BfView
{
public:
    using Row = XpTiffTagStringsFacade::TagDataPair;

    BfViewInformation();

    std::vector<Row> GetRows() const; // from any thread

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    void BuildRows();
    void ClearRows();
    void StartJob(const std::function<std::vector<Row>()>& makeRows);

    std::vector<Row> m_rows; // guarded by the view lock
    BcLatestJob m_job;       // ends before anything that it uses is destroyed
};
