#include "BfViewBatchFileStrategyRAW.h"

#include "BfDocument.h"
#include "BfVersion.h"
#include "MyClallbak.h"
#include "OpenImage.h"

bool BfViewBatchFileStrategyRAW::Write(const XpSharedPtr<BfDocument>& document, quor_velmic::IVmImage& image,
                                       const std::stop_token& cancel) const
{
    MyClallbak callback(cancel, std::make_shared<BfNotificationProgress>(document, BF_COMMAND_SAVE, nullptr),
                        0, 1);
    return quor_velmic::SaveAsPnx(m_target.c_str(), m_source.c_str(), bfRawFileSoftware, &image, &callback) ==
           0;
}
