#pragma once

#include "BcFolderLabels.h"

#include <list>
#include <mutex>
#include <stop_token>

// A folder of pictures with labels, on whichever disk is at its path now: how it is looked at, and how its
// label file is read and written. Has no threads of its own.
//
// Any thread may call the methods. The first three only work on memory, all others on the disk. What they
// find out is told by BF_NOTIFY_BROWSER_RATING_CHANGED.
class BcLabelledFolder
{
public:
    explicit BcLabelledFolder(const XpString& path) : m_path(path) {}

    // The labels as they are known now, for one thread at a time: nobody may use a disk, or another lock,
    // while this lives.
    class Labels
    {
    public:
        Labels(std::mutex& mutex, BcFolderLabels& labels) : m_lock(mutex), m_labels(labels) {}
        BcFolderLabels* operator->() const { return &m_labels; }

    private:
        const std::lock_guard<std::mutex> m_lock;
        BcFolderLabels& m_labels;
    };
    Labels Lock() { return {m_mutex, m_disk.labels}; }
    // That aren't saved yet, on this disk or on others that were here.
    bool HasClicks();
    bool HasNews(); // all that the label file doesn't say yet

    // As BcLabelInfo says.
    XpResult Open();
    void Follow(const std::set<XpString>& names, const std::stop_token& stop);
    void Confirm(const XpString& name);
    void LetGo(const XpString& name);
    std::optional<xpint8u> ReadStars(const XpString& name);

    // Finds out all that belongs to the clicks, and writes stars into the pictures that have a place for
    // them. A picture that can't be read for long holds up nobody else.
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
        XpString fileState;                    // of the label file, when it was read
        bool hasNumbers = false;               // the volume knows files by them
        std::optional<BcFolderFiles> lastLook; // the last one at all files
    };

    bool IsHere(const Disk& disk, const XpString& identity) const;
    bool CheckDisk();
    std::optional<XpFileFacts> GetFacts(const XpString& name) const;
    XpResult ReadFolder();
    XpResult ReadLabels();
    XpResult WriteLabels();
    void LookAtFiles(const std::set<XpString>& names, bool isComplete);
    void Locate();
    size_t ReadPictures(const std::vector<XpString>& names, const std::stop_token& stop);
    void WriteStars(const XpString& name);

    const XpString m_path;

    // Held while the disk is used for a moment, and taken before the other one. Only its holder changes what
    // is known of the disk and its files.
    std::mutex m_diskMutex;
    std::mutex m_mutex; // guards all labels
    Disk m_disk;
    std::list<Disk> m_elsewhere; // with clicks that wait for their disk
    bool m_isDamageTold = false;
    bool m_isProtectionTold = false; // of pictures that can't hold their stars
};
