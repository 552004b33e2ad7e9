#include "BfViewBatchFileStrategy.h"

#include "BcPostProblemMessage.h"
#include "BfDocument.h"
#include "BfPictureFile.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "VersionIfd.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "XpDateTime.h"
#include "XpFileQueries.h"
#include "bfBatchParameters.h"

#include <new>

using namespace quor_velmic;

namespace {

// Only the edit layout replaces a first-generation file by what a save makes of it: it asks the user before.
bool IsKept(const IVmImage& image, const XpString& source, const XpString& target)
{
    return image.GetStoredFormatVersion() == VmFormatVersion2100 && XpIsSamePath(source, target);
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
    if (OpenImage(image, file.get(), VmImageTypePNX) ||
        !EngineImageTypeFromFormatVersion(image->GetFormatVersion()) || IsKept(*image, m_source, m_target) ||
        image->Load(file.get())) {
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
    const int added = image.GetVersionCount() - 1;
    if (current && PNXWriter::AreStoredAlike(*current, *image.GetVersion(added)))
        image.RemoveVersion(added);
    else
        image.SetCurrentVersion(added);
    return true;
}
