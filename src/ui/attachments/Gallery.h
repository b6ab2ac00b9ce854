#pragma once

#include <QWidget>

class GalleryModel;
class GalleryView;
class ListMessage;
class Workspace;

/// All files that belong to the notes of the workspace, in place of the open note.
class Gallery : public QWidget {
    Q_OBJECT
public:
    Gallery(Workspace &workspace, GalleryModel &model, QWidget *parent = nullptr);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QWidget *makeTrashBar();
    void explainEmptiness();
    void open(const QString &file);
    void toggleLook(const QString &file);
    /// With the places that the search has found in it.
    void look(const QString &file);
    void look(const QString &file, const QStringList &searchTerms);
    void removeSelected();

    Workspace &m_workspace;
    GalleryModel &m_model;
    GalleryView *m_view;
    ListMessage *m_message;
};
