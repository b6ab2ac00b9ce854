/*
 * Lists the notes that link to the current one, with title, folder where needed and the line
 * around the link. When the backlinks change, showItems() turns them into entries, context()
 * strips the markup from each line and moves the link ranges along, and the model hands the result
 * to the row painter. Ranges in a Context therefore count in the shown text, not in the note's
 * source. With no entries a message takes the place of the list.
 */
#include "ui/inspector/BacklinkList.h"

#include "base/Characters.h"
#include "base/InterfaceText.h"
#include "base/Pattern.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/ShownText.h"
#include "core/workspace/Workspace.h"
#include "ui/inspector/PanelList.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/ThemedLabel.h"

#include <QTextLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 16;
constexpr int padding = 6;
constexpr int lineGap = 4;
// sizeHint() adds up these heights and paint() steps through them, so a new line in a row has to
// go into both.
constexpr int titleHeight = 17, folderHeight = 14, contextHeight = 16;

/// One line, its links in their colour.
void paintContext(QPainter &painter, const QRect &rect, const BacklinkList::Context &context)
{
    constexpr qsizetype before = 12; // characters that stay in front of a link further on
    const QFont font = Fonts::interface(12);
    const QFontMetricsF metrics(font, painter.device());
    // The line is only cut at the front when the text up to the end of the link does not fit;
    // otherwise eliding the end is enough.
    const bool isFar = metrics.horizontalAdvance(context.text.first(context.link.end())) > rect.width();
    // A link at 40 makes the text start around 28. The lower bound of 0 covers links within the
    // first 12 characters, where nothing is cut and no ellipsis is put in front.
    const qsizetype start = isFar ? Characters::range(context.text, std::max<qsizetype>(0, context.link.location - before)).location : 0;
    const QString text = start > 0 ? u'…' + context.text.sliced(start) : context.text;
    QTextLayout layout(metrics.elidedText(WholeSigns::joined(text), Qt::ElideRight, rect.width()), font, painter.device());
    QList<QTextLayout::FormatRange> formats;
    for (const TextRange &link : context.links) {
        // Moves a link into the cut text, where the ellipsis takes place 0. With a start of 28, a
        // link from 40 to 50 shifts by -27 to 13 to 23. A link that lies wholly before the start
        // shrinks to an empty range and colours nothing.
        const TextRange part = TextRange::between(std::max(link.location, start), std::max(link.end(), start)).shifted(start > 0 ? 1 - start : 0);
        QTextLayout::FormatRange format{int(part.location), int(part.length), {}};
        format.format.setForeground(Palette::link());
        formats.append(format);
    }
    layout.beginLayout();
    QTextLine line = layout.createLine();
    layout.endLayout();
    painter.setPen(Palette::secondaryText());
    if (line.isValid())
        layout.draw(&painter, QPointF(rect.x(), rect.y() + (rect.height() - line.height()) / 2), formats);
}

class Rows : public PanelRows {
public:
    Rows(const BacklinkModel &model, QObject *parent) : PanelRows(parent), m_model(model) {}

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        // The gap belongs to the folder line and goes with it. Without a folder a row takes 6 + 17
        // + 4 + 16 + 6 = 49 plus the gap between rows, with one 18 more.
        const int folder = m_model.entry(index.row()).folder.isEmpty() ? 0 : folderHeight + lineGap;
        return {80, padding + titleHeight + lineGap + folder + contextHeight + padding + PanelList::rowGap};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const BacklinkModel::Entry &entry = m_model.entry(index.row());
        painter->save();
        paintBackground(*painter, option, false);
        QRect line = row(option).adjusted(margin, padding, -margin, 0);
        // Writes a line of text and moves the rectangle to the next one, so the calls have to come
        // from top to bottom. QRect::bottom() is the last row of pixels inside, hence the + 1: a
        // title at 6 with height 17 ends at 22, and the next line starts at 27.
        const auto write = [&](const QString &text, const QFont &font, const QColor &colour, Qt::TextElideMode mode, int height) {
            line.setHeight(height);
            painter->setFont(font);
            painter->setPen(colour);
            paintName(*painter, line, text, mode);
            line.moveTop(line.bottom() + 1 + lineGap);
        };
        write(entry.title, Fonts::interface(13, QFont::DemiBold), Palette::text(), Qt::ElideRight, titleHeight);
        if (!entry.folder.isEmpty())
            write(entry.folder, Fonts::interface(11), Palette::secondaryText(), Qt::ElideMiddle, folderHeight);
        line.setHeight(contextHeight);
        paintContext(*painter, line, entry.context);
        painter->restore();
    }

private:
    const BacklinkModel &m_model;
};

} // namespace

// Works in three coordinates: the whole line, the source behind the list, quote or heading marker,
// and the shown text without hidden markup. Link ranges come in as the first, are shifted by the
// marker's length, and leave as the last.
BacklinkList::Context BacklinkList::context(const QString &line, TextRange link)
{
    static const Pattern marker(uR"(^\s*([-*+]\s+(\[[ xX]\]\s+)?|\d+[.)]\s+|>\s*|#{1,6}\s+))");
    const auto found = marker.firstMatch(line);
    // The length of the match can serve as the start of the rest because the pattern is anchored
    // to the beginning. For "- [ ] see [[Plan]]" it is 6.
    const qsizetype start = found ? found->range().length : 0;
    const QStringView source = QStringView(line).sliced(start);
    const QList<TextRange> hidden = ShownText::hiddenParts(source, true);
    QList<TextRange> links;
    for (const InlineSpan &span : InlineAnalyzer::spans(source, {0, source.size()}, true)) {
        // Takes what stands between the opening and closing marks, which is the part to be
        // coloured.
        if (span.kind == InlineSpan::Kind::WikiLink || span.kind == InlineSpan::Kind::Link)
            links.append(TextRange::between(span.open.end(), span.close.location));
    }
    // The given link is added by itself only if no span found lies within it, so the same link is
    // not coloured twice.
    if (std::ranges::none_of(links, [&](TextRange other) { return link.shifted(-start).contains(other); }))
        links.append(link.shifted(-start)); // "[plan]: plan.md" shows as it is written
    std::ranges::sort(links, {}, &TextRange::location);

    Context context{ShownText::without(source, hidden)};
    // Subtracts the hidden characters in front of a place. In "see [[Plan]]" with both pairs of
    // brackets hidden, place 6 becomes 4 and place 10 becomes 8, which is "Plan" in "see Plan".
    // The clamp counts a hidden part only as far as the place reaches into it, so a place inside
    // one lands at its edge.
    const auto shownPlace = [&hidden](qsizetype place) {
        qsizetype before = 0;
        for (const TextRange part : hidden)
            before += std::clamp<qsizetype>(place - part.location, 0, part.length);
        return place - before;
    };
    for (const TextRange part : std::as_const(links)) {
        // A negative location means that the link began in the removed marker. Such links are left
        // out, as are those of which nothing is shown.
        if (const TextRange shown = TextRange::between(shownPlace(part.location), shownPlace(part.end())); part.location >= 0 && !shown.isEmpty())
            context.links.append(shown);
    }
    // A link that is empty or starts within the marker leaves context.link at its default.
    if (!link.isEmpty() && link.location >= start)
        context.link = TextRange::between(shownPlace(link.location - start), shownPlace(link.end() - start));
    return context;
}

void BacklinkModel::show(const QList<Entry> &entries)
{
    // A reset makes views drop their selection and current row, so an unchanged list is left
    // alone.
    if (entries == m_entries)
        return;
    beginResetModel();
    m_entries = entries;
    endResetModel();
}

QVariant BacklinkModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const Entry &entry = m_entries[index.row()];
    switch (role) {
    case Qt::DisplayRole: return entry.title;
    case Qt::ToolTipRole: return entry.context.text;
    // The comma separates the title from the context when the row is read aloud.
    case Qt::AccessibleTextRole: return QString(entry.title + u"、"_s + entry.context.text);
    default: return {};
    }
}

BacklinkList::BacklinkList(Workspace &workspace, QWidget *parent)
    : QStackedWidget(parent), m_workspace(workspace), m_backlinks(workspace), m_model(new BacklinkModel(this))
{
    auto *message = new ThemedLabel(interfaceText(u"バックリンクはありません"), Fonts::interface(13, QFont::Medium));
    message->setAlignment(Qt::AlignCenter);
    message->setWordWrap(true);
    message->setMargin(16);
    auto *list = new PanelList;
    list->setModel(m_model);
    list->setItemDelegate(new Rows(*m_model, list));
    list->setAccessibleName(interfaceText(u"バックリンク"));
    // The order of the pages matters: showItems() picks the message as 0 and the list as 1.
    addWidget(message);
    addWidget(list);
    setFocusProxy(list);
    connect(list, &PanelList::chosen, this, [this](const QModelIndex &index) {
        // The path is passed as a copy of its own, which stays valid even if opening the note
        // replaces the entries.
        m_workspace.openNotes().open(QString(m_model->entry(index.row()).path));
    });
    connect(&m_backlinks, &Backlinks::changed, this, &BacklinkList::showItems);
    showItems();
}

void BacklinkList::showItems()
{
    // Titles are counted first, because whether a row needs its folder depends on all the others.
    // With two notes called "Plan" and one called "Trip", only the two get a folder. It also stays
    // empty when the library has no note at the path.
    QHash<QString, int> titles;
    for (const Backlink &backlink : m_backlinks.items())
        ++titles[backlink.title];
    QList<BacklinkModel::Entry> entries;
    for (const Backlink &backlink : m_backlinks.items()) {
        const NoteSummary *note = titles.value(backlink.title) > 1 ? m_workspace.library().note(backlink.path) : nullptr;
        entries.append({backlink.path, backlink.title, note ? (*note)->folder : QString(), context(backlink.context, backlink.link)});
    }
    m_model->show(entries);
    setCurrentIndex(entries.isEmpty() ? 0 : 1);
}
