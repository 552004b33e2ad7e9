#include "BfViewBatchFileStrategy.h"

#include "BcPostProblemMessage.h"
#include "BfPictureFile.h"
#include "CBcThumbnailBrowser.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "VersionIfd.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "XpDateTime.h"
#include "XpFileQueries.h"
#include "bfBatchParameters.h"

#include <algorithm>
#include <array>
#include <new>

using namespace quor_velmic;

namespace {

bool IsMarkedBroken(const XpString& path)
{
    const CBcThumbnailBrowser* browser = BfGetThumbnailBrowser();
    return browser && std::ranges::any_of(browser->GetSelectedItems(), [&](const auto& item) {
               return item->m_bBroken && item->GetPath() == path;
           });
}

// The edit layout converts first-generation files, and asks the user before.
bool IsSupported(int formatVersion)
{
    constexpr std::array unsupported = {VmFormatVersionUnknown, VmFormatVersion2100, VmFormatVersion3100};
    return std::ranges::find(unsupported, formatVersion) == unsupported.end();
}

} // namespace

bool BfViewBatchFileStrategy::Run(const XpSharedPtr<BfDocument>& document, const std::stop_token& cancel,
                                  int& problem) const
{
    int found = BfCheckTarget(m_target) == XpErrFileAccessDenied ? BC_PROBLEM_READ_ONLY : BC_PROBLEM_NONE;
    bool isWritten = false;
    try {
        const std::unique_ptr<IVmImage> image = found == BC_PROBLEM_NONE ? OpenSource(found) : nullptr;
        if (image) {
            if (cancel.stop_requested())
                return false;
            const int count = image->GetVersionCount();
            isWritten = (!m_job.useDevelopParams || AddJobSettings(*image)) &&
                        Write(document, *image, image->GetVersionCount() > count, cancel, found);
        }
    } catch (const std::bad_alloc&) {
    }
    if (!isWritten && found == BC_PROBLEM_NONE && !cancel.stop_requested())
        found = BC_PROBLEM_NOT_SAVED;
    if (problem == BC_PROBLEM_NONE)
        problem = found;
    return isWritten;
}

std::unique_ptr<IVmImage> BfViewBatchFileStrategy::OpenSource(int& problem) const
{
    const FileHandle file(fopen(m_source, "rbe"));
    if (!file) {
        problem = XpIsFile(m_source) ? BC_PROBLEM_NOT_READABLE : BC_PROBLEM_MISSING;
        return {};
    }
    std::unique_ptr<IVmImage> image;
    if (IsMarkedBroken(m_source) || OpenImage(image, file.get(), VmImageTypePNX) ||
        !IsSupported(image->GetFormatVersion()) || image->Load(file.get())) {
        problem = BC_PROBLEM_NOT_SUPPORTED;
        return {};
    }
    return image;
}

// As when settings are pasted, the picture style stays when the camera doesn't have the new one.
bool BfViewBatchFileStrategy::AddJobSettings(IVmImage& image) const
{
    VmUserParameter settings = *m_job.developParams.GetUserParameter();
    settings.date = XpDateTime::GetCurrentTime().Format();
    const VmUserParameter* const current = image.GetVersion(image.GetCurrentVersion());
    if (current && !image.IsColorModeAvailable(settings.ColorModeByNum))
        settings.ColorModeByNum = current->ColorModeByNum;
    if (image.AddVersion(settings))
        return false;
    const int added = image.GetVersionCount() - 1;
    if (current && PNXWriter::AreStoredAlike(*current, *image.GetVersion(added)))
        image.RemoveVersion(added);
    else
        image.SetCurrentVersion(added);
    return true;
}
