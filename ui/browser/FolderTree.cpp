#include "FolderTree.h"

#include "Icons.h"
#include "MainThread.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"
#include "XpVolumes.h"

#include <algorithm>
#include <set>

namespace {

// Several events tell of a new disk, and at the first its folder isn't there yet.
constexpr int volumeDelay = 300; // ms

// Disks that hang keep their threads for good, so there must be enough for the others.
constexpr int mostReaders = 32;

FolderList ListUsers(const FolderTree::Places& places)
{
    FolderList users = ListFolders(places.users);
    std::erase_if(users.folders, [&](const FolderOnDisk& folder) { return folder.path == places.home; });
    users.folders.insert(users.folders.begin(), {places.home, false});
    return users;
}

// Leaves isLastFolder false: to ask the disks what they hold would wake those that sleep.
FolderList ToFolders(const std::vector<XpString>& volumes)
{
    FolderList list{std::chrono::steady_clock::now(), {}};
    for (const XpString& path : volumes)
        list.folders.push_back({path, false});
    return list;
}

const XpString& GetPathOf(const FolderOnDisk& folder)
{
    return folder.path;
}

const XpString& GetPathOf(const XpSharedPtr<FileSystemNode>& node)
{
    return node->path;
}

// Returns the innermost of the folders that holds a path, because volumes may lie in one another. Null when
// none does.
template <class Folders>
auto* FindWayTo(const XpString& path, const Folders& folders)
{
    decltype(folders.data()) found = nullptr;
    for (const auto& folder : folders) {
        const XpString& outer = GetPathOf(folder);
        if (IsInFolder(path, outer) && (!found || outer.GetLength() > GetPathOf(*found).GetLength()))
            found = &folder;
    }
    return found;
}

FileSystemNode::Kind GetChildKind(FileSystemNode::Kind kind)
{
    if (kind == FileSystemNode::Volumes)
        return FileSystemNode::Volume;
    return kind == FileSystemNode::Users ? FileSystemNode::UserFolder : FileSystemNode::Folder;
}

} // namespace

struct FolderTree::Way
{
    XpString target;
    FolderList users;
    bool isBelowUsers = false;
    XpString start; // a user's folder or a disk; empty when there is none
    // What is in each folder from `start` to the one that holds the target.
    std::vector<FolderList> levels;

    Way(FolderTree& tree, const FolderList& volumes, const XpString& path)
        : target(path), users(ListUsers(tree.m_places))
    {
        const FolderOnDisk* folder = FindWayTo(target, users.folders);
        isBelowUsers = folder;
        if (!folder)
            folder = FindWayTo(target, volumes.folders);
        if (folder)
            start = folder->path;
        while (folder && !(folder->path == target)) {
            levels.push_back(tree.ReadFolder(folder->path));
            folder = FindWayTo(target, levels.back().folders);
        }
    }
};

FolderTree::Places FolderTree::GetPlaces()
{
    return {[] { return XpListVolumes(); }, "/home", XpGetSpecialFolder(XpSpecialFolderHome, false)};
}

FolderTree::FolderTree(Places places, QObject* parent)
    : QAbstractItemModel(parent), m_places(std::move(places)), m_folderIcon(Icons::Get("folder")),
      m_volumeIcon(Icons::Get("volume")), m_userIcon(Icons::Get("folder-user")),
      m_volumes(AddTopNode(FileSystemNode::Volumes)), m_users(AddTopNode(FileSystemNode::Users)),
      m_volumeEvents(XpOpenVolumeEvents())
{
    m_root->state = FileSystemNode::Read;
    m_readers.setMaxThreadCount(mostReaders);
    SetChildren(*m_volumes, ToFolders(m_places.listVolumes()));

    m_volumePause.setSingleShot(true);
    m_volumePause.setInterval(volumeDelay);
    connect(&m_volumePause, &QTimer::timeout, this, &FolderTree::ReadVolumes);
    connect(&m_watchNotifier, &QSocketNotifier::activated, this, &FolderTree::FollowChanges);
    connect(&m_closedNotifier, &QSocketNotifier::activated, this, &FolderTree::FollowClosed);
    connect(&m_volumeNotifier, &QSocketNotifier::activated, &m_volumePause, qOverload<>(&QTimer::start));
}

FolderTree::~FolderTree() = default;

FileSystemNode* FolderTree::AddTopNode(FileSystemNode::Kind kind)
{
    const auto node = std::make_shared<FileSystemNode>();
    node->kind = kind;
    node->parent = m_root.get();
    m_root->children.push_back(node);
    return node.get();
}

// Finding and reading folders

void FolderTree::Reveal(const std::vector<XpString>& candidates)
{
    Search(candidates, false);
}

void FolderTree::Find(const XpString& folder)
{
    Search({folder}, true);
}

void FolderTree::Search(const std::vector<XpString>& candidates, bool isShown)
{
    const FolderList volumes = ToFolders(m_places.listVolumes());
    m_search.Start([this, candidates, isShown, volumes](const std::stop_token& stop) {
        const auto unlessStopped = [&](std::function<void()> act) {
            return [stop, act = std::move(act)] {
                if (!stop.stop_requested())
                    act();
            };
        };
        const auto existing = std::ranges::find_if(candidates, XpIsDirectory);
        const XpString target = existing != candidates.end() ? *existing : candidates.front();
        if (!isShown)
            CallOnMainThread(this, unlessStopped([this, target] { emit FolderChosen(target); }));
        const auto show = unlessStopped([this, way = Way(*this, volumes, target)] { ShowWay(way); });
        CallOnMainThread(this, [this, show] { m_hand.Await(show); });
    });
}

void FolderTree::ShowWay(const Way& way)
{
    SetChildren(*m_users, way.users);
    FileSystemNode* node = way.isBelowUsers ? m_users : m_volumes;
    const auto descend = [&] {
        const auto* const next = FindWayTo(way.target, node->children);
        node = next ? next->get() : nullptr;
    };
    descend();
    if (node && !(node->path == way.start)) // the disks in the tree aren't those of the search
        node = nullptr;
    for (size_t i = 0; node && !(node->path == way.target); ++i) {
        if (i < way.levels.size())
            SetChildren(*node, way.levels[i]);
        descend();
    }
    emit FolderFound(node ? GetIndex(*node) : QModelIndex());
}

// Returns all places of a folder in the tree: one in the user's home is also on a disk.
std::vector<FileSystemNode*> FolderTree::FindNodes(const XpString& path) const
{
    std::vector<FileSystemNode*> nodes;
    for (FileSystemNode* node : {m_volumes, m_users}) {
        while (node && !(node->path == path)) {
            const auto* const next = FindWayTo(path, node->children);
            node = next ? next->get() : nullptr;
        }
        if (node)
            nodes.push_back(node);
    }
    return nodes;
}

void FolderTree::FollowChanges()
{
    for (const XpString& path : m_watch.TakeChangedFolders())
        for (const FileSystemNode* const node : FindNodes(path))
            ReadAgain(GetIndex(*node));
}

void FolderTree::SetInSight(const QModelIndexList& folders)
{
    std::set<XpString> closed;
    for (const QModelIndex& index : folders) {
        const FileSystemNode& node = GetNode(index);
        const bool isFolder = node.kind == FileSystemNode::Folder || node.kind == FileSystemNode::UserFolder;
        if (node.state == FileSystemNode::Closed && isFolder) // and no whole disk, which may sleep
            closed.insert(node.path);
    }
    if (std::exchange(m_closedInSight, closed) == closed)
        return;
    m_closedSearch.Start([this, closed](const std::stop_token& stop) {
        m_closedWatch.KeepOnly(closed);
        for (const XpString& folder : closed)
            if (!stop.stop_requested() && m_closedWatch.Add(folder))
                AskWhetherLast(folder);
    });
}

void FolderTree::FollowClosed()
{
    for (const XpString& path : m_closedWatch.TakeChangedFolders())
        m_readers.start([this, path] { AskWhetherLast(path); });
}

void FolderTree::AskWhetherLast(const XpString& folder)
{
    const auto time = std::chrono::steady_clock::now();
    CallOnMainThread(this, [this, folder, time, isLast = IsLastFolder(folder)] {
        for (FileSystemNode* const node : FindNodes(folder))
            if (node->SetLastFolder(isLast, time))
                UpdateArrows(GetIndex(*node->parent));
    });
}

FolderList FolderTree::ReadFolder(const XpString& path)
{
    m_watch.Add(path);
    return ListFolders(path);
}

void FolderTree::ReadVolumes()
{
    m_hand.Await([this] {
        SetChildren(*m_volumes, ToFolders(m_places.listVolumes()));
        for (const XpSharedPtr<FileSystemNode>& volume : m_volumes->children)
            ReadAgain(GetIndex(*volume)); // another card may have taken its place
    });
}

bool FolderTree::canFetchMore(const QModelIndex& parent) const
{
    return GetNode(parent).state == FileSystemNode::Closed && !GetNode(parent).isLastFolder;
}

void FolderTree::fetchMore(const QModelIndex& parent)
{
    FileSystemNode& node = GetNode(parent);
    const bool isFirst = std::exchange(node.state, FileSystemNode::BeingRead) == FileSystemNode::Closed;
    const bool isUsers = node.kind == FileSystemNode::Users;
    m_readers.start([this, isFirst, isUsers, path = node.path, owner = node.weak_from_this()] {
        const auto show = [this, owner, list = isUsers ? ListUsers(m_places) : ReadFolder(path)] {
            const XpSharedPtr<FileSystemNode> node = owner.lock();
            if (!node)
                return;
            SetChildren(*node, list);
            if (std::exchange(node->isOutdated, false))
                fetchMore(GetIndex(*node));
        };
        CallOnMainThread(this, [this, isFirst, show] {
            if (isFirst) // the user has just opened it
                show();
            else
                m_hand.Await(show);
        });
    });
}

void FolderTree::ReadAgain(const QModelIndex& folder)
{
    FileSystemNode& node = GetNode(folder);
    if (node.state == FileSystemNode::BeingRead)
        node.isOutdated = true;
    else if (node.state == FileSystemNode::Read && node.kind != FileSystemNode::Volumes)
        fetchMore(folder);
}

// Rows whose folders still exist are kept, with all that is below them. Rows and `list` have the same order.
void FolderTree::SetChildren(FileSystemNode& node, const FolderList& list)
{
    node.state = FileSystemNode::Read;
    if (list.time < node.listTime)
        return; // a newer list came first, or the folder can't be read now: its network may be away
    node.listTime = list.time;
    const std::vector<FolderOnDisk>& folders = list.folders;
    const QModelIndex index = GetIndex(node);
    auto& children = node.children;
    std::set<std::string_view> present;
    for (const FolderOnDisk& folder : folders)
        present.insert(folder.path.GetView());
    for (size_t row = children.size(); row-- > 0;) {
        if (present.contains(children[row]->path.GetView()))
            continue;
        beginRemoveRows(index, int(row), int(row));
        children.erase(children.begin() + ptrdiff_t(row));
        endRemoveRows();
    }
    for (size_t row = 0; row < folders.size(); ++row) {
        if (row == children.size() || !(children[row]->path == folders[row].path)) {
            const auto child = std::make_shared<FileSystemNode>();
            child->path = folders[row].path;
            child->kind = GetChildKind(node.kind);
            child->parent = &node;
            beginInsertRows(index, int(row), int(row));
            children.insert(children.begin() + ptrdiff_t(row), child);
            endInsertRows();
        }
        FileSystemNode& child = *children[row];
        (void)child.SetLastFolder(folders[row].isLastFolder, list.time);
        if (child.state == FileSystemNode::Read && child.children.empty())
            ReadAgain(GetIndex(child)); // another folder may have taken its place
    }
    UpdateArrows(index);
}

// Has views ask again which of the folders inside can be opened.
void FolderTree::UpdateArrows(const QModelIndex& index)
{
    emit layoutAboutToBeChanged({index});
    emit layoutChanged({index});
}

// The model

FileSystemNode& FolderTree::GetNode(const QModelIndex& index) const
{
    return index.isValid() ? *static_cast<FileSystemNode*>(index.internalPointer()) : *m_root;
}

QModelIndex FolderTree::GetIndex(const FileSystemNode& node) const
{
    if (!node.parent)
        return {};
    const auto& siblings = node.parent->children;
    const auto place = std::ranges::find(siblings, &node, [](const auto& each) { return each.get(); });
    return createIndex(int(place - siblings.begin()), 0, &node);
}

XpString FolderTree::GetPath(const QModelIndex& index) const
{
    return GetNode(index).path;
}

QModelIndex FolderTree::index(int row, int column, const QModelIndex& parent) const
{
    const auto& children = GetNode(parent).children;
    return row >= 0 && size_t(row) < children.size() && column == 0
               ? createIndex(row, column, children[size_t(row)].get())
               : QModelIndex();
}

QModelIndex FolderTree::parent(const QModelIndex& child) const
{
    const FileSystemNode* const parent = GetNode(child).parent;
    return parent ? GetIndex(*parent) : QModelIndex();
}

int FolderTree::rowCount(const QModelIndex& parent) const
{
    return int(GetNode(parent).children.size());
}

int FolderTree::columnCount(const QModelIndex&) const
{
    return 1;
}

bool FolderTree::hasChildren(const QModelIndex& parent) const
{
    const FileSystemNode& node = GetNode(parent);
    return !node.children.empty() || (node.state != FileSystemNode::Read && !node.isLastFolder);
}

QVariant FolderTree::data(const QModelIndex& index, int role) const
{
    const FileSystemNode& node = GetNode(index);
    const bool isTop = node.path.IsEmpty();
    switch (role) {
    case Qt::DisplayRole:
        if (isTop)
            return GetText(node.kind == FileSystemNode::Volumes ? "FolderTree/Volumes" : "FolderTree/Home");
        return node.path == "/" ? GetText("FolderTree/System") : ToQString(XpGetFileName(node.path));
    case Qt::DecorationRole:
        if (node.kind == FileSystemNode::Folder)
            return m_folderIcon;
        return node.kind == FileSystemNode::Volumes || node.kind == FileSystemNode::Volume ? m_volumeIcon
                                                                                           : m_userIcon;
    case Qt::ForegroundRole:
        return isTop ? QVariant(Look::quietText) : QVariant();
    default:
        return {};
    }
}

Qt::ItemFlags FolderTree::flags(const QModelIndex& index) const
{
    if (GetNode(index).path.IsEmpty())
        return Qt::ItemIsEnabled;
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDropEnabled;
}
