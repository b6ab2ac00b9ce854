#pragma once

#include "core/workspace/AttachmentLists.h"

#include <functional>

class GalleryModel;
class QMenu;
class Workspace;

/// What the menu of a file in the gallery has others do.
struct GalleryRequests {
    /// Shows the file; with search terms, where they stand in it.
    std::function<void(const QString &file, const QStringList &searchTerms)> look;
    std::function<void()> removeSelected;
};

/// What the gallery offers for the selected files; `clicked` is one of them.
void fillGalleryMenu(QMenu &menu, Workspace &workspace, GalleryModel &gallery, const ListedAttachment &clicked, const GalleryRequests &requests);
