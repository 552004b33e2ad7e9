#include "BfViewBatchFileStrategy.h"

#include "BfDocument.h"
#include "BfPictureFile.h"
#include "BfWorkOnFiles.h"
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

void BfViewBatchFileStrategy::Run(bfFileResult& file, const std::stop_token& cancel) const
{
    const XpResult target = BfCheckTarget(m_target);
    file.problem = target == XpErrFileAccessDenied ? BC_PROBLEM_READ_ONLY
                   : target != XpOK                ? BC_PROBLEM_NOT_SAVED
                                                   : BC_PROBLEM_NONE;
    if (file.problem != BC_PROBLEM_NONE)
        return;
    try {
        const std::unique_ptr<IVmImage> image = OpenSource(file.problem);
        if (!image || cancel.stop_requested())
            return;
        const int count = image->GetVersionCount();
        file.isWritten = (!m_job.useDevelopParams || AddJobSettings(*image)) &&
                         Write(file.document, *image, image->GetVersionCount() > count, cancel, file.problem);
    } catch (const std::bad_alloc&) {
    }
    if (!file.isWritten && file.problem == BC_PROBLEM_NONE && !cancel.stop_requested())
        file.problem = BC_PROBLEM_NOT_SAVED;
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
