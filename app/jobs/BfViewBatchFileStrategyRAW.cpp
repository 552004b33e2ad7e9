#include "BfViewBatchFileStrategyRAW.h"

#include "BfDocument.h"
#include "BfRawFile.h"
#include "IVmImage.h"
#include "MyClallbak.h"
#include "XpFileQueries.h"
#include "bfBatchParameters.h"

bcProblem BfViewBatchFileStrategyRAW::Write(const XpSharedPtr<BfDocument>& document,
                                            quor_velmic::IVmImage& image, bool isAdded,
                                            const std::stop_token& cancel) const
{
    if (isAdded && image.GetVersionCount() > BfVersionStack::mostVersions)
        return BC_PROBLEM_TOO_MANY_VERSIONS;
    if (m_job.useDevelopParams && !isAdded && XpIsSamePath(m_source, m_target))
        return BC_PROBLEM_NONE;
    MyClallbak callback(cancel, std::make_shared<BfNotificationProgress>(document, BF_COMMAND_SAVE, nullptr),
                        0, 1);
    return GetProblem(BfWriteRawFile(m_target, m_source, image, &callback));
}
