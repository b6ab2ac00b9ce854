/*
 * Presents the tree of branches to a Qt view and keeps it up to date by differences instead of
 * resets. show() compares new branches with the nodes level by level, removes and inserts rows
 * where they differ, then writes changed titles and counts into those that stayed, so the view's
 * persistent indexes to them survive. Each valid index carries a pointer to its node, and a hidden
 * top node stands for the invalid index. moved() changes paths in place, so that the next show()
 * can recognise moved folders.
 */
#include "ui/navigation/SidebarModel.h"

#include "base/InterfaceText.h"
#include "core/notes/MovedPaths.h"

#include <algorithm>

namespace {

/// Beyond that many places where rows come or go, all rows of a parent are told anew at once.
constexpr int mostSteps = 64;

/// Which of the old rows each new one is; -1 for new ones. Rows that have changed places count as new.
std::vector<int> origins(const QList<const SidebarRow *> &old, const QList<SidebarBranch> &now)
{
    // Takes the old rows in rising order. With old rows A B C D and new ones A C B D the positions
    // found are 0, 2, 1, 3; the 1 is not above the 2 before it, so the result is 0, 2, -1, 3.
    std::vector<int> origins(size_t(now.size()), -1);
    QHash<SidebarItem, int> places;
    QHash<SidebarRow::Kind, int> headers;
    for (int row = 0; row < old.size(); ++row) {
        if (old[row]->isHeader())
            headers.insert(old[row]->kind, row);
        else
            places.insert(old[row]->place, row);
    }
    int last = -1;
    for (int row = 0; row < now.size(); ++row) {
        const SidebarRow &wanted = now[row].row;
        const int found = wanted.isHeader() ? headers.value(wanted.kind, -1) : places.value(wanted.place, -1);
        // Strictly greater, so one old row cannot stand for two new ones.
        if (found > last)
            origins[size_t(row)] = last = found;
    }
    // Each gap is a step, in the old rows or in the new ones.
    int steps = 0, next = 0;
    // For 0, 2, -1, 3 this counts three: the jump to 2, the -1, and the 3 that follows it.
    for (const int origin : origins) {
        steps += origin != next;
        next = origin + 1;
    }
    if (steps > mostSteps)
        std::fill(origins.begin(), origins.end(), -1);
    return origins;
}

} // namespace

struct SidebarModel::Node {
    SidebarRow row;
    Node *parent = nullptr;
    int position = 0; ///< among the parent's children
    Nodes children;

    // Has to run whenever children come or go, as indexOf() builds indexes from the position.
    void count(int from)
    {
        for (size_t i = size_t(from); i < children.size(); ++i)
            children[i]->position = int(i);
    }
};

SidebarModel::SidebarModel(QObject *parent) : QAbstractItemModel(parent), m_top(std::make_unique<Node>()) {}

SidebarModel::~SidebarModel() = default;

SidebarModel::Node &SidebarModel::node(const QModelIndex &index) const
{
    return index.isValid() ? *static_cast<Node *>(index.internalPointer()) : *m_top;
}

QModelIndex SidebarModel::indexOf(const Node &node) const
{
    return &node == m_top.get() ? QModelIndex() : createIndex(node.position, 0, &node);
}

const SidebarRow &SidebarModel::row(const QModelIndex &index) const { return node(index).row; }

QModelIndex SidebarModel::indexOf(const SidebarItem &place) const
{
    // Headers are skipped, as the place they hold selects nothing. The lambda is handed to itself
    // so that it can recurse.
    const auto find = [&place](const Node &above, const auto &find) -> const Node * {
        for (const auto &node : above.children) {
            if (!node->row.isHeader() && node->row.place == place)
                return node.get();
            if (const Node *below = find(*node, find))
                return below;
        }
        return nullptr;
    };
    const Node *found = find(*m_top, find);
    return found ? indexOf(*found) : QModelIndex();
}

void SidebarModel::show(const QList<SidebarBranch> &branches) { update(*m_top, branches); }

void SidebarModel::moved(const QList<FileMover::Moved> &items)
{
    // With its old path a moved folder would not match in isSame(), and its row would be removed
    // and made again. No signal is sent, as data() does not show the path.
    const auto follow = [paths = MovedPaths(items)](Node &above, const auto &follow) -> void {
        for (const auto &node : above.children) {
            SidebarItem &place = node->row.place;
            if (place.kind == SidebarItem::Kind::Folder && paths.contains(place.value))
                place.value = paths.now(place.value);
            follow(*node, follow);
        }
    };
    follow(*m_top, follow);
}

std::unique_ptr<SidebarModel::Node> SidebarModel::make(const SidebarBranch &branch, Node &parent)
{
    auto node = std::make_unique<Node>();
    node->row = branch.row;
    node->parent = &parent;
    node->children.reserve(size_t(branch.children.size()));
    for (const SidebarBranch &child : branch.children)
        node->children.push_back(make(child, *node));
    node->count(0);
    return node;
}

void SidebarModel::update(Node &parent, const QList<SidebarBranch> &branches)
{
    const auto isSame = [](const std::unique_ptr<Node> &node, const SidebarBranch &branch) { return node->row.isSame(branch.row); };
    if (!std::equal(parent.children.begin(), parent.children.end(), branches.begin(), branches.end(), isSame)) {
        QList<const SidebarRow *> old;
        for (const auto &child : parent.children)
            old.append(&child->row);
        const std::vector<int> from = origins(old, branches);

        int end = int(parent.children.size());
        // Runs from back to front, so that the old positions still to come stay right. For 0, 2,
        // -1, 3 it removes just row 1, which leaves A C D.
        for (auto origin = from.rbegin(); origin != from.rend(); ++origin) {
            if (*origin < 0)
                continue;
            removeChildren(parent, *origin + 1, end - 1);
            end = *origin;
        }
        removeChildren(parent, 0, end - 1);

        // Goes forwards, so the rows before first are already final and a position means the same
        // here as in branches. In the example B goes in at 2.
        for (int first = 0; first < int(from.size()); ++first) {
            int last = first;
            while (last < int(from.size()) && from[size_t(last)] < 0)
                ++last;
            insertChildren(parent, first, last - 1, branches);
            first = last;
        }
    }

    int firstChanged = -1, lastChanged = -1;
    for (int i = 0; i < int(branches.size()); ++i) {
        Node &child = *parent.children[size_t(i)];
        // The children now match the branches one to one, but isSame() looked at kind and place
        // alone; a new title or count is taken over here.
        if (child.row != branches[i].row) {
            child.row = branches[i].row;
            firstChanged = firstChanged < 0 ? i : firstChanged;
            lastChanged = i;
        }
        update(child, branches[i].children);
    }
    // One signal spans the first to the last changed row, so unchanged rows between them are told
    // as well.
    if (firstChanged >= 0)
        emit dataChanged(indexOf(*parent.children[size_t(firstChanged)]), indexOf(*parent.children[size_t(lastChanged)]));
}

void SidebarModel::removeChildren(Node &parent, int first, int last)
{
    // Both ends are included, so a gap without rows arrives as first > last, a range that
    // beginRemoveRows() must not get.
    if (first > last)
        return;
    beginRemoveRows(indexOf(parent), first, last);
    parent.children.erase(parent.children.begin() + first, parent.children.begin() + last + 1);
    parent.count(first);
    endRemoveRows();
}

void SidebarModel::insertChildren(Node &parent, int first, int last, const QList<SidebarBranch> &branches)
{
    if (first > last)
        return;
    beginInsertRows(indexOf(parent), first, last);
    Nodes added;
    for (int i = first; i <= last; ++i)
        added.push_back(make(branches[i], parent));
    parent.children.insert(parent.children.begin() + first, std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    parent.count(first);
    endInsertRows();
}

QModelIndex SidebarModel::index(int row, int column, const QModelIndex &parent) const
{
    const Node &above = node(parent);
    if (column != 0 || row < 0 || row >= int(above.children.size()))
        return {};
    return createIndex(row, 0, above.children[size_t(row)].get());
}

// Rows of the first level have the top node as parent, which indexOf() turns into the invalid
// index.
QModelIndex SidebarModel::parent(const QModelIndex &index) const { return index.isValid() ? indexOf(*node(index).parent) : QModelIndex(); }

int SidebarModel::rowCount(const QModelIndex &parent) const { return int(node(parent).children.size()); }

QVariant SidebarModel::data(const QModelIndex &index, int role) const
{
    const SidebarRow &shown = row(index);
    if (role == Qt::DisplayRole)
        return shown.title;
    // Tells the count in words to assistive technology; a count of 0 gives no description.
    if (role == Qt::AccessibleDescriptionRole && shown.count > 0)
        return interfaceText(shown.place.kind == SidebarItem::Kind::Files ? u"%1 件のファイル" : u"%1 件のメモ").arg(shown.count);
    return {};
}

Qt::ItemFlags SidebarModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return {};
    // Headers stay enabled but cannot be selected, as they stand for no place.
    return row(index).isHeader() ? Qt::ItemIsEnabled : Qt::ItemIsEnabled | Qt::ItemIsSelectable;
}
