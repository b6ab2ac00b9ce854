#include "core/interchange/HtmlToMarkdown.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/HtmlNesting.h"
#include "core/interchange/HtmlText.h"
#include "core/interchange/LinkedFootnotes.h"
#include "core/interchange/PipeTable.h"
#include "core/markdown/WebAddress.h"
#include "core/markdown/WebLinks.h"

#include <QMap>
#include <QSet>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;
using enum HtmlElement;

namespace {

/// Wider tables are unreadable in Markdown, and their empty places could fill the memory.
constexpr qsizetype widest = 200;
/// In pixels. Pictures without a description are no loss then, nor are those that only count readers.
constexpr int largestIcon = 32;

bool isMarked(HtmlElement element) { return element >= Bold && element <= Code; }
bool isSpace(QChar unit) { return unit == u' ' || (unit >= u'\t' && unit <= u'\r'); }

/// Whether the character is one of a script that is written without spaces.
bool isJapanese(QChar unit)
{
    return (unit >= u'\u3000' && unit <= u'\u30ff') || (unit >= u'\u3400' && unit <= u'\u9fff') || (unit >= u'\uff00' && unit <= u'\uffef');
}

/// Numbers have signs for their place above or below the line: without them, 10⁶ would be 106. Other text stays.
QString shifted(const QString &text, HtmlElement place)
{
    constexpr QStringView line = u"0123456789+-\u2212\u2013=()ni., ";
    constexpr QStringView raised = u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁻⁼⁽⁾ⁿⁱ., ";
    constexpr QStringView lowered = u"₀₁₂₃₄₅₆₇₈₉₊₋₋₋₌₍₎ₙᵢ., ";
    if (!std::ranges::all_of(text, [line](QChar unit) { return line.contains(unit); }))
        return text;
    QString shifted = text;
    for (QChar &unit : shifted)
        unit = (place == Superscript ? raised : lowered)[line.indexOf(unit)];
    return shifted;
}

/// What stands for a part that nobody can read here.
QString encryptedPart(const HtmlTag &tag)
{
    const QString hint = Trim::blanksAndNewlines(tag.attribute(u"hint").value_or(QString())).toString();
    return hint.isEmpty() ? u"（暗号化された部分）"_s : u"（暗号化された部分。ヒント: "_s + hint + u'）';
}

/// "3." and "2.3)" say which number an item has, "c.", "iv)" and "①" only that it has one. Bullets have no sign behind them.
int itemNumber(QStringView marker, int previous)
{
    static const Pattern numbered(uR"((?:([0-9]+)|[^0-9])[.)．）、]?$)");
    const auto match = numbered.firstMatch(Trim::blanks(marker));
    if (!match)
        return 0;
    return match->group(1) ? match->text(1).toInt() : match->text().size() > 1 || match->text().front().isNumber() ? previous + 1 : 0;
}

class Conversion : public HtmlNesting {
public:
    Conversion(const HtmlToMarkdown &options, QStringView html)
        : m_options(options), m_links(html), m_flows{MarkdownFlow(options.unboldWholeParagraphs)}
    {
    }

    HtmlToMarkdown::Result result();

private:
    void text(QStringView html) override;
    void place(HtmlElement element, const HtmlTag &tag) override;
    void enter(OpenElement &element) override;
    void leave(const OpenElement &element) override;

    bool isPage() const { return m_options.source == HtmlToMarkdown::Source::Page; }
    MarkdownFlow &document() { return m_flows.first(); }
    /// The document, or the table cell that is being read.
    MarkdownFlow &flow() { return m_flows.last(); }
    QString indentation(qsizetype level) const { return QString(std::max<qsizetype>(0, level - 1), u'\t'); }

    QString inItsPlace(const QString &text, QChar before);
    QString onOneLine(const QString &text);
    void divide(HtmlElement block);
    void endBlock();
    void separate();
    void placeMedia(const HtmlTag &tag);
    void placePicture(const HtmlTag &tag, const std::optional<QString> &shown);
    void startFootnote(OpenElement &open);
    void endFootnote(const OpenElement &closed);
    void startLink(OpenElement &link);
    void endLink(const OpenElement &link);
    void startParagraph(const OpenElement &paragraph);
    void endParagraph(const OpenElement &paragraph);
    void startTask(bool isTicked);
    void startItem(const OpenElement &item);
    void takeListMarker();
    void endCode();
    void endCell(const HtmlTag &tag);
    void endTable();

    const HtmlToMarkdown &m_options;
    const LinkedFootnotes m_links;
    QMap<int, QString> m_footnotes;
    QSet<int> m_comments; ///< footnotes that are remarks at the margin: nobody wants them printed
    QList<MarkdownFlow> m_flows;
    QList<PipeTable> m_tables;
    std::optional<QString> m_code; ///< the text of an open "pre"
    qsizetype m_textRead = 0;
    int m_markers = 0;       ///< open elements that are marked in Markdown
    int m_lastListLevel = 0; ///< of the last paragraph, if an office program made it the item of a list
    QList<int> m_itemNumbers; ///< of the last items of such a list, by level
    int m_encrypted = 0;
    bool m_hasProse = false;
    bool m_hasMore = false; ///< than plain text: pictures, or brackets around how a word is read
    QString m_pictureInLink; ///< the name of one without a description: it is told where the link says nothing else
};

HtmlToMarkdown::Result Conversion::result()
{
    endBlock();
    QString markdown = document().markdown();
    constexpr QStringView rule = u"\n\n---";
    while (!m_footnotes.isEmpty() && markdown.endsWith(rule)) // it stood above them
        markdown.chop(rule.size());
    for (const int number : std::as_const(m_comments))
        markdown.replace(u"[^"_s + QString::number(number) + u']', u"<!-- "_s + m_footnotes.take(number).simplified() + u" -->"_s);
    for (auto note = m_footnotes.cbegin(); note != m_footnotes.cend(); ++note) {
        const QString text = QString(*note).replace(u"\n"_s, u"\n    "_s).replace(u"\n    \n"_s, u"\n\n"_s);
        markdown += (note == m_footnotes.cbegin() ? u"\n\n[^"_s : u"\n[^"_s) + QString::number(note.key()) + u"]: "_s + text;
    }
    return {markdown, document().hasMarkup() || m_hasMore || !m_footnotes.isEmpty(), m_encrypted, m_hasProse};
}

void Conversion::text(QStringView html)
{
    const QString text = HtmlText::decoded(html).replace(QChar::Nbsp, u' ');
    const OpenElement *link = innermost(Link);
    if (isOpen(Encrypted) || isOpen(ReadingBracket) || (link && m_links.isSign(link->tag)))
        return;
    if (m_code) {
        // Where each line is a block, what divides them is none of them.
        const OpenElement *block = innermost(Preformatted);
        if (!block || block->tag.name == u"pre" || !text.contains(u'\n') || !Trim::blanksAndNewlines(text).isEmpty())
            *m_code += inItsPlace(text, m_code->isEmpty() ? QChar() : m_code->back());
        return;
    }
    QString shown = onOneLine(text);
    m_textRead += Trim::blanks(shown).size();
    shown = inItsPlace(shown, flow().line().last());
    if (isOpen(Reading) && !Trim::blanks(shown).isEmpty()) {
        shown = u'（' + shown + u'）';
        m_hasMore = true;
    }
    if (!style().link.isEmpty())
        shown.replace(u'[', u'［').replace(u']', u'］');
    const bool isProse = isPage() && !isFixedWidth();
    m_hasProse |= isProse && !Trim::blanks(shown).isEmpty();
    flow().line().append(shown, style(), isProse ? StyledLine::Signs::Letters : StyledLine::Signs::Marks);
}

/// Raised, lowered or neither.
QString Conversion::inItsPlace(const QString &text, QChar before)
{
    if (isOpen(Superscript))
        return shifted(text, Superscript);
    return isOpen(Subscript) && before.isDigit() ? shifted(text, Subscript) : text;
}

/// White space is one space, and none at the start of a line.
QString Conversion::onOneLine(const QString &text)
{
    QString shown;
    for (auto unit = text.begin(); unit != text.end();) {
        if (!isSpace(*unit)) {
            shown += *unit++;
            continue;
        }
        const auto end = std::find_if_not(unit, text.end(), isSpace);
        const QChar before = shown.isEmpty() ? flow().line().last() : shown.back();
        // Where its lines were broken, Japanese has no spaces.
        const bool isWithinJapanese = isPage() && isJapanese(before) && end != text.end() && isJapanese(*end) && std::find(unit, end, u'\n') != end;
        if (before != u' ' && !isWithinJapanese)
            shown += u' ';
        unit = end;
    }
    return shown;
}

void Conversion::place(HtmlElement element, const HtmlTag &tag)
{
    switch (element) {
    case Break:
        if (m_code)
            *m_code += u'\n';
        else if (flow().isHeading())
            divide(Block);
        else
            flow().endLine();
        break;
    case Rule:
        endBlock();
        separate();
        flow().addMarkup(u"---"_s);
        separate();
        break;
    case Todo:
        endBlock();
        startTask(tag.attribute(u"checked") == u"true");
        break;
    case Checkbox:
        if (tag.attribute(u"type") == u"checkbox" && isOpen(Item) && flow().line().isBlank())
            startTask(tag.attribute(u"checked").has_value());
        break;
    case Media:
        if (tag.attribute(u"aria-roledescription") != u"checkbox") // the item's own says the same
            placeMedia(tag);
        break;
    default:
        break;
    }
}

/// What notes show stands on a line of its own.
void Conversion::placeMedia(const HtmlTag &tag)
{
    const std::optional<QString> line = m_options.media ? m_options.media(tag) : std::nullopt;
    if (isPage())
        return placePicture(tag, line);
    if (!line)
        return;
    endBlock();
    flow().add({*line, *line});
}

/// A picture shows on a line of its own, if there can be one. Those that don't come along are named, and linked where they
/// are on the web.
void Conversion::placePicture(const HtmlTag &tag, const std::optional<QString> &shown)
{
    RunStyle linked;
    linked.link = style().link;
    if (shown) {
        m_hasMore = true;
        const bool hasOwnLine = m_flows.size() == 1 && linked.link.isEmpty() && !isOpen(List) && !flow().isHeading();
        if (hasOwnLine && !flow().line().isBlank())
            flow().endLine();
        flow().line().append(*shown, linked);
        if (hasOwnLine)
            flow().endLine();
        return;
    }
    const QString source = tag.attribute(u"src").value_or(QString());
    QString description = WebLinks::label(tag.attribute(u"alt").value_or(QString()));
    const bool isEmoji = !description.isEmpty() && std::ranges::none_of(description, [](QChar unit) { return unit.isLetterOrNumber(); });
    const auto isSmall = [&tag](QStringView side) {
        const int length = tag.attribute(side).value_or(QString()).toInt();
        return length > 0 && length <= largestIcon;
    };
    const bool isDecoration = description.isEmpty() && (isSmall(u"width") || isSmall(u"height"));
    const bool isWeb = WebAddress::isWeb(source);
    if (!isDecoration && description.isEmpty() && (isWeb || source.startsWith(u"file:"))) {
        const QString name = WebLinks::label(QUrl(source).fileName());
        (linked.link.isEmpty() ? description : m_pictureInLink) = name;
    }
    if (linked.link.isEmpty() && !isEmoji && !isDecoration && isWeb)
        linked.link = WebAddress::linkTarget(source);
    flow().line().append(description, linked);
}

void Conversion::enter(OpenElement &open)
{
    m_markers += isMarked(open.element);
    if (isBlock(open.element))
        divide(open.element);
    open.textBefore = m_textRead;
    open.linesBefore = flow().lines().size();
    startFootnote(open);
    switch (open.element) {
    case Block:
        if (const QString classes = open.tag.attribute(u"class").value_or(QString()); classes.startsWith(u"checkbox checkbox-o") && isOpen(Item))
            startTask(classes.endsWith(u"n")); // "on" or "off"
        break;
    case Link:
        startLink(open);
        break;
    case Paragraph:
        startParagraph(open);
        break;
    case Quote:
        separate();
        flow().openQuote();
        break;
    case Heading:
        separate();
        flow().setPrefix(QString(open.tag.name.back().digitValue(), u'#') + u' ');
        break;
    case List:
        separate();
        open.items = std::max(1, open.tag.attribute(u"start").value_or(QString()).toInt()) - 1;
        break;
    case Item:
        if (open.footnote == 0)
            startItem(open);
        break;
    case Encrypted:
        ++m_encrypted;
        flow().line().append(encryptedPart(open.tag), {});
        break;
    case Preformatted:
        separate();
        if (!m_code)
            m_code = QString();
        break;
    case Table:
        m_tables.append(PipeTable());
        break;
    case Row:
        if (!m_tables.isEmpty())
            m_tables.last().addRow();
        break;
    case Cell:
        m_flows.append(MarkdownFlow());
        break;
    default:
        break;
    }
}

void Conversion::leave(const OpenElement &closed)
{
    m_markers -= isMarked(closed.element);
    if (closed.style.isListMarker)
        takeListMarker();
    if (isBlock(closed.element))
        divide(closed.element);
    endFootnote(closed);
    switch (closed.element) {
    case Link:
        endLink(closed);
        break;
    case Paragraph:
        endParagraph(closed);
        break;
    case Quote:
        flow().closeQuote();
        separate();
        break;
    case Heading:
        flow().setPrefix({});
        separate();
        break;
    case List:
        separate();
        break;
    case Item:
        flow().setPrefix({});
        flow().setIndentation(isPage() ? QString(count(Item), u'\t') : QString());
        break;
    case Preformatted:
        endCode();
        break;
    case Cell:
        endCell(closed.tag);
        break;
    case Table:
        endTable();
        break;
    default:
        break;
    }
}

/// A heading has one line, however many blocks divide it.
void Conversion::divide(HtmlElement block)
{
    if (block == Block && flow().isHeading())
        text(u" ");
    else
        endBlock();
}

void Conversion::endBlock()
{
    if (m_code) {
        if (!m_code->isEmpty() && !m_code->endsWith(u'\n'))
            *m_code += u'\n';
        return;
    }
    // In notes, a line that only holds an open style was made by somebody.
    if (!flow().line().isBlank() || (!isPage() && m_markers > 0 && m_flows.size() == 1))
        flow().endLine();
}

/// The paragraphs of a page stand apart, but not within a list.
void Conversion::separate()
{
    if (isPage() && !isOpen(Item) && !isOpen(List))
        flow().separate();
}

/// What an element holds of a footnote stands by itself. Where only the number at its beginning tells that, the paragraphs
/// around that belong to it.
void Conversion::startFootnote(OpenElement &open)
{
    if (const int cited = open.element == Link ? m_links.citedBy(open.tag) : 0) {
        flow().line().append(u"[^"_s + QString::number(cited) + u']', {});
        if (open.tag.attribute(u"class") == u"msocomanchor" || open.tag.attribute(u"href").value_or(QString()).contains(u"#cmnt"))
            m_comments.insert(cited);
    }
    const int number = m_links.heldBy(open.tag);
    if (number == 0 || m_footnotes.contains(number))
        return;
    OpenElement *holder = &open;
    if (!isBlock(open.element)) {
        OpenElement *const item = innermost(Item), *const block = innermost(Block);
        holder = item ? item : block && (block->textBefore == m_textRead || block->footnote) ? block : innermost(Paragraph);
    }
    if (!holder)
        return;
    endBlock();
    if (holder->footnote)
        endFootnote(*holder);
    flow().setPrefix({});
    holder->footnote = number;
    m_footnotes[number] = {};
    m_flows.append(MarkdownFlow());
}

void Conversion::endFootnote(const OpenElement &closed)
{
    // Stands before several links back to the text.
    static const Pattern backSign(uR"(^[\^↑] )");
    if (closed.footnote)
        m_footnotes[closed.footnote] = backSign.replace(m_flows.takeLast().markdown(), [](const Pattern::Match &) { return QString(); });
}

void Conversion::startLink(OpenElement &link)
{
    const QString address = link.tag.attribute(u"href").value_or(QString());
    m_pictureInLink.clear();
    if (m_links.isSign(link.tag))
        return;
    // A raised link is the number of a footnote.
    if (isPage() ? WebAddress::isWeb(address) && !isOpen(Superscript) : !address.isEmpty() && !address.startsWith(u'#'))
        link.style.link = WebAddress::linkTarget(address);
}

void Conversion::endLink(const OpenElement &link)
{
    if (link.style.link.isEmpty() || m_code)
        return;
    if (m_textRead == link.textBefore)
        flow().line().append(m_pictureInLink, {.link = link.style.link});
    // A link of notes without a text still leads somewhere.
    if (!isPage() && m_textRead == link.textBefore)
        flow().line().append(u'<' + link.style.link + u'>', {});
    else
        flow().line().showAddress(link.style.link, isPage() ? QStringView() : u"<>");
}

void Conversion::startParagraph(const OpenElement &paragraph)
{
    const int level = paragraph.style.listLevel;
    if (level > 0 && m_lastListLevel > 0)
        flow().join();
    else if (level > 0 || !paragraph.style.isTight)
        separate();
    if (level > 0)
        flow().setPrefix(indentation(level) + u"- "_s);
}

void Conversion::endParagraph(const OpenElement &paragraph)
{
    m_lastListLevel = paragraph.style.listLevel;
    const bool isEmpty = flow().lines().size() == paragraph.linesBefore;
    if (m_lastListLevel > 0)
        flow().setPrefix({});
    if (m_lastListLevel > 0 || !paragraph.style.isTight)
        separate();
    if (isPage() ? paragraph.style.isTight && isEmpty : m_flows.size() == 1 && !isOpen(List))
        flow().addBlankLine();
}

void Conversion::startTask(bool isTicked) { flow().setPrefix(indentation(count(List)) + (isTicked ? u"- [x] "_s : u"- [ ] "_s)); }

void Conversion::startItem(const OpenElement &item)
{
    const QString classes = item.tag.attribute(u"class").value_or(QString());
    OpenElement *list = innermost(List);
    const bool isCheckbox = item.tag.attribute(u"role") == u"checkbox";
    const bool isTicked = item.style.isTicked || classes.split(u' ').contains(u"checked") || (isCheckbox && item.tag.attribute(u"aria-checked") == u"true");
    const bool isTask = list && (isCheckbox || list->style.isTaskList || classes.contains(u"checked") || list->tag.attribute(u"class").value_or(QString()).contains(u"checklist"));
    QString marker = u"- "_s;
    if (list && list->tag.name == u"ol") {
        const int given = item.tag.attribute(u"value").value_or(QString()).toInt();
        list->items = given > 0 ? given : list->items + 1;
        marker = QString::number(list->items) + u". "_s;
    } else if (isTask) {
        marker = isTicked ? u"- [x] "_s : u"- [ ] "_s;
    }
    flow().setPrefix(indentation(count(List)) + marker);
    // Further lines of the item stand below its text.
    if (isPage())
        flow().setIndentation(QString(count(Item) + 1, u'\t'));
}

/// Office programs write the number or bullet of a list's item as text.
void Conversion::takeListMarker()
{
    const OpenElement *paragraph = innermost(Paragraph);
    if (!paragraph || paragraph->style.listLevel == 0)
        return;
    const int level = paragraph->style.listLevel;
    if (m_lastListLevel == 0)
        m_itemNumbers.clear();
    m_itemNumbers.resize(level);
    int &number = m_itemNumbers.last();
    number = itemNumber(flow().line().takeText(), number);
    if (number > 0)
        flow().setPrefix(indentation(level) + QString::number(number) + u". "_s);
}

void Conversion::endCode()
{
    if (!m_code || isOpen(Preformatted))
        return;
    QStringView code = *m_code;
    code = code.sliced(code.startsWith(u'\n') ? 1 : 0);
    code.chop(code.endsWith(u'\n') ? 1 : 0);
    flow().addCode(code);
    m_code.reset();
    separate();
    if (!isPage())
        flow().addBlankLine();
}

void Conversion::endCell(const HtmlTag &tag)
{
    const MarkdownFlow cell = m_flows.takeLast();
    if (m_tables.isEmpty()) {
        flow().add(cell);
        return;
    }
    const auto covered = [&tag](QStringView name) { return std::clamp(tag.attribute(name).value_or(QString()).toInt(), 1, 50); };
    m_tables.last().addCell(cell, covered(u"colspan"), covered(u"rowspan"));
}

void Conversion::endTable()
{
    const PipeTable table = m_tables.takeLast();
    const bool isForLooks = table.width() < 2 || table.arrangesPage();
    if (isForLooks || table.width() > widest) {
        table.writeContentsTo(flow());
        return;
    }
    separate();
    table.writeTo(flow(), isPage());
    flow().separate(); // a line right below would be a row
}

} // namespace

HtmlToMarkdown::Result HtmlToMarkdown::convert(QStringView html) const
{
    Conversion conversion(*this, html);
    conversion.read(html);
    return conversion.result();
}
