#pragma once

#include "BcFolderLabels.h"
#include "XpUrgentWork.h"

#include <list>
#include <mutex>
#include <stop_token>

// A folder of pictures with labels, on whichever disk is at its path now: how it is looked at, and how its
// label file is read and written. BF_NOTIFY_BROWSER_RATING_CHANGED tells when more is known.
//
// Any thread may call the methods. There are three locks, and whoever needs several takes them in this order:
// - that of looking, by whoever finds out about files: so nobody puts older facts in the place of newer ones.
// - that of the disk, while the label file is read or written. Nobody holds it while looking at many files,
//   reading pictures or writing into them: one may never answer, and the labels are saved all the same.
// - that of the labels, only while they are used in memory: so the grid never waits for a disk.
class BcPictureFolder
{
public:
    explicit BcPictureFolder(const XpString& path) : m_path(path) {}

    // The labels as they are known now, with their lock.
    class Labels
    {
    public:
        Labels(std::mutex& mutex, BcFolderLabels& labels) : m_lock(mutex), m_labels(labels) {}
        BcFolderLabels* operator->() const { return &m_labels; }

    private:
        const std::lock_guard<std::mutex> m_lock;
        BcFolderLabels& m_labels;
    };
    Labels Lock() { return {m_labelMutex, m_disk.labels}; }
    const XpString& GetPath() const { return m_path; }
    // Of the user, not saved yet, on this disk or on others that were here.
    bool HasClicks();
    // All that the label files don't say yet.
    bool HasNews();
    // Whether it is known for sure whose marks the file with this name has. Looks at no other file.
    bool IsKnown(const XpString& name);

    // As BcLabelInfo says.
    void Open();
    void Follow(const std::set<XpString>& names, const std::stop_token& stop);
    void Confirm(const XpString& name);
    bool LetGo(const XpString& name); // whether it had marks
    std::optional<xpint8u> ReadStars(const XpString& name, bool* hasFailed);

    // Finds out what belongs to the clicks, and writes stars into the pictures that have a place for them.
    void FindOut(const std::stop_token& stop);
    // Writes what is known now. Fails only when a click isn't saved: all else can be found out again.
    XpResult Save();
    void Forget();

private:
    // What is known of the folder on one disk. Others may come to the same path.
    struct Disk
    {
        BcFolderLabels labels;
        XpString identity;                     // of the folder; empty until somebody has looked
        XpString mark;                         // from GetMark
        XpString fileState;                    // of the label file, when it was read
        bool hasLabelFile = false;             // as far as is known
        bool isLeftToOthers = false;           // who have written it since the user did anything here
        bool hasNumbers = false;               // the volume knows files by them
        std::optional<BcFolderFiles> lastLook; // at all files, also of an earlier run

        std::optional<XpFileFacts> MakeComparable(std::optional<XpFileFacts> file) const;
    };

    bool IsHere(const Disk& disk, const XpString& identity) const;
    XpString GetMark() const;
    bool CheckDisk();
    std::optional<XpFileFacts> GetFacts(const Disk& disk, const XpString& name) const;
    bool ReadLabels();
    void TakeLabels(const BcLabelFile& file);
    XpResult WriteLabels();
    void RememberLook();
    void LookAtFiles(std::unique_lock<std::mutex>& disk, const std::set<XpString>& names, bool isComplete);
    void Locate();
    size_t ReadPictures(const std::vector<XpString>& names, const std::stop_token& stop);
    void WriteStars(const XpString& name);

    const XpString m_path;

    XpUrgentWork m_saves;   // looks let them pass
    std::mutex m_lookMutex; // only its holder changes what is known of the files
    std::mutex m_diskMutex; // only its holder changes what is known of the disk
    std::mutex m_labelMutex;
    Disk m_disk;
    unsigned m_diskCount = 0;     // of those that came in the place of another one
    std::list<Disk> m_elsewhere;  // with clicks that wait for their disk
    bool m_isFailureTold = false; // to the user, as the next ones
    bool m_isDamageTold = false;  // of the label file
};
