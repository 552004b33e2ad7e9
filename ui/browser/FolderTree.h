#pragma once

#include "BcLatestJob.h"
#include "Descriptor.h"
#include "FileSystemNode.h"
#include "RestingHand.h"
#include "XpSubfolderWatch.h"

#include <QAbstractItemModel>
#include <QIcon>
#include <QSocketNotifier>
#include <QThreadPool>
#include <QTimer>

#include <functional>

// The folders of all disks and users, below two headings, as the folder tree shows them. What is inside a
// folder is read when it is opened, on another thread: a disk that sleeps or doesn't answer any more keeps
// nobody waiting. The tree notices when disks come and go, and when subfolders do in a folder that was read
// or is in sight.
class FolderTree : public QAbstractItemModel
{
    Q_OBJECT

public:
    // Where the disks and the folders of users are found.
    struct Places
    {
        std::function<std::vector<XpString>()> listVolumes;
        XpString users; // the folder that holds those of all users
        XpString home;  // this user's own, which is shown first
    };
    static Places GetPlaces();

    explicit FolderTree(Places places = GetPlaces(), QObject* parent = nullptr);
    ~FolderTree() override;

    // Chooses the first candidate that exists, or the first one if none does, and reads all folders on the
    // way to it. FolderChosen tells which one it is, and then FolderFound where it is in the tree. A later
    // call replaces this one.
    void Reveal(const std::vector<XpString>& candidates);
    // The same for a folder whose pictures are shown already: only FolderFound is sent.
    void Find(const XpString& folder);
    void StopRevealing() { m_search.Stop(); }
    // Reads the contents of a folder again, if they were read before.
    void ReadAgain(const QModelIndex& folder);
    // Tells the tree which folders the user sees, so that it keeps up to date which of them can be opened.
    void SetInSight(const QModelIndexList& folders);

    // Reads again which disks there are. The tree also does so itself when disks come or go.
    void ReadVolumes();

    XpString GetPath(const QModelIndex& index) const; // empty for headings

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& child) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    bool hasChildren(const QModelIndex& parent = {}) const override;
    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;
    QVariant data(const QModelIndex& index, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

signals:
    void FolderChosen(const XpString& path);
    // The index is invalid when the folder is hidden or missing.
    void FolderFound(const QModelIndex& index);

private:
    // All that was read on the way to a folder.
    struct Way;

    void Search(const std::vector<XpString>& candidates, bool isShown);
    FileSystemNode* AddTopNode(FileSystemNode::Kind kind);
    FolderList ReadFolder(const XpString& path);
    void ShowWay(const Way& way);
    void FollowChanges();
    void FollowClosed();
    void AskWhetherLast(const XpString& folder);
    std::vector<FileSystemNode*> FindNodes(const XpString& path) const;
    void SetChildren(FileSystemNode& node, const FolderList& list);
    void UpdateArrows(const QModelIndex& index);

    FileSystemNode& GetNode(const QModelIndex& index) const;
    QModelIndex GetIndex(const FileSystemNode& node) const;

    const Places m_places;
    const QIcon m_folderIcon;
    const QIcon m_volumeIcon;
    const QIcon m_userIcon;
    const XpSharedPtr<FileSystemNode> m_root = std::make_shared<FileSystemNode>();
    FileSystemNode* const m_volumes;
    FileSystemNode* const m_users;
    const Descriptor m_volumeEvents;
    QSocketNotifier m_volumeNotifier{m_volumeEvents, QSocketNotifier::Exception};
    QTimer m_volumePause;
    RestingHand m_hand{RestingHand::Released}; // changes wait for it: new rows would lead a drag astray

    XpSubfolderWatch m_watch; // of the folders that were read
    QSocketNotifier m_watchNotifier{m_watch.GetDescriptor(), QSocketNotifier::Read};
    std::set<XpString> m_closedInSight;
    XpSubfolderWatch m_closedWatch; // of m_closedInSight
    QSocketNotifier m_closedNotifier{m_closedWatch.GetDescriptor(), QSocketNotifier::Read};

    // Last, so that these are destroyed first: they wait for their threads, which use the members above.
    BcLatestJob m_search;
    BcLatestJob m_closedSearch;
    QThreadPool m_readers;
};
