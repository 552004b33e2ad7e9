#include "BfViewBatch.h"

#include "BcLabelInfo.h"
#include "BcPostProblemMessage.h"
#include "BfDocument.h"
#include "BfStringsManager.h"
#include "BfViewBatchFileStrategyJpegTiff.h"
#include "BfViewBatchFileStrategyRAW.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileQueries.h"
#include "XpFileTransfer.h"
#include "XpPathText.h"
#include "XpTempFile.h"

#include <algorithm>
#include <codecvt>
#include <locale>
#include <string>

namespace {

constexpr char16_t replacementMark = 0xFFFD;

void PostLogLine(const XpString& text, const XpSharedPtr<BfDocument>& document = {})
{
    BfPostEvent(document, BF_NOTIFY_PROGRESS_LOG, BfMakeData(text));
}

XpString DescribeResult(const XpString& name, bool isWritten, int problem)
{
    XpString key = isWritten ? "Messages/Batch/CompleteProcessing" : "Messages/Batch/SkipProcessing";
    if (problem != BC_PROBLEM_NONE)
        key.AppendFormat("/%d", problem);
    return BfFormatString(key, name);
}

XpString GetLogName()
{
    const XpDateTime now = XpDateTime::GetCurrentTime();
    XpString name;
    name.Format("LuvaraKT%04d%02d%02d%02d%02d%02d.log", now.GetYear(), now.GetMonth(), now.GetDay(),
                now.GetHour(), now.GetMinute(), now.GetSecond());
    return name;
}

// Little-endian, as this system has it. Bytes of a file name that are no UTF-8 become replacement marks.
std::u16string ToUTF16(const XpString& text)
{
    using Codec = std::codecvt<char16_t, char8_t, std::mbstate_t>;
    const auto& codec = std::use_facet<Codec>(std::locale::classic());
    const auto* from = reinterpret_cast<const char8_t*>(text.c_str());
    const char8_t* const end = from + text.GetLength();
    std::u16string converted(size_t(text.GetLength()), 0);
    char16_t* to = converted.data();
    while (from != end) {
        std::mbstate_t state{};
        if (codec.in(state, from, end, from, to, converted.data() + converted.size(), to) != Codec::ok) {
            *to++ = replacementMark;
            ++from;
        }
    }
    converted.resize(size_t(to - converted.data()));
    return converted;
}

} // namespace

BfViewBatch::BfViewBatch()
{
    Observe();
}

XpResult BfViewBatch::StartBatch(const bfBatchParameters& params)
{
    m_thread.Join();
    m_params = params;
    m_bActive = true;
    return m_thread.Start([this](const std::stop_token& cancel) { RunBatch(cancel); });
}

void BfViewBatch::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (!m_bActive)
        return;
    if (notification->GetCode() == BF_NOTIFY_PROGRESS_ABORT) {
        m_thread.Stop();
        notification->SetHandled(true);
    }
    m_thread.Update(*notification, BF_COMMAND_SAVE);

    // Nobody sits there to answer questions.
    const auto* prompt = dynamic_cast<const BfNotificationWithPrompt*>(notification.get());
    if (!prompt || notification->GetDocument())
        return;
    notification->SetResult(BF_PROMPT_YES);
    notification->SetHandled(true);
    if (notification->GetNotificationType() == BF_TYPE_ERROR)
        PostLogLine(prompt->GetMessage());
}

void BfViewBatch::RunBatch(const std::stop_token& cancel)
{
    if (!XpIsDirectory(m_params.targetFolder))
        (void)XpMakeDirectories(m_params.targetFolder);
    CreateLog();
    int problem = BC_PROBLEM_NONE;
    for (const bfBatchFileName& file : m_params.fileNameList) {
        if (cancel.stop_requested())
            PostLogLine(BfFormatString("Messages/Batch/SkipProcessing", XpGetFileName(file.sourcePath)));
        else
            RunFile(file, cancel, problem);
    }
    if (!cancel.stop_requested())
        BcPostProblemMessage(problem);
    (void)m_log.Close(); // every line is in it
    PostLogLine(BfGetString("Messages/Batch/BatchComplete"));
    m_bActive = false;
    BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
}

void BfViewBatch::RunFile(const bfBatchFileName& file, const std::stop_token& cancel, int& problem)
{
    const XpString target = XpJoinPath(m_params.targetFolder, file.targetName);
    const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(file.sourcePath));
    const XpString name = XpGetFileName(file.sourcePath);
    PostLogLine(BfFormatString("Messages/Batch/Proccessing", name));
    const XpString folder = XpGetDirectory(target);
    if (!XpIsDirectory(folder)) {
        const XpResult result = XpMakeDirectories(folder);
        if (result != XpOK && !XpIsDirectory(folder)) {
            PostLogLine(BfGetErrorString(result, name), document);
            if (problem == BC_PROBLEM_NONE)
                problem = BC_PROBLEM_NOT_SAVED;
            return;
        }
    }

    BfPostEvent(document, BF_NOTIFY_DOCUMENT_LOADED);
    int found = BC_PROBLEM_NONE;
    const bool isWritten = file.isNameFree ? WriteNewFile(file, target, document, cancel, found)
                                           : WriteFile(file, target, document, cancel, found);
    if (problem == BC_PROBLEM_NONE)
        problem = found;
    if (isWritten && m_params.exportParams.GetType() == BF_FILE_KIND_RAW)
        BcLabelInfo::GetInstance().HandOn(file.sourcePath, target);
    PostLogLine(DescribeResult(name, isWritten, found), document);
    BfPostEvent(document, BF_NOTIFY_FILE_SAVED);
    AppendToLog((isWritten ? "OK," : "E003,") + file.sourcePath + "," + target);
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser(); browser && isWritten)
        browser->AddFile(target);
}

bool BfViewBatch::WriteFile(const bfBatchFileName& file, const XpString& target,
                            const XpSharedPtr<BfDocument>& document, const std::stop_token& cancel,
                            int& problem) const
{
    if (m_params.exportParams.GetType() == BF_FILE_KIND_RAW)
        return BfViewBatchFileStrategyRAW(m_params, file.sourcePath, target, file.version)
            .Run(document, cancel, problem);
    return BfViewBatchFileStrategyJpegTiff(m_params, file.sourcePath, target, file.version)
        .Run(document, cancel, problem);
}

// Until it is developed, another program may have taken its name.
bool BfViewBatch::WriteNewFile(const bfBatchFileName& file, const XpString& target,
                               const XpSharedPtr<BfDocument>& document, const std::stop_token& cancel,
                               int& problem) const
{
    const XpTempFile temporary(MakeTempPath(XpGetDirectory(target)));
    if (!WriteFile(file, temporary.GetPath(), document, cancel, problem))
        return false;
    if (XpMovePath(temporary.GetPath(), target) == XpOK)
        return true;
    problem = XpIsFile(target) ? BC_PROBLEM_NAME_TAKEN : BC_PROBLEM_NOT_SAVED;
    return false;
}

void BfViewBatch::CreateLog()
{
    const XpString path = XpJoinPath(m_params.targetFolder, GetLogName());
    constexpr uint16_t byteOrderMark = 0xFEFF;
    // A new file: in a shared folder, somebody may have laid a link to another one under its name.
    if (XpCreateEmptyFile(path) == XpOK && m_log.Open(path, XpOpenUpdate) == XpOK)
        (void)m_log.WriteUInt16(byteOrderMark, XpByteOrderLittleEndian);
}

void BfViewBatch::AppendToLog(const XpString& line)
{
    std::u16string text = ToUTF16(line);
    // The name of a file may hold ends of lines, and would write lines of its own.
    std::ranges::replace_if(
        text, [](char16_t letter) { return letter < u' '; }, replacementMark);
    text += u"\r\n";
    // What became of the files is on the screen too.
    (void)m_log.WriteFlush(text.data(), int64_t(text.size() * sizeof(char16_t)));
}
