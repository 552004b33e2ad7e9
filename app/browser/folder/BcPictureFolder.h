#pragma once

#include "BcFolderLabels.h"
#include "XpUrgentWork.h"

#include <list>
#include <mutex>
#include <stop_token>

// A folder of pictures with labels, on whichever disk is at its path now. Looks at its files, reads pictures
// and writes stars into them, and reads and writes its label file. BF_NOTIFY_BROWSER_RATING_CHANGED tells
// when more is known. BcFolderLabels.h explains the words.
//
// Any thread may call the methods. There are three locks, and whoever needs several takes them in this order:
// - m_lookMutex, to find out about files: so nobody puts older facts in the place of newer ones.
// - m_diskMutex, to read or write the label file. Nobody holds it while looking at many files, reading
//   pictures or writing into them: a file may never answer, and the labels are saved all the same.
// - m_labelMutex, to use the labels in memory. Nobody waits for a disk meanwhile, so the grid never has to.
class BcPictureFolder
{
public:
    explicit BcPictureFolder(const XpString& path) : m_path(path) {}

    // The labels as they are known now. They stay locked as long as this object lives.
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
    // Whether the user has clicked stars or labels that aren't saved yet, on this disk or on one that was at
    // this path before.
    bool HasClicks();
    // Whether anything is known that isn't saved yet.
    bool HasNews();
    // Whether it is certain which marks the file with this name has. Doesn't look at the whole folder.
    bool IsKnown(const XpString& name);

    // BcLabelInfo.h describes these.
    void Open();
    void Follow(const std::set<XpString>& names, const std::stop_token& stop);
    void Confirm(const XpString& name);
    bool LetGo(const XpString& name); // returns whether an entry is left for the missing picture
    std::optional<xpint8u> ReadStars(const XpString& name, bool* hasFailed);

    // Finds out which pictures were clicked, and writes stars into the files that have a place for them.
    void FindOut(const std::stop_token& stop);
    // Saves all that is known now. Fails only when a click isn't saved: all else can be found out again.
    XpResult Save();
    void Forget();

private:
    // What is known of the folder on one disk. Another disk may come to the same path.
    struct Disk
    {
        BcFolderLabels labels;
        XpString identity;         // from XpGetFolderIdentity; empty until CheckDisk has succeeded
        XpString place;            // tells the disk from others; from GetPlace
        XpString fileState;        // of the label file, when it was last read or written
        bool hasLabelFile = false; // as far as is known
        // Another program or computer has written the label file: this one leaves it alone until the user
        // gives marks here, or changes, moves or deletes pictures.
        bool isLeftToOthers = false;
        bool hasNumbers = false;               // files keep their numbers
        std::optional<BcFolderFiles> lastLook; // to compare the next one with, maybe of an earlier run

        // Makes a file's facts comparable with those of the last look: without numbers that don't last, and
        // with the times of the same time zone.
        std::optional<XpFileFacts> MakeComparable(std::optional<XpFileFacts> file) const;
    };

    std::optional<bool> IsHere(const Disk& disk, const XpString& identity) const;
    XpString GetPlace() const;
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

    XpUrgentWork m_saves;   // looks at files wait while one is running
    std::mutex m_lookMutex; // held from a look at files until its result is stored
    std::mutex m_diskMutex; // only its holder changes what follows, except for the labels
    std::mutex m_labelMutex;
    Disk m_disk;
    unsigned m_diskCount = 0;     // how often another disk has come to the path
    std::list<Disk> m_elsewhere;  // those that have gone, with clicks that wait for them
    bool m_isFailureTold = false; // the last save has failed, and the user knows
    bool m_isDamageTold = false;  // the user knows that the label file can't be read
};
