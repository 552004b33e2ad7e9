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

// The folders of all disks and users, as the folder tree shows them. What is inside a folder is read when it
// is opened, on another thread: a disk that sleeps or doesn't answer any more keeps nobody waiting. It
// notices when disks come and go, and folders in those that it has read or that are in sight.
class FolderTree : public QAbstractItemModel
{
    Q_OBJECT

public:
    // Where it begins.
    struct Places
    {
        std::function<std::vector<XpString>()> listVolumes;
        XpString users; // the folder with those of all users
        XpString home;  // that of this user, which comes first
    };
    static Places GetPlaces();

    explicit FolderTree(Places places = GetPlaces(), QObject* parent = nullptr);
    ~FolderTree() override;

    // Looks for the first of these folders that exists, or else for the first one, and reads all folders on
    // the way to it. FolderChosen tells which one it is, then FolderFound where. A later call replaces it.
    void Reveal(const std::vector<XpString>& candidates);
    // Only where: the folder is shown already.
    void Find(const XpString& folder);
    void StopRevealing() { m_search.Stop(); }
    // Looks for new folders in one that was read before.
    void ReadAgain(const QModelIndex& folder);
    // Those that the user sees. Of them the tree knows at any time which can be opened.
    void SetInSight(const QModelIndexList& folders);

    // Disks have come or gone. It is called by itself.
    void ReadVolumes();

    XpString GetPath(const QModelIndex& index) const; // empty for the two at the top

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
    // Not valid for a folder that is hidden or missing.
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
    RestingHand m_hand{RestingHand::Released}; // rows that come and go would lead a drag astray

    XpSubfolderWatch m_watch; // of those that were read
    QSocketNotifier m_watchNotifier{m_watch.GetDescriptor(), QSocketNotifier::Read};
    std::set<XpString> m_closedInSight;
    XpSubfolderWatch m_closedWatch; // of these
    QSocketNotifier m_closedNotifier{m_closedWatch.GetDescriptor(), QSocketNotifier::Read};

    // They go first, and wait for what is being read.
    BcLatestJob m_search;
    BcLatestJob m_closedSearch;
    QThreadPool m_readers;
};
