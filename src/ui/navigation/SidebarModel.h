#pragma once

#include "base/FileMover.h"
#include "ui/navigation/SidebarBranch.h"

#include <QAbstractItemModel>

#include <memory>
#include <vector>

/// The rows of the sidebar. Those that stay keep their index, and with it whatever a view knows of them.
class SidebarModel : public QAbstractItemModel {
    Q_OBJECT
public:
    explicit SidebarModel(QObject *parent = nullptr);
    ~SidebarModel() override;

    /// Turns what it shows into this, and tells only what differs.
    void show(const QList<SidebarBranch> &branches);
    /// Rows of folders stay the same ones when these lie elsewhere now.
    void moved(const QList<FileMover::Moved> &items);

    const SidebarRow &row(const QModelIndex &index) const;
    /// The row that selects a place; invalid without one.
    QModelIndex indexOf(const SidebarItem &place) const;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role) const override;
    /// Headers can't be selected.
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    struct Node;
    using Nodes = std::vector<std::unique_ptr<Node>>;

    Node &node(const QModelIndex &index) const;
    QModelIndex indexOf(const Node &node) const;
    std::unique_ptr<Node> make(const SidebarBranch &branch, Node &parent);
    void update(Node &parent, const QList<SidebarBranch> &branches);
    void removeChildren(Node &parent, int first, int last);
    void insertChildren(Node &parent, int first, int last, const QList<SidebarBranch> &branches);

    std::unique_ptr<Node> m_top;
};
