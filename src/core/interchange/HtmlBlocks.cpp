/*
 * Turns the lines of a note into the HTML of its blocks. A Reader walks down the lines with m_at:
 * html() skips blank lines, block() picks the kind by the first line, and whatever handles that
 * kind writes the HTML, moves m_at behind what it took and leaves a PaperBlock to be joined with
 * the others at the end. Quotes and callouts lose their marks and go through HtmlBlocks::html
 * again, one level deeper. The levels share one HtmlFootnotes, which numbers references as they
 * are written, so blocks must be written in the order of the text.
 */
#include "core/interchange/HtmlBlocks.h"

#include "base/ReadingDirection.h"
#include "base/Trim.h"
#include "core/interchange/HtmlCode.h"
#include "core/interchange/HtmlFootnotes.h"
#include "core/interchange/HtmlInline.h"
#include "core/interchange/HtmlList.h"
#include "core/interchange/HtmlStylesheet.h"
#include "core/interchange/HtmlText.h"
#include "core/interchange/PaperBlocks.h"
#include "core/markdown/Callout.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/MarkdownTable.h"
#include "core/markdown/MarkdownText.h"

#include <QMap>
#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using HtmlText::escaped;

/// Quotes within quotes beyond this are plain text.
constexpr int deepest = 100;

bool isBlank(QStringView line) { return Trim::blanks(line).isEmpty(); }

/// What pushes a line to the right shows on paper.
QStringView withIndent(QStringView line)
{
    const QStringView words = Trim::blanks(line);
    // Cuts only the end: of two blanks, four letters and two blanks the first six characters stay.
    return line.first(words.data() + words.size() - line.data());
}

bool isQuote(QStringView line) { return MarkdownRegex::quote().occursIn(line); }

/// Without the number signs that may close a heading.
QStringView headingText(QStringView text)
{
    text = Trim::blanks(text);
    qsizetype end = text.size();
    while (end > 0 && text[end - 1] == u'#')
        --end;
    // A blank must stand before the closing signs: "Title ##" becomes "Title", while "C#" stays
    // whole. Signs alone leave an empty heading.
    return end == 0 || Trim::isBlank(text[end - 1].unicode()) ? Trim::blanks(text.first(end)) : text;
}

QString directionAround(const QList<QStringView> &lines)
{
    // The first line with letters decides for the whole block; without one, an empty view is
    // asked.
    const auto first = std::ranges::find_if(lines, [](QStringView line) { return readingDirection(line).has_value(); });
    return HtmlText::directionAround(first == lines.end() ? QStringView() : *first);
}

/// What has no letters, such as a date or a number, begins where the text above it does.
QString directionBelow(QStringView above, QStringView text)
{
    // Only a right-to-left text above matters here; in other cases the text itself is asked.
    return !readingDirection(text) && readingDirection(above) == Qt::RightToLeft ? HtmlText::directionAround(above) : HtmlText::direction(text);
}

/// What links to a heading name it by.
QString slug(QStringView heading)
{
    static const Pattern blanks(uR"(\s+)");
    static const Pattern others(uR"([^\p{L}\p{N}\-_]+)");
    // Footnote marks go first, so that a heading keeps its name when one is added to it.
    const QString text = DocumentStructure::footnoteReference().replace(heading, [](const auto &) { return QString(); });
    // Blanks become hyphens before other signs go, or words would run together: "My plan, part 2!"
    // ends as "my-plan-part-2".
    const QString words = blanks.replace(MarkdownText::plain(text, false).toLower(), [](const auto &) { return u"-"_s; });
    return others.replace(words, [](const auto &) { return QString(); });
}

QString imageHtml(const ImageLine::Token &token)
{
    const QString width = token.manualWidth ? u" width=\"" % QString::number(*token.manualWidth) % u'"' : QString();
    return HtmlInline::image(token.target, token.label, width);
}

// Keeps a reference to the list of lines, and views of their text, so both must outlive the
// reader. Whatever takes a block needs m_at on its first line and must leave it behind the last,
// or html() would read the same line forever.
class Reader {
public:
    Reader(const QList<QStringView> &lines, HtmlFootnotes &footnotes, int depth)
        : m_lines(lines), m_code(lines), m_footnotes(footnotes), m_depth(depth)
    {
    }

    QString html()
    {
        while (m_at < m_lines.size()) {
            const qsizetype start = m_at;
            while (m_at < m_lines.size() && isBlank(line()))
                ++m_at;
            if (m_at == m_lines.size())
                break;
            // The first blank line only separates blocks; of three, two go to the block above as
            // empty lines. Blank lines before the first block leave nothing.
            if (m_at - start > 1 && !m_blocks.isEmpty())
                m_blocks.last().html += PaperBlocks::emptyLines(m_at - start - 1);
            block();
        }
        return PaperBlocks::joined(m_blocks);
    }

private:
    QStringView line() const { return m_lines[m_at]; }
    QString inlineHtml(QStringView markdown) { return HtmlInline::html(markdown, &m_footnotes); }

    // The order decides where a line fits several kinds. Code that begins in a list item is left
    // to HtmlList, and a rule is looked for before lists, since stars with blanks between them
    // begin like an item. What fits nothing else becomes a paragraph.
    void block()
    {
        const qsizetype start = m_at;
        if (m_code.beginsAt(m_at) && !HtmlList::isItem(line()))
            m_blocks.append(whole(m_code.html(m_at), start));
        else if (const auto heading = MarkdownRegex::heading().firstMatch(line()))
            m_blocks.append({PaperBlock::Heading, this->heading(*heading)});
        else if (MarkdownRegex::horizontalRule().occursIn(line()))
            m_blocks.append({PaperBlock::Text, rule()});
        else if (const auto images = sizedImages())
            m_blocks.append({PaperBlock::Figure, imageLine(*images)});
        else if (m_depth < deepest && isQuote(line()))
            m_blocks.append(whole(quote(), start));
        else if (HtmlList::isItem(line()))
            m_blocks.append({PaperBlock::Text, HtmlList::html(m_lines, m_code, m_at, m_footnotes).join(u'\n')});
        else if (startsTable(m_at))
            m_blocks.append(whole(table(), start, PaperBlock::Table));
        else
            paragraph();
    }

    // Needs m_at behind the block already, since it hands over the lines from firstLine up to
    // there. Callers get that by writing the HTML in the argument, which runs before this body.
    PaperBlock whole(const QString &html, qsizetype firstLine, PaperBlock::Kind kind = PaperBlock::Whole) const
    {
        return PaperBlocks::whole(html, m_lines.sliced(firstLine, m_at - firstLine), kind);
    }

    /// Whether a paragraph ends before this line.
    bool startsBlock(qsizetype at) const
    {
        // Repeats the tests of block(), so a new kind of block has to be added in both, or a
        // paragraph directly above would swallow it. Pictures with widths are left out because
        // paragraph() places them itself.
        const QStringView line = m_lines[at];
        return m_code.beginsAt(at) || MarkdownRegex::heading().occursIn(line) || MarkdownRegex::horizontalRule().occursIn(line)
            || (m_depth < deepest && isQuote(line)) || HtmlList::isItem(line) || startsTable(at);
    }

    bool startsTable(qsizetype at) const
    {
        // The looks for a pipe and a hyphen come first, so that lines without them needn't be
        // parsed.
        return m_lines[at].contains(u'|') && at + 1 < m_lines.size() && m_lines[at + 1].contains(u'-')
            && MarkdownTable::parse(QString(m_lines[at] % u'\n' % m_lines[at + 1]));
    }

    QString heading(const Pattern::Match &marker)
    {
        const QStringView text = headingText(line().sliced(marker.range().end()));
        // The length of the marker's first group is the level: 2 gives an h2.
        const QString element = u'h' % QString::number(marker.group(1)->length);
        // From here on line() is the next line; the heading's text stays valid, being a view of
        // the note.
        ++m_at;
        return u'<' % element % u" id=\"" % escaped(slug(text)) % u'"' % HtmlText::direction(text) % u'>' % inlineHtml(text) % u"</" % element % u'>';
    }

    QString rule()
    {
        ++m_at;
        return u"<hr>"_s;
    }

    /// The images of a line that gives one a width.
    std::optional<QList<ImageLine::Token>> sizedImages() const
    {
        if (!line().contains(u"vantu-width:"))
            return {};
        auto images = ImageLine::tokens(line());
        // One width is enough for the whole row to count; pictures without one come along as they
        // are.
        const bool isSized = images && std::ranges::any_of(*images, [](const auto &image) { return image.manualWidth.has_value(); });
        return isSized ? images : std::nullopt;
    }

    QString imageLine(const QList<ImageLine::Token> &images)
    {
        ++m_at;
        return u"<p class=\"figure\">" % row(images) % u"</p>";
    }

    static QString row(const QList<ImageLine::Token> &images)
    {
        QStringList shown;
        for (const ImageLine::Token &image : images)
            shown += imageHtml(image);
        return shown.join(u' ');
    }

    QString quote()
    {
        QList<QStringView> inner;
        for (; m_at < m_lines.size(); ++m_at) {
            const auto marker = MarkdownRegex::quote().firstMatch(line());
            if (!marker)
                break;
            inner += line().sliced(marker->range().end());
        }
        // There is at least one inner line, as block() has seen the mark on the first.
        if (const auto marker = Callout::marker(inner.first(), 0, inner.first().size()))
            return callout(*marker, inner);
        // Once the depth reaches the limit, block() and startsBlock() no longer look for quotes,
        // which ends the recursion.
        return u"<blockquote" % directionAround(inner) % u">\n" % HtmlBlocks::html(inner, m_footnotes, m_depth + 1) % u"\n</blockquote>";
    }

    QString callout(const Callout::Marker &marker, const QList<QStringView> &lines)
    {
        const auto kind = Callout::known(marker.name);
        // An unknown name gets the look of a note, but is itself shown as the title if the line
        // has none.
        const CalloutKind look = kind.value_or(CalloutKind::Note);
        const QStringView title = Trim::blanks(lines.first().sliced(marker.length));
        const QString shownTitle = !title.isEmpty() ? inlineHtml(title) : escaped(kind ? Callout::title(*kind) : marker.name);
        // Written after the title, so that footnotes in the title get the lower numbers.
        const QString content = HtmlBlocks::html(lines.sliced(1), m_footnotes, m_depth + 1);
        return u"<div class=\"callout callout-" % QString::number(int(look)) % u'"' % (title.isEmpty() ? directionAround(lines.sliced(1)) : HtmlText::directionAround(title)) % u">\n<p class=\"callout-title\">"
            % HtmlStylesheet::calloutIcon(look) % u"<span>" % shownTitle % u"</span></p>"
            % (content.isEmpty() ? QString() : u'\n' % content) % u"\n</div>";
    }

    QString table()
    {
        QString source;
        const qsizetype start = m_at;
        // The header and the line below it are taken untested, since startsTable() has read them;
        // after them each line with a pipe is a row.
        for (; m_at < m_lines.size() && (m_at < start + 2 || line().contains(u'|')); ++m_at)
            source += line() % u'\n';
        const auto table = MarkdownTable::parse(source);
        if (!table) // too large for a grid
            return u"<pre>" % escaped(source) % u"</pre>";

        // A copy, because row() still needs the plain source in the table's own rows to tell the
        // reading direction.
        QList<QStringList> cells = table->rows;
        for (QStringList &row : cells) {
            // The backslash before a pipe must go before the inline signs are read, as code would
            // show it.
            for (QString &cell : row)
                cell = inlineHtml(cell.replace(u"\\|"_s, u"|"_s));
        }
        const QString endOfTag = PaperBlocks::fitted(cells); // first: it changes the cells
        QString html = u"<table" % endOfTag % u"<thead>" % row(*table, cells, 0) % u"</thead><tbody>";
        for (qsizetype index = 1; index < cells.size(); ++index)
            html += row(*table, cells, index);
        return html % u"</tbody></table>";
    }

    static QString row(const MarkdownTable &table, const QList<QStringList> &cells, qsizetype index)
    {
        const QString element = index == 0 ? u"th"_s : u"td"_s;
        QString html = u"<tr>"_s;
        // Goes by the aligns, so each row needs at least as many cells. Below a right-to-left
        // header, cells without letters, such as prices, take its direction.
        for (qsizetype column = 0; column < table.aligns.size(); ++column) {
            const MarkdownTable::Align align = table.aligns[column];
            html += u'<' % element
                % (align == MarkdownTable::Align::Center  ? u" style=\"text-align:center\""_s
                   : align == MarkdownTable::Align::Right ? u" style=\"text-align:right\""_s
                                                          : QString())
                % directionBelow(table.rows.first()[column], table.rows[index][column]) % u'>' % cells[index][column] % u"</" % element % u'>';
        }
        return html % u"</tr>";
    }

    // Collects lines until a blank one or the start of another block. The first is taken untested,
    // since block() found nothing else in it, and so m_at always moves on.
    void paragraph()
    {
        const qsizetype start = m_at;
        QStringList text;
        qsizetype rows = 0; // of pictures
        bool beginsWithPicture = false;
        QMap<qsizetype, QList<ImageLine::Token>> sized;
        do {
            const auto images = line().contains(u'!') ? ImageLine::tokens(line()) : std::nullopt;
            rows += images.has_value();
            beginsWithPicture |= images && m_at == start;
            // Kept under the line's index within the paragraph, which is the size of the text
            // before the line is added.
            if (const auto withWidths = sizedImages())
                sized.insert(text.size(), *withWidths);
            text += withIndent(line()).toString();
        } while (++m_at < m_lines.size() && !isBlank(line()) && !startsBlock(m_at));

        constexpr qsizetype longestName = 300;
        const QString words = text.join(u'\n');
        const bool isFigure = rows == 1 && text.size() <= 2; // with its caption
        // Spans may run over several lines, so the HTML is made from the joined text and split
        // afterwards.
        QStringList html = inlineHtml(words).split(u'\n');
        // HtmlInline leaves widths out, so a row of pictures is written again with them. That
        // needs as many lines as before, or the index would be wrong, and a line of nothing but
        // its pictures: two of them mean exactly two opening brackets.
        for (const auto &[line, images] : sized.asKeyValueRange()) {
            if (html.size() == text.size() && html[line].startsWith(u"<img ") && html[line].count(u'<') == images.size())
                html[line] = row(images);
        }
        const QString look = isFigure ? u" class=\"figure\""_s : rows > 0 ? u" class=\"figures\""_s : QString();
        // Pictures decide first; otherwise a single line of up to 300 characters is a Line, and
        // anything longer is Text.
        m_blocks.append({isFigure || beginsWithPicture ? PaperBlock::Figure : text.size() == 1 && words.size() <= longestName ? PaperBlock::Line : PaperBlock::Text,
                         u"<p" % look % directionBelow(textAbove(), words) % u'>' % html.join(u"<br>\n"_s) % u"</p>"});
    }

    /// The last line with letters that was read; one far above tells nothing.
    QStringView textAbove() const
    {
        constexpr qsizetype reach = 20;
        for (qsizetype at = m_at - 1; at >= std::max<qsizetype>(0, m_at - reach); --at) {
            if (readingDirection(m_lines[at]))
                return m_lines[at];
        }
        return {};
    }

    const QList<QStringView> &m_lines;
    const HtmlCode m_code;
    HtmlFootnotes &m_footnotes;
    int m_depth;
    qsizetype m_at = 0;
    QList<PaperBlock> m_blocks;
};

} // namespace

QString HtmlBlocks::html(const QList<QStringView> &lines, HtmlFootnotes &footnotes, int depth)
{
    return Reader(lines, footnotes, depth).html();
}
