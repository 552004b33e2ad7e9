#include "BfWorkOnFiles.h"

#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "XpProcessorCount.h"

#include <algorithm>
#include <deque>
#include <future>

namespace {

// Each takes up to 250 MB. Two keep two processors busy, and more than four are hardly faster.
size_t GetFilesAtOnce()
{
    return std::clamp(XpGetProcessorCount() / 2, 2U, 4U);
}

} // namespace

size_t BfWorkOnFiles(const std::vector<XpString>& files, const std::stop_token& cancel,
                     const std::function<void(bfFileResult&)>& work,
                     const std::function<void(const bfFileResult&)>& tell)
{
    struct File
    {
        bfFileResult result;
        std::future<void> work;
    };
    std::deque<File> underWay; // each waits for its work before it is destroyed
    size_t begun = 0;
    while (true) {
        while (begun < files.size() && underWay.size() < GetFilesAtOnce() && !cancel.stop_requested()) {
            File& file = underWay.emplace_back();
            file.result.index = begun;
            file.result.document = BfDocument::Create(std::make_shared<BfDocSummary>(files[begun++]));
            file.work = std::async(std::launch::async | std::launch::deferred,
                                   [&work, result = &file.result] { work(*result); });
        }
        if (underWay.empty())
            return begun;
        File& first = underWay.front();
        BfPostEvent(first.result.document, BF_NOTIFY_DOCUMENT_LOADED);
        first.work.get();
        tell(first.result);
        underWay.pop_front();
    }
}
