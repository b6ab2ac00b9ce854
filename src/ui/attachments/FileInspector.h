#pragma once

#include <QWidget>

class FileFacts;
class GalleryModel;
class QStackedWidget;
class ThemedLabel;
class Workspace;

/// Beside the gallery: facts about the selected file and the notes that use it, or how much is selected.
class FileInspector : public QWidget {
    Q_OBJECT
public:
    FileInspector(Workspace &workspace, GalleryModel &gallery, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void showSelection();

    GalleryModel &m_gallery;
    QStackedWidget *m_panels;
    FileFacts *m_facts;
    ThemedLabel *m_title; ///< without a single file
    ThemedLabel *m_size;
};
