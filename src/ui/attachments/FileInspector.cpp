/*
 * Switches between two panels by the number of selected files: the facts for exactly one, a short
 * centred text for none or several. Each change of the gallery's selection leads to
 * showSelection(), which picks the panel and sets the text.
 */
#include "ui/attachments/FileInspector.h"

#include "base/InterfaceText.h"
#include "ui/attachments/FileFacts.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/theme/ThemedLabel.h"

#include <QStackedWidget>
#include <QVBoxLayout>

FileInspector::FileInspector(Workspace &workspace, GalleryModel &gallery, QWidget *parent)
    : QWidget(parent)
    , m_gallery(gallery)
    , m_panels(new QStackedWidget)
    , m_facts(new FileFacts(workspace, gallery))
    , m_title(new ThemedLabel({}, Fonts::interface(13, QFont::Medium)))
    , m_size(new ThemedLabel({}, Fonts::interface(12)))
{
    auto *several = new QWidget;
    auto *lines = new QVBoxLayout(several);
    lines->setContentsMargins(16, 16, 16, 16);
    lines->setSpacing(4);
    lines->addStretch();
    for (ThemedLabel *line : {m_title, m_size}) {
        line->setAlignment(Qt::AlignCenter);
        line->setWordWrap(true);
        lines->addWidget(line);
    }
    lines->addStretch();
    // The order counts: showSelection() takes index 0 for the facts and 1 for the text.
    m_panels->addWidget(m_facts);
    m_panels->addWidget(several);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 8, 0, 0); // on one line with the titles of the other columns
    layout->addWidget(m_panels);

    connect(&gallery, &GalleryModel::selectionChanged, this, &FileInspector::showSelection);
    showSelection();
}

void FileInspector::showSelection()
{
    // With 0 files the title says that nothing is selected; with 3 it gives the number, and their
    // bytes stand below. With 1 the title is set as well but not seen, because the facts are in
    // front.
    const qsizetype count = m_gallery.selection().size();
    m_panels->setCurrentIndex(count == 1 ? 0 : 1);
    m_title->setText(count ? interfaceText(u"%1 件を選択中").arg(count) : interfaceText(u"ファイルが選ばれていません"));
    m_size->setText(count > 1 ? FactPanel::bytesText(m_gallery.selectedBytes()) : QString());
    m_size->setHidden(count < 2);
}

void FileInspector::paintEvent(QPaintEvent *) { QPainter(this).fillRect(rect(), Palette::paper()); }
