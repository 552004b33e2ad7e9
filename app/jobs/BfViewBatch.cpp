#include "BfViewBatch.h"

#include "BcLabelInfo.h"
#include "BfDocument.h"
#include "BfStringsManager.h"
#include "BfViewBatchFileStrategyJpegTiff.h"
#include "BfViewBatchFileStrategyRAW.h"
#include "BfWorkOnFiles.h"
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

// Returns a line for the user. It names the new file, and the original if that has another name. If no file
// was written, it names the original and the problem.
XpString DescribeResult(const bfFileResult& file, const XpString& name, const XpString& newName)
{
    if (file.isWritten)
        return XpGetFileTitle(name) == XpGetFileTitle(newName)
                   ? BfFormatString("Messages/Batch/CompleteProcessing", newName)
                   : BfFormatString("Messages/Batch/CompleteProcessing/As", name, newName);
    XpString key = "Messages/Batch/SkipProcessing";
    if (file.problem != BC_PROBLEM_NONE)
        key.AppendFormat("/%d", file.problem);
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

    // Questions are answered with yes, because nobody may be there during a batch.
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
    // Before any file is replaced: afterwards, nobody could tell any more to which pictures the marks there
    // belong.
    BcLabelInfo::GetInstance().Follow(m_params.targetFolder, {}, cancel);
    std::vector<XpString> sources;
    for (const bfBatchFileName& file : m_params.fileNameList)
        sources.push_back(file.sourcePath);
    BcProblems problems;
    const size_t begun = BfWorkOnFiles(
        sources, cancel, [&](bfFileResult& file) { Save(file, cancel); },
        [&](const bfFileResult& file) {
            Tell(file);
            // The target is write-protected, and not the picture that the message names.
            const int problem = file.problem == BC_PROBLEM_READ_ONLY ? BC_PROBLEM_NOT_SAVED : file.problem;
            problems[problem].push_back(sources[file.index]);
        });
    for (size_t i = begun; i < sources.size(); ++i)
        PostLogLine(BfFormatString("Messages/Batch/SkipProcessing", XpGetFileName(sources[i])));
    if (!cancel.stop_requested())
        BcPostProblemMessage(problems);
    (void)m_log.Close(); // every line has been written already
    PostLogLine(BfGetString(cancel.stop_requested() ? "Messages/Batch/BatchStopped"
                                                    : "Messages/Batch/BatchComplete"));
    m_bActive = false;
    BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
}

XpString BfViewBatch::GetTarget(const bfFileResult& file) const
{
    return XpJoinPath(m_params.targetFolder, m_params.fileNameList[file.index].targetName);
}

void BfViewBatch::Save(bfFileResult& file, const std::stop_token& cancel) const
{
    const XpChosenFile target(GetTarget(file), m_params.targetFolderMark);
    if (!XpCanHoldName(target)) {
        file.problem = BC_PROBLEM_NAME_REFUSED;
        return;
    }
    if (m_params.exportParams.GetType() == BF_FILE_KIND_RAW)
        BcLabelInfo::GetInstance().HandOnAhead(m_params.fileNameList[file.index].sourcePath, target);
    if (!m_params.fileNameList[file.index].isNameFree && target.IsThere())
        return Write(file, target, cancel);
    // Written under a temporary name first: meanwhile, another program may take the target's name, or another
    // memory card come to its path.
    const XpTempFile temporary(MakeTempPath(m_params.targetFolder));
    Write(file, temporary.GetPath(), cancel);
    // On another card, it would pass for the development of a picture with the same name.
    const XpString& volume = m_params.targetVolumeMark; // empty when the folder was still to be made
    const bool isOtherCard = !volume.IsEmpty() && !(XpGetVolumeMark(m_params.targetFolder) == volume);
    if (!file.isWritten || (!isOtherCard && XpPlaceFile(temporary.GetPath(), target) == XpOK))
        return;
    file.isWritten = false;
    file.problem = XpIsFile(target) ? BC_PROBLEM_NAME_TAKEN : BC_PROBLEM_NOT_SAVED;
}

void BfViewBatch::Write(bfFileResult& file, const XpChosenFile& target, const std::stop_token& cancel) const
{
    const auto& [source, name, version, targetName, isNameFree] = m_params.fileNameList[file.index];
    if (m_params.exportParams.GetType() == BF_FILE_KIND_RAW)
        BfViewBatchFileStrategyRAW(m_params, source, target, version).Run(file, cancel);
    else
        BfViewBatchFileStrategyJpegTiff(m_params, source, target, version).Run(file, cancel);
}

void BfViewBatch::Tell(const bfFileResult& file)
{
    const XpChosenFile& source = m_params.fileNameList[file.index].sourcePath;
    const XpString target = GetTarget(file);
    if (file.isWritten)
        BcLabelInfo::GetInstance().Confirm(target); // it may have taken the place of an earlier one
    else if (!XpIsFile(target))
        BcLabelInfo::GetInstance().LetGo(target);
    if (file.isWritten && m_params.exportParams.GetType() == BF_FILE_KIND_RAW)
        BcLabelInfo::GetInstance().HandOn(source, target);
    PostLogLine(DescribeResult(file, XpGetFileName(source), XpGetFileName(target)), file.document);
    BfPostEvent(file.document, BF_NOTIFY_FILE_SAVED);
    AppendToLog((file.isWritten ? "OK," : "E003,") + source.GetPath() + "," + target);
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser(); browser && file.isWritten)
        browser->AddFile(target);
}

void BfViewBatch::CreateLog()
{
    const XpString path = XpJoinPath(m_params.targetFolder, GetLogName());
    constexpr uint16_t byteOrderMark = 0xFEFF;
    // A new file: in a shared folder, somebody may have laid a link to another one under its name.
    if (m_log.Open(path, XpOpenUpdate | XpOpenNew) == XpOK)
        (void)m_log.WriteUInt16(byteOrderMark, XpByteOrderLittleEndian);
}

void BfViewBatch::AppendToLog(const XpString& line)
{
    std::u16string text = ToUTF16(line);
    // File names may hold line breaks, and would then write lines of their own.
    std::ranges::replace_if(
        text, [](char16_t letter) { return letter < u' '; }, replacementMark);
    text += u"\r\n";
    // Errors are ignored, because the screen also shows what became of the files.
    (void)m_log.WriteFlush(text.data(), int64_t(text.size() * sizeof(char16_t)));
}
