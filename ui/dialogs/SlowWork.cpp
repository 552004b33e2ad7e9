#include "SlowWork.h"

#include "BfDocument.h"
#include "Texts.h"
#include "WorkWindow.h"

namespace {

class SlowWorkWindow : public WorkWindow
{
public:
    explicit SlowWorkWindow(const QString& text) : WorkWindow(text)
    {
        ShowWork(text);
        // A picture that is being read can be left for another one, with the mouse and with keys.
        const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
        const bool isReading = document && !document->IsOpen();
        setModal(!isReading);
        setAttribute(Qt::WA_ShowWithoutActivating, isReading);
    }

    void reject() override {} // a disk that is being read can't be stopped
};

} // namespace

void RunSlowWork(const XpString& text, const std::function<void()>& work)
{
    SlowWorkWindow(ToQString(text)).Run(work);
}
