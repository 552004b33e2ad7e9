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
#include "XpStreamFile.h"
#include "bfBatchParameters.h"

#include <new>

using namespace quor_velmic;

namespace {

// Whether a first-generation file would be replaced by its own conversion. Only the edit layout does that,
// because it asks the user before.
bool IsKept(const IVmImage& image, const XpString& source, const XpString& target)
{
    return image.GetStoredFormatVersion() == VmFormatVersion2100 && XpIsSamePath(source, target);
}

} // namespace

bcProblem BfViewBatchFileStrategy::GetProblem(XpResult result)
{
    switch (result) {
    case XpOK:
        return BC_PROBLEM_NONE;
    case XpErrNoMemory:
        return BC_PROBLEM_NO_MEMORY;
    case XpErrFileDiskFull:
        return BC_PROBLEM_DISK_FULL;
    case XpErrFileAccessDenied:
        return BC_PROBLEM_READ_ONLY;
    case XpErrFileExists:
        return BC_PROBLEM_LEADS_TO_OTHER;
    case XpErrFileNotFound:
    case XpErrImageReplaced:
        return BC_PROBLEM_MISSING;
    case XpErrFileRead:
        return BC_PROBLEM_NOT_READABLE;
    default:
        return BC_PROBLEM_NOT_SAVED;
    }
}

void BfViewBatchFileStrategy::Run(bfFileResult& file, const std::stop_token& cancel) const
{
    try {
        file.problem = Save(file.document, cancel);
    } catch (const std::bad_alloc&) {
        file.problem = BC_PROBLEM_NO_MEMORY;
    }
    file.isWritten = file.problem == BC_PROBLEM_NONE;
    if (cancel.stop_requested())
        file.problem = BC_PROBLEM_NONE;
}

bcProblem BfViewBatchFileStrategy::Save(const XpSharedPtr<BfDocument>& document,
                                        const std::stop_token& cancel) const
{
    if (const bcProblem problem = GetProblem(BfCheckTarget(m_target)))
        return problem;
    std::unique_ptr<IVmImage> image;
    if (const bcProblem problem = OpenSource(image))
        return problem;
    if (cancel.stop_requested())
        return BC_PROBLEM_NOT_SAVED;
    const int count = image->GetVersionCount();
    if (m_job.useDevelopParams && !AddJobSettings(*image))
        return BC_PROBLEM_NO_MEMORY;
    return Write(document, *image, image->GetVersionCount() > count, cancel);
}

bcProblem BfViewBatchFileStrategy::OpenSource(std::unique_ptr<IVmImage>& image) const
{
    // Opened before IsThere looks at the path: a file that comes there later isn't read.
    const FileHandle file(XpOpenStream(m_source.GetPath()));
    if (!m_source.IsThere())
        return BC_PROBLEM_MISSING;
    if (!file)
        return BC_PROBLEM_NOT_READABLE;
    error code = OpenImage(image, file.get(), VmImageTypePNX);
    if (code == VmErrorNone) {
        if (IsKept(*image, m_source, m_target))
            return BC_PROBLEM_FIRST_GENERATION;
        const bool isKnown = EngineImageTypeFromFormatVersion(image->GetFormatVersion()) != 0;
        code = isKnown ? image->Load(file.get()) : VmErrorUnsupported;
    }
    if (code == VmErrorNone)
        return BC_PROBLEM_NONE;
    if (code == VmErrorNoMemory)
        return BC_PROBLEM_NO_MEMORY;
    if (!XpIsFile(m_source))
        return BC_PROBLEM_MISSING;
    return code == VmErrorUnreadable ? BC_PROBLEM_NOT_READABLE : BC_PROBLEM_NOT_SUPPORTED;
}

// Puts the settings of the job into a new version, unless the current one has them already. What can't apply
// to this picture stays its own, as when settings are pasted in the edit layout. False when there isn't
// enough memory.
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
