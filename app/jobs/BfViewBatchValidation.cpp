#include "BfViewBatch.h"

#include "BcPostProblemMessage.h"
#include "BfDocSummary.h"
#include "BfDocumentManager.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "XpFileQueries.h"
#include "XpFileType.h"
#include "XpPathText.h"

#include <functional>
#include <map>
#include <set>
#include <string_view>

namespace {

struct LessNoCase
{
    bool operator()(const XpString& a, const XpString& b) const { return a.CompareNoCase(b) < 0; }
};

int Warn(const XpString& message, int buttons = BF_PROMPT_OK)
{
    return ShowMessageDialog(BF_PROMPT_ICON_WARNING | buttons, message);
}

// Runs `look`, which asks a disk about many files, and may take long.
void LookAtFiles(const std::function<void()>& look)
{
    BfRunSlowWork(BfGetString("Messages/Batch/Name"), look);
}

XpString TrimLeadingSpace(const XpString& name)
{
    const std::string_view text = name.GetView();
    return XpString(text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size())));
}

// Removes the files that aren't raw from the job, because they can't be developed. Tells the user, and
// returns them.
std::vector<XpString> KeepRawFiles(bfBatchParameters& params)
{
    std::vector<XpString> leftOut;
    std::erase_if(params.fileNameList, [&](const bfBatchFileName& file) {
        const bool isRaw = BfGetFileKind(file.sourcePath) == BF_FILE_KIND_RAW;
        if (!isRaw)
            leftOut.push_back(file.sourcePath);
        return !isRaw;
    });
    if (leftOut.size() == 1)
        Warn(BfGetString("Warnings/FileBrowser/BatchOnlyRaw/One"));
    else if (!leftOut.empty())
        Warn(BfFormatString("Warnings/FileBrowser/BatchOnlyRaw", int(leftOut.size())));
    return leftOut;
}

bool CheckNames(bfBatchParameters& params)
{
    for (bfBatchFileName& file : params.fileNameList) {
        file.outputName = TrimLeadingSpace(file.outputName);
        if (!XpIsValidFileName(file.outputName)) {
            Warn(BfFormatString("Errors/File/InvalidFileName", XpGetInvalidFileNameChars()));
            return false;
        }
    }
    return true;
}

// Asks which existing files may be replaced, and leaves out the others. False when the user cancels.
bool AskToReplace(bfBatchParameters& params)
{
    std::vector<bfBatchFileName> files;
    bool isAsking = true;
    for (const bfBatchFileName& file : params.fileNameList) {
        const int answer = isAsking && !file.isNameFree
                               ? Warn(BfFormatString("Messages/Batch/OverWrite", file.targetName),
                                      BF_PROMPT_CANCEL | BF_PROMPT_YES | BF_PROMPT_NO | BF_PROMPT_YES_TO_ALL)
                               : BF_PROMPT_YES;
        if (answer == BF_PROMPT_CANCEL)
            return false;
        if (answer == BF_PROMPT_YES_TO_ALL)
            isAsking = false;
        if (answer != BF_PROMPT_NO)
            files.push_back(file);
    }
    params.fileNameList = files;
    return true;
}

} // namespace

bool BfViewBatch::CheckFolder(const XpString& folder)
{
    if (folder.IsEmpty()) {
        Warn(BfGetString("Errors/MakeFolder/InvalidName"));
        return false;
    }
    bool isThere = false;
    LookAtFiles([&] { isThere = XpIsDirectory(folder); });
    if (isThere)
        return true;
    if (Warn(BfFormatString("Warnings/MakeFolder/NotExists", folder), BF_PROMPT_OK | BF_PROMPT_CANCEL) !=
        BF_PROMPT_OK)
        return false;
    const XpResult result = XpMakeDirectories(folder);
    if (result == XpOK || XpIsDirectory(folder))
        return true;
    Warn(result == XpErrFileInvalidArg ? BfFormatString("Errors/File/NameRefused/Target", folder)
                                       : BfGetErrorString(XpErrFileMakeDir, folder));
    return false;
}

bool BfViewBatch::AskAboutChanges(const std::vector<bfBatchFileName>& files)
{
    std::vector<XpString> changed;
    const BfDocumentManager* const manager = BfGetDocumentManager();
    if (!manager || manager->GetModifiedCount() == 0)
        return true;
    LookAtFiles([&] {
        for (const bfBatchFileName& file : files)
            if (const XpSharedPtr<BfDocSummary> open = manager->FindSummary(file.sourcePath);
                open && open->m_bModified)
                changed.push_back(open->m_sourcePath);
    });
    return changed.empty() || Warn(BfFormatString("Warnings/FileBrowser/BatchUnsaved", BcJoinNames(changed)),
                                   BF_PROMPT_OK | BF_PROMPT_CANCEL) == BF_PROMPT_OK;
}

XpResult BfViewBatch::ValidateParameters(bfBatchParameters& params)
{
    if (!CheckNames(params))
        return XpErrGeneric;
    const std::vector<XpString> leftOut = KeepRawFiles(params);
    if (!AskAboutChanges(params.fileNameList) || !CheckFolder(params.targetFolder))
        return XpErrGeneric;
    LookAtFiles([&] { BuildTargetPaths(params, leftOut); });
    if (params.fileNameList.empty()) {
        Warn(BfGetString("Messages/Batch/EmptyFile"));
        return XpErrGeneric;
    }
    return AskToReplace(params) && !params.fileNameList.empty() ? XpOK : XpErrGeneric;
}

XpString BfViewBatch::MakeTargetName(const bfBatchParameters& params, const bfBatchFileName& file)
{
    return BfDocumentManager::MakeOutputPath(file.outputName + XpGetExtension(file.sourcePath),
                                             params.exportParams.GetType());
}

void BfViewBatch::BuildTargetPaths(bfBatchParameters& params, const std::vector<XpString>& leftOut)
{
    params.targetFolderMark = XpGetFolderMark(params.targetFolder);
    params.targetVolumeMark = XpGetVolumeMark(params.targetFolder);
    // Letter case makes no difference: the folder may lie on a memory card.
    std::set<XpString, LessNoCase> names;
    for (bfBatchFileName& file : params.fileNameList) {
        file.targetName = MakeTargetName(params, file);
        names.insert(file.targetName);
    }
    // No original is replaced, whatever path leads to it. But a raw file may replace itself, with new
    // settings.
    const auto isItself = [](const bfBatchFileName& file, const XpString& name) {
        return XpGetExtension(file.sourcePath).CompareNoCase(XpGetExtension(name)) == 0;
    };
    std::set<decltype(XpGetFileNumber({}))> sources; // only looked up when a target exists
    const auto isOriginal = [&](bfBatchFileName& file, const XpString& name) {
        const auto target = XpGetFileNumber(XpJoinPath(params.targetFolder, name));
        file.isNameFree = !target;
        if (file.isNameFree)
            return false;
        if (sources.empty()) {
            for (const bfBatchFileName& each : params.fileNameList)
                sources.insert(XpGetFileNumber(each.sourcePath));
            for (const XpString& path : leftOut)
                sources.insert(XpGetFileNumber(path));
        }
        return sources.contains(target) &&
               !(isItself(file, name) && target == XpGetFileNumber(file.sourcePath));
    };
    // Where a picture comes as a KT2 file from the camera and as a developed one, the developed one keeps its
    // name, and the other gets a number.
    std::vector<bfBatchFileName*> files;
    for (const bool isFromCamera : {false, true})
        for (bfBatchFileName& file : params.fileNameList)
            if ((XpGetFileTypeCode(file.sourcePath) == XpFileTypeKT2) == isFromCamera)
                files.push_back(&file);
    std::map<XpString, int, LessNoCase> counts; // how many files have wanted each name so far
    for (bfBatchFileName* const each : files) {
        bfBatchFileName& file = *each;
        const XpString wanted = file.targetName;
        int number = counts[wanted]++;
        if (number == 0 && !isOriginal(file, wanted))
            continue;
        XpString title;
        XpString extension;
        XpSplitPath(wanted, nullptr, &title, &extension);
        do {
            file.targetName = title;
            file.targetName.AppendFormat("(%d)", std::max(number++, 1));
            file.targetName += extension;
        } while (isOriginal(file, file.targetName) || !names.insert(file.targetName).second);
    }
}
