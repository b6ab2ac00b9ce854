/*
 * Fills a panel with facts about the file selected in the gallery and with links to the notes that
 * use it. The constructor builds the rows once; after that, the gallery's signals refill them
 * through showFile() and showUsers(). When MediaFacts reports that it has measured the selected
 * file, showFile() asks it again. The selection isn't stored here but asked of the gallery each
 * time, so that buttons and late signals work on the present file.
 */
#include "ui/attachments/FileFacts.h"

#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/desktop/FileManager.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/inspector/FactText.h"
#include "ui/media/DurationText.h"
#include "ui/media/MediaFacts.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/ThemedLabel.h"

#include <QAbstractButton>
#include <QFileInfo>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// A note's title, to be clicked.
class NoteLink : public QAbstractButton {
public:
    explicit NoteLink(const QString &title)
    {
        setText(title);
        setFont(Fonts::interface(12));
        setCursor(Qt::PointingHandCursor);
        // By Tab only: a click leaves the keyboard where it is.
        setFocusPolicy(Qt::TabFocus);
        // Ignored, with a width hint of 0: a long title can't widen the panel and is shortened in
        // the middle when painted.
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    }
    QSize sizeHint() const override { return {0, 20}; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        // In a height of 20 the icon stands (20 - 14) / 2 = 3 below the top, and the title starts
        // at 14 + 6 = 20 from the left.
        constexpr int iconSize = 14, gap = 6;
        QPainter painter(this);
        if (hasFocus())
            ControlPainting::focusRing(painter, rect(), 4);
        SymbolIcon::paint(painter, QRectF(0, (height() - iconSize) / 2.0, iconSize, iconSize), u"doc.text"_s, Palette::secondaryText());
        const QRect title = rect().adjusted(iconSize + gap, 0, 0, 0);
        painter.setPen(Palette::link());
        paintName(painter, title, text(), Qt::ElideMiddle);
    }
};

/// The natural size of a picture, as people read it.
QString sizeText(const QString &file)
{
    // Without a size the text is empty. Fractions are cut off, so 640.7 becomes 640.
    const auto size = MediaFacts::shared().size(file);
    return size && !size->isEmpty() ? u"%1 × %2"_s.arg(int(size->width())).arg(int(size->height())) : QString();
}

} // namespace

FileFacts::FileFacts(Workspace &workspace, GalleryModel &gallery, QWidget *parent) : FactPanel(parent), m_workspace(workspace), m_gallery(gallery)
{
    QVBoxLayout *kind = addGroup();
    m_type = addRow(*kind, interfaceText(u"種類"));
    m_size = addRow(*kind, interfaceText(u"大きさ"));
    m_pages = addRow(*kind, interfaceText(u"ページ"));
    m_duration = addRow(*kind, interfaceText(u"長さ"));
    QVBoxLayout *dates = addGroup();
    m_created = addRow(*dates, interfaceText(u"作成日"));
    m_modified = addRow(*dates, interfaceText(u"更新日"));
    m_bytes = addRow(*dates, interfaceText(u"サイズ"));
    addFile();
    m_users = addGroup();
    // showUsers() counts on this title and the message below being items 0 and 1 of the layout;
    // the links come behind them.
    m_users->addWidget(new ThemedLabel(interfaceText(u"使っているメモ"), Fonts::interface(11)));
    m_users->addWidget(m_noUsers = new ThemedLabel({}, Fonts::interface(12)));

    connect(&gallery, &GalleryModel::selectionChanged, this, &FileFacts::showFile);
    connect(&gallery, &GalleryModel::listsChanged, this, &FileFacts::showFile);
    connect(&gallery, &GalleryModel::usersChanged, this, &FileFacts::showUsers);
    connect(&MediaFacts::shared(), &MediaFacts::measured, this, [this](const QString &file) {
        if (const auto selected = m_gallery.selectedFile(); selected && selected->path == file)
            showFile();
    });
    // The signals tell only of changes, so the present state is fetched once.
    showFile();
    showUsers();
}

void FileFacts::addFile()
{
    QVBoxLayout *group = addGroup();
    group->setSpacing(4);
    group->addWidget(new ThemedLabel(interfaceText(u"ファイル"), Fonts::interface(11)));
    group->addWidget(m_name = new FactText(Fonts::interface(12), QPalette::WindowText));
    group->addSpacing(4);
    // `open` is a plain function pointer, so only lambdas without captures fit. The file is asked
    // for at the click, not when the button is made; without a selected file the click does
    // nothing.
    const auto addButton = [&](const QString &symbol, const QString &title, void (*open)(const QString &file)) {
        QPushButton *button = smallButton(symbol, title);
        connect(button, &QPushButton::clicked, this, [this, open] {
            if (const auto file = m_gallery.selectedFile())
                open(file->path);
        });
        group->addWidget(button, 0, Qt::AlignLeft);
    };
    addButton(u"arrow.up.forward.square"_s, interfaceText(u"開く"), [](const QString &file) { OtherPrograms::open(file); });
    addButton(u"folder"_s, interfaceText(u"Finderで表示"), [](const QString &file) { FileManager::show({file}); });
}

void FileFacts::showFile()
{
    const auto file = m_gallery.selectedFile();
    // The rows keep their last texts then.
    if (!file)
        return;
    // Lower case for the comparisons below, and only the last suffix: "Plan.v2.PDF" gives "pdf",
    // so its pages are asked for, and the row shows "PDF".
    const QString extension = QFileInfo(file->path).suffix().toLower();
    m_type.tell(extension.toUpper());
    m_rules.first()->setHidden(extension.isEmpty()); // nothing stands above it
    m_size.tell(imageExtensions().contains(extension) ? sizeText(file->path) : QString());
    // A missing count becomes 0, and 0 an empty text.
    const int pages = extension == "pdf"_L1 ? MediaFacts::shared().pageCount(file->path).value_or(0) : 0;
    m_pages.tell(pages > 0 ? interfaceText(u"%1 ページ").arg(pages) : QString());
    const auto duration = videoExtensions().contains(extension) ? MediaFacts::shared().duration(file->path) : std::nullopt;
    m_duration.tell(duration ? durationText(*duration) : QString());
    tellDate(m_created, file->created);
    tellDate(m_modified, file->modified);
    m_bytes.tell(bytesText(file->bytes));
    m_name->tell(file->name);
}

void FileFacts::showUsers()
{
    // Links start at item 2, and the rest move up as each is taken out: three links mean three
    // rounds, all at index 2. removeItem() doesn't delete the layout item, hence the delete.
    while (QLayoutItem *item = m_users->itemAt(2)) {
        item->widget()->deleteLater(); // it may be the one that was clicked
        m_users->removeItem(item);
        delete item;
    }
    const QList<NoteSummary> &notes = m_gallery.notesUsingSelectedFile();
    for (const NoteSummary &note : notes) {
        auto *link = new NoteLink(note->title.isEmpty() ? NotePaths::baseName(note->path) : note->title);
        connect(link, &QAbstractButton::clicked, this, [this, path = note->path] { openNote(path); });
        m_users->addWidget(link);
    }
    const NoteLibrary &library = m_workspace.library();
    m_noUsers->setVisible(notes.isEmpty());
    // That no note uses the file is said last: it is certain only once the notes are loaded and
    // none is unreadable.
    m_noUsers->setText(library.isLoading() ? interfaceText(u"メモを読み込んでいます")
                       : !library.unreadable().isEmpty() ? interfaceText(u"読み込めていないメモがあります")
                                                         : interfaceText(u"参照しているメモはありません"));
}

void FileFacts::openNote(const QString &note)
{
    // First to all notes, since the place shown before might not contain this one.
    m_workspace.list().setPlace(SidebarItem{SidebarItem::Kind::AllNotes});
    m_workspace.list().selectNote(note);
    m_workspace.openNotes().open(note);
}
