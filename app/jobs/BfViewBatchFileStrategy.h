#pragma once

#include "BcPostProblemMessage.h"
#include "XpResult.h"
#include "XpSharedPtr.h"

#include <memory>
#include <stop_token>

class BfDocument;
class XpChosenFile;
struct bfBatchParameters;
struct bfFileResult;

namespace quor_velmic {
class IVmImage;
}

// Writes one file of a job: one class for each kind of target. Whatever fails, the target is as before. The
// job and the paths must outlive the object.
class BfViewBatchFileStrategy
{
public:
    BfViewBatchFileStrategy(const bfBatchParameters& job, const XpChosenFile& source,
                            const XpChosenFile& target, xpint32 version)
        : m_job(job), m_source(source), m_target(target), m_version(version)
    {
    }
    virtual ~BfViewBatchFileStrategy() = default;
    BfViewBatchFileStrategy(const BfViewBatchFileStrategy&) = delete;
    BfViewBatchFileStrategy& operator=(const BfViewBatchFileStrategy&) = delete;

    // Writes the file, and says in `file` what became of it. A file that was cancelled has no problem.
    void Run(bfFileResult& file, const std::stop_token& cancel) const;

protected:
    // Writes the target from the opened source. Its current version has the settings of the job, if there are
    // any; `isAdded` tells that this version was added for them. BC_PROBLEM_NONE when the file is written, or
    // needn't be.
    [[nodiscard]] virtual bcProblem Write(const XpSharedPtr<BfDocument>& document,
                                          quor_velmic::IVmImage& image, bool isAdded,
                                          const std::stop_token& cancel) const = 0;
    static bcProblem GetProblem(XpResult result);

    const bfBatchParameters& m_job;
    const XpChosenFile& m_source;
    const XpChosenFile& m_target;
    const xpint32 m_version;

private:
    bcProblem Save(const XpSharedPtr<BfDocument>& document, const std::stop_token& cancel) const;
    bcProblem OpenSource(std::unique_ptr<quor_velmic::IVmImage>& image) const;
    bool AddJobSettings(quor_velmic::IVmImage& image) const;
};
