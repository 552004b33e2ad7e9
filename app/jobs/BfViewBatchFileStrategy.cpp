#include "BfViewBatchFileStrategy.h"

#include "BcPostProblemMessage.h"
#include "CBcThumbnailBrowser.h"
#include "FileHandle.h"
#include "OpenImage.h"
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
    int found = BC_PROBLEM_NONE;
    bool isWritten = false;
    try {
        if (const std::unique_ptr<IVmImage> image = OpenSource(found)) {
            if (cancel.stop_requested())
                return false;
            isWritten =
                (!m_job.useDevelopParams || AddJobSettings(*image)) && Write(document, *image, cancel);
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

// As when settings are pasted in the edit layout: what the picture doesn't have in common with them stays its
// own.
bool BfViewBatchFileStrategy::AddJobSettings(IVmImage& image) const
{
    const VmUserParameter* const current = image.GetVersion(image.GetCurrentVersion());
    BfDevelopmentParameters parameters;
    if (current)
        parameters.Set(*current, 0, 0, 0, 0);
    parameters.CopyAdjustments(m_job.developParams);
    VmUserParameter& settings = *parameters.GetUserParameter();
    settings.date = XpDateTime::GetCurrentTime().Format();
    if (current && !image.IsColorModeAvailable(settings.ColorModeByNum))
        settings.ColorModeByNum = current->ColorModeByNum;
    if (image.AddVersion(settings))
        return false;
    image.SetCurrentVersion(image.GetVersionCount() - 1);
    return true;
}
