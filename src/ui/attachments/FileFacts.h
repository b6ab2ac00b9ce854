#pragma once

#include "ui/inspector/FactPanel.h"

class FactText;
class GalleryModel;
class Workspace;

/// What there is to know about the file that is selected in the gallery, and which notes use it.
class FileFacts : public FactPanel {
    Q_OBJECT
public:
    FileFacts(Workspace &workspace, GalleryModel &gallery, QWidget *parent = nullptr);

private:
    void addFile();
    void showFile();
    void showUsers();
    void openNote(const QString &note);

    Workspace &m_workspace;
    GalleryModel &m_gallery;
    Row m_type, m_size, m_pages, m_duration, m_created, m_modified, m_bytes;
    FactText *m_name;
    QVBoxLayout *m_users;
    ThemedLabel *m_noUsers;
};
