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
        // While a picture is being read, the user can already turn to another one. So the window must take
        // neither the mouse nor the keys.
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
