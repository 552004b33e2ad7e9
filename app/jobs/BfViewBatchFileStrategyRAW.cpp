#include "BfViewBatchFileStrategyRAW.h"

#include "BcPostProblemMessage.h"
#include "BfDocument.h"
#include "BfVersion.h"
#include "MyClallbak.h"
#include "OpenImage.h"
#include "XpFileQueries.h"
#include "bfBatchParameters.h"

bool BfViewBatchFileStrategyRAW::Write(const XpSharedPtr<BfDocument>& document, quor_velmic::IVmImage& image,
                                       bool isAdded, const std::stop_token& cancel, int& problem) const
{
    if (isAdded && image.GetVersionCount() > BfVersionStack::mostVersions) {
        problem = BC_PROBLEM_TOO_MANY_VERSIONS;
        return false;
    }
    if (m_job.useDevelopParams && !isAdded && XpIsSamePath(m_source, m_target))
        return true;
    MyClallbak callback(cancel, std::make_shared<BfNotificationProgress>(document, BF_COMMAND_SAVE, nullptr),
                        0, 1);
    return quor_velmic::SaveAsPnx(m_target.c_str(), m_source.c_str(), bfRawFileSoftware, &image, &callback) ==
           0;
}
