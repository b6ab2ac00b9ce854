/*
 * Joins the tile view, a bar for emptying the trash and a message over the tiles, and carries out
 * what the view asks for. Opening and previewing start from the path that the view hands over,
 * removing from the model's selection, which goes on to the workspace's file operations. The bar
 * and the message keep no state of their own: signals from the model and the attachments have them
 * worked out afresh.
 */
#include "ui/attachments/Gallery.h"

#include "base/FileError.h"
#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/attachments/AttachmentPreview.h"
#include "ui/attachments/GalleryMenu.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/attachments/GalleryView.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/navigation/ListMessage.h"
#include "ui/theme/Palette.h"
#include "ui/theme/Rule.h"

#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

Gallery::Gallery(Workspace &workspace, GalleryModel &model, QWidget *parent)
    : QWidget(parent)
    , m_workspace(workspace)
    , m_model(model)
    , m_view(new GalleryView(model))
    , m_message(new ListMessage(this))
{
    // The layout takes ownership of the view, which was made without a parent. The message has
    // this widget as its parent and stays out of the layout, because it lies over the view.
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(makeTrashBar());
    layout->addWidget(m_view, 1);
    setFocusProxy(m_view);

    connect(m_view, &GalleryView::openRequested, this, &Gallery::open);
    connect(m_view, &GalleryView::lookToggled, this, &Gallery::toggleLook);
    connect(m_view, &GalleryView::steppedTo, this, &AttachmentPreview::follow);
    connect(m_view, &GalleryView::deletionRequested, this, &Gallery::removeSelected);
    // The view calls this with an empty menu and opens it afterwards, so all entries have to be
    // there on return.
    m_view->fillMenu = [this](QMenu &menu, const ListedAttachment &clicked) {
        fillGalleryMenu(menu, m_workspace, m_model, clicked,
                        {.look = [this](const QString &file, const QStringList &terms) { look(file, terms); }, .removeSelected = [this] { removeSelected(); }});
    };

    // These two signals have no arguments and so share one pointer type. The one below carries a
    // bool and can't be in the same list.
    for (const auto signal : {&GalleryModel::filterChanged, &GalleryModel::usersChanged})
        connect(&model, signal, this, &Gallery::explainEmptiness);
    connect(&model, &GalleryModel::listsChanged, this, &Gallery::explainEmptiness);
    explainEmptiness();
}

QWidget *Gallery::makeTrashBar()
{
    auto *bar = new QWidget;
    auto *layout = new QVBoxLayout(bar);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    auto *row = new QHBoxLayout;
    row->setContentsMargins(16, 8, 16, 8);
    row->addStretch();
    auto *button = new QPushButton(interfaceText(u"空にする"));
    button->setToolTip(interfaceText(u"添付ファイルのゴミ箱を空にする…"));
    connect(button, &QPushButton::clicked, &m_workspace.files(), &FileOperations::emptyAttachmentTrash);
    row->addWidget(button);
    layout->addLayout(row);
    layout->addWidget(new Rule);

    // `bar` is the context of both connections, so they end with it and the captured pointers
    // aren't used after it is gone.
    const auto follow = [this, bar, button] {
        bar->setVisible(m_model.filter() == AttachmentFilter::Trash);
        // The whole trash counts here, not what is listed: with 3 files in it and a search that
        // finds none of them, the button stays enabled.
        button->setEnabled(!m_workspace.attachments().trashed().isEmpty());
    };
    connect(&m_model, &GalleryModel::filterChanged, bar, follow);
    connect(&m_workspace.attachments(), &Attachments::changed, bar, follow);
    follow();
    return bar;
}

void Gallery::explainEmptiness()
{
    const NoteLibrary &library = m_workspace.library();
    const bool isAboutUse = m_model.filter() == AttachmentFilter::Unused;
    // The first case that applies wins. An entry for the root makes the unreadable ones non-empty,
    // so under the filter for unused files the general message comes before the error of the root.
    // Elsewhere that error is shown; a root without an entry gives 0 and falls through to the last
    // case.
    if (m_model.isLoading() || !m_model.files().isEmpty())
        m_message->say({});
    else if (isAboutUse && library.isLoading())
        m_message->say(interfaceText(u"メモを読み込んでいます"));
    else if (isAboutUse && !library.unreadable().isEmpty())
        m_message->say(interfaceText(u"読み込めていないメモがあります"));
    else if (const int error = library.unreadable().value(library.root()))
        m_message->say(FileError{error, library.root()}.text());
    else
        m_message->say(m_workspace.list().searchText().isEmpty() ? interfaceText(u"ファイルがありません") : interfaceText(u"見つかりません"));
}

// Looking at files

void Gallery::look(const QString &file, const QStringList &searchTerms)
{
    // The arrow keys step through what is selected, if it is several.
    QStringList among = m_model.selection();
    if (among.size() < 2) {
        among.clear();
        for (const ListedAttachment &listed : m_model.files())
            among.append(listed.file.path);
    }
    AttachmentPreview::show(file, searchTerms, among);
}

void Gallery::open(const QString &file)
{
    // A film is to be watched, and a letter to be written on: the preview only shows what they look like.
    if (AttachmentPreview::isOpen() || AttachmentPreview::opensHere(file))
        look(file);
    else
        OtherPrograms::open(file);
}

void Gallery::look(const QString &file)
{
    // A file that isn't in the current list, or is there without the flag, is shown without terms,
    // so nothing is marked in it.
    const auto listed = std::ranges::find(m_model.files(), file, [](const ListedAttachment &listed) { return listed.file.path; });
    const bool isHit = listed != m_model.files().end() && listed->isRecognisedHit;
    look(file, isHit ? m_model.searchTerms() : QStringList());
}

// An open preview closes whichever file is passed.
void Gallery::toggleLook(const QString &file) { AttachmentPreview::isOpen() ? AttachmentPreview::close() : look(file); }

// Removing files

void Gallery::removeSelected()
{
    const QStringList going = m_model.selection();
    // The neighbour is looked up now, while the files are still listed; afterwards there would be
    // nothing to find it by. With b selected among a, b and c, it is c.
    const auto selectNext = [&model = m_model, next = m_model.fileAfterSelection()] { model.select(next.isEmpty() ? QStringList() : QStringList(next)); };
    if (m_model.filter() == AttachmentFilter::Trash)
        m_workspace.files().discardAttachments(going, selectNext);
    else
        m_workspace.files().trashAttachments(going, selectNext);
}

void Gallery::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // Without this the view would still have its old geometry on the next line, and the message
    // would be placed by that.
    layout()->activate();
    m_message->setGeometry(m_view->geometry());
}

// The view's viewport doesn't fill its own background, so this colour is what lies behind the
// tiles.
void Gallery::paintEvent(QPaintEvent *) { QPainter(this).fillRect(rect(), Palette::paper()); }
