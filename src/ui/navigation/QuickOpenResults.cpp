/*
 * Holds the found notes as a list model and draws their rows. show() takes a finished list,
 * decides which rows need the file's name beside the title, and swaps rows and terms in one reset.
 * The delegate reads whole results straight from the model instead of through roles; data() serves
 * the plain title and the text for screen readers. In a row, the pin takes room from the left,
 * then date, folder and name take theirs from the right, and the title gets what remains.
 */
#include "ui/navigation/QuickOpenResults.h"

#include "base/DateText.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SearchHits.h"
#include "ui/navigation/HitWriting.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QHash>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 20;
constexpr int rowGap = 2;
constexpr int titleTop = 8;
constexpr int titleHeight = 17;
constexpr int snippetHeight = 16;
constexpr int gap = 8;
constexpr int pinSize = 15;
constexpr int folderIcon = 11;
constexpr int widestFolder = 160;
constexpr int widestName = 160;
constexpr int mostHits = 12;

// Made at first use, not when the program loads, and then kept, since every painted row needs
// them.
const QFont &titleFont() { static const QFont font = Fonts::interface(13, QFont::Medium); return font; }
const QFont &detailFont() { static const QFont font = Fonts::interface(11); return font; }
const QFont &snippetFont() { static const QFont font = Fonts::interface(12); return font; }

/// At the right end of the line; takes its room away from it.
void paintDetails(QPainter &painter, QRectF &line, const NoteFacts &note, const QColor &ink)
{
    const QFontMetricsF metrics(detailFont(), painter.device());
    // Cuts a piece off the right end and hands it back, so things are placed from right to left in
    // the order of the calls.
    const auto takeRight = [&line](qreal width) {
        const QRectF taken(line.right() - width, line.y(), width, line.height());
        line.setRight(taken.left());
        return taken;
    };
    const QString date = DateText::list(note.modified.dateTime());
    HitWriting(painter, detailFont(), ink).draw(takeRight(std::ceil(metrics.horizontalAdvance(date))), date);
    // With a date 50 wide and a folder 70 wide, the line loses 50 + 8 + 70 + 3 + 11 + 8 = 150.
    // Without a folder it loses 58.
    takeRight(gap);
    if (note.folder.isEmpty())
        return;
    const QString folder = metrics.elidedText(WholeSigns::joined(note.folder), Qt::ElideMiddle, widestFolder);
    HitWriting(painter, detailFont(), ink).draw(takeRight(std::ceil(metrics.horizontalAdvance(folder))), folder);
    takeRight(3);
    const QRectF icon = takeRight(folderIcon);
    SymbolIcon::paint(painter, QRectF(icon.x(), icon.center().y() - folderIcon / 2.0, folderIcon, folderIcon), u"vantu.sidebar.folder"_s, ink);
    takeRight(gap);
}

/// Takes its room away from the line's right end: the title stands before it.
void paintName(QPainter &painter, QRectF &line, const QString &title, const QString &name, const QStringList &terms, const QColor &ink)
{
    const qreal titleWidth = std::ceil(QFontMetricsF(titleFont(), painter.device()).horizontalAdvance(title));
    const qreal width = std::min(std::ceil(QFontMetricsF(detailFont(), painter.device()).horizontalAdvance(name)), qreal(widestName));
    // The name follows the title directly if both fit, else it keeps its place at the right end.
    // On a line from 20 to 320 with a name of 60, a title of 100 puts it at 128; a title of 280
    // would put it at 308, so it stands at 260 and the title is cut at 252.
    const qreal left = std::min(line.left() + titleWidth + gap, line.right() - width);
    const QList<TextRange> hits = SearchText::ranges(terms, name, 0, mostHits);
    const Qt::TextElideMode mode = hits.isEmpty() ? Qt::ElideMiddle : Qt::ElideRight; // marks stay on their letters
    HitWriting(painter, detailFont(), ink, hits, Palette::paper).drawElided({left, line.y(), width, line.height()}, name, mode);
    line.setRight(left - gap);
}

bool isFoundByName(const QStringList &terms, const QString &name, const QString &title)
{
    return std::ranges::any_of(terms, [&](const QString &term) {
        // One term that hits the name but not the title is enough: without the name, nobody could
        // see why the note is in the list.
        return !SearchText::firstRange({term}, title, 0) && SearchText::firstRange({term}, name, 0);
    });
}

} // namespace

void QuickOpenResults::show(QList<Result> results, const QStringList &terms)
{
    QHash<QString, int> titles;
    // Counted over all results before any name is given, since a title's double may come later in
    // the list.
    for (const Result &result : results)
        ++titles[result.note->title];
    for (Result &result : results) {
        const QString &title = result.note->title, name = NotePaths::baseName(result.note->path);
        // Of two notes titled "Plan" in files "Plan" and "Plan 2", only the second shows its name;
        // the first would just repeat the title.
        if (name != title && (titles[title] > 1 || isFoundByName(terms, name, title)))
            result.name = name;
    }
    beginResetModel();
    m_results = std::move(results);
    // Changed within the reset, so that no row is painted with the marks of another query.
    m_terms = terms;
    endResetModel();
}

QVariant QuickOpenResults::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const Result &result = m_results[index.row()];
    if (role == Qt::DisplayRole)
        return result.note->title;
    if (role != Qt::AccessibleTextRole)
        return {};
    QStringList parts{result.note->title, result.name, result.note->folder, DateText::list(result.note->modified.dateTime()), result.snippet.value_or(QString())};
    // Empty name, folder or snippet would otherwise leave separators with nothing between them.
    parts.removeAll(QString());
    return parts.join(u"、"_s);
}

QuickOpenRows::QuickOpenRows(const QuickOpenResults &results, std::function<bool(const QString &)> isPinned, QObject *parent)
    : QStyledItemDelegate(parent), m_results(results), m_isPinned(std::move(isPinned))
{
}

QSize QuickOpenRows::sizeHint(const QStyleOptionViewItem &, const QModelIndex &index) const
{
    // Must fit the offsets in paint(): one line ends at 8 + 17 = 25, the second at 25 + 4 + 16 =
    // 45, and both heights leave 9 below.
    return {margin * 4, (m_results.result(index.row()).snippet ? 54 : 34) + rowGap};
}

void QuickOpenRows::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const auto &[note, snippet, name] = m_results.result(index.row());
    // The gap is part of the row's height but stays unpainted, which keeps the boxes of
    // neighbouring rows apart.
    const QRect row = option.rect.adjusted(0, 0, 0, -rowGap);
    const bool isSelected = option.state & QStyle::State_Selected;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (isSelected || option.state & QStyle::State_MouseOver)
        ControlPainting::box(*painter, row.adjusted(8, 0, -8, 0), 8, Palette::selectedRowOf(isSelected ? 1 : 0.45f)());

    const QColor detail = isSelected ? Palette::text() : Palette::secondaryText();
    QRectF line(row.x() + margin, row.y() + titleTop, row.width() - 2 * margin, titleHeight);
    if (m_isPinned(note->path)) {
        SymbolIcon::paint(*painter, QRectF(line.x(), line.center().y() - pinSize / 2.0, pinSize, pinSize), u"vantu.sidebar.pinned"_s, Palette::sidebarPlaceIcon(4)());
        line.setLeft(line.left() + pinSize + 2);
    }
    // From here on the order counts: each call shortens the line, and the title, drawn last, is
    // elided to the rest.
    paintDetails(*painter, line, note.facts(), detail);
    const QStringList &terms = m_results.terms();
    if (!name.isEmpty())
        paintName(*painter, line, note->title, name, terms, detail);
    HitWriting(*painter, titleFont(), Palette::text(), SearchText::ranges(terms, note->title, 0, mostHits), Palette::paper).drawElided(line, note->title);
    if (snippet) {
        const QRectF second(row.x() + margin, row.y() + titleTop + titleHeight + 4, row.width() - 2 * margin, snippetHeight);
        HitWriting(*painter, snippetFont(), detail, SearchText::ranges(terms, *snippet, 0, mostHits, true), Palette::paper).drawElided(second, *snippet);
    }
    painter->restore();
}
