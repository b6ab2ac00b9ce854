/*
 * Boils a note's Markdown down to the facts that lists and searches need, and compares and
 * searches these facts. NoteSummary::make sends the body line by line through BodyReader, which
 * gathers title, snippet and open tasks in one pass, and takes tags, links and attachments from
 * the whole text. NoteFacts::derive comes last, as it computes sort key, tag keys and searchable
 * names from the finished path, title and tags. Searches look into those names first and into the
 * note's text after that.
 */
#include "core/notes/NoteSummary.h"

#include "base/Characters.h"
#include "base/InterfaceText.h"
#include "base/PortableName.h"
#include "base/Trim.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TitleLine.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "core/notes/SnippetLine.h"

#include <QStringBuilder>
#include <QStringTokenizer>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype snippetLength = 160;
constexpr qsizetype listedTasks = 3;

/// What the lines of a note's body give: its title, the start of its text, and what is still to do.
class BodyReader {
public:
    // File names may come with decomposed accents. Both sides are composed, so that a first line
    // repeating the name is recognized in readText.
    explicit BodyReader(const QString &baseName) : m_baseName(baseName.normalized(QString::NormalizationForm_C)) {}

    void read(QStringView line)
    {
        // Must see each line, blank ones too and before any return: whether a line is code depends
        // on the fences before it.
        const FencedCode::Line::Type type = m_code.read(line).type;
        line = Trim::blanks(line);
        if (line.isEmpty() || type == FencedCode::Line::Opens || type == FencedCode::Line::Closes)
            return;
        if (type == FencedCode::Line::Text)
            countTask(line);
        // Tasks are counted to the end of the note, but text is gathered only until it exceeds the
        // snippet's length; snippet() then cuts it exactly.
        if (m_length <= snippetLength)
            readText(line, type == FencedCode::Line::Code);
    }

    QString title() const { return Characters::prefix(m_title.value_or(QString()), FileNamer::longestDisplayTitle).toString(); }
    QString snippet() const { return Characters::prefix(m_pieces.join(u' '), snippetLength).toString(); }
    int openTaskCount() const { return m_openTasks; }
    QString taskSnippet() const
    {
        if (m_openTasks == 0)
            return {};
        const QString count = QString::number(m_openTasks);
        const QString text = m_tasks.isEmpty() ? interfaceText(u"未完了 %1件").arg(count)
                                               : interfaceText(u"未完了 %1件・%2").arg(count, m_tasks.join(u" ・ "_s));
        return Characters::prefix(text, snippetLength).toString();
    }

private:
    void countTask(QStringView line)
    {
        // A cheap test that spares most lines the regular expression. The line can't be empty
        // here, as read() has returned for those.
        if (!(line[0] == u'-' || line[0] == u'*' || line[0] == u'+'))
            return;
        const auto task = MarkdownRegex::task().firstMatch(line);
        if (!task || task->text(3) != u' ')
            return;
        ++m_openTasks;
        // The count goes on when the list is full or a task has no text: of five open tasks, three
        // are named and the number is still 5.
        if (m_tasks.size() < listedTasks) {
            const QString text = SnippetLine::plain(Trim::blanks(line.sliced(task->range().end())));
            if (!text.isEmpty())
                m_tasks.append(text);
        }
    }

    void readText(QStringView line, bool isCode)
    {
        // Skipped images and rules leave this true, so a title may follow them. After the first
        // piece of text a level 1 heading is ordinary text.
        const bool atStart = !m_title && m_pieces.isEmpty();
        const auto heading = SnippetLine::heading(line);
        if (atStart && heading && heading->level == 1) {
            m_title = MarkdownText::plain(heading->text, true);
            return;
        }
        if (line.startsWith("!["_L1) || SnippetLine::isRule(line))
            return;
        if (atStart && line.toString().normalized(QString::NormalizationForm_C) == m_baseName)
            return;
        // A function, so that the markers are only looked for when the line isn't code.
        const auto text = [&] { return SnippetLine::withoutMarkers(heading ? heading->text : line); };
        const QString plain = isCode ? SnippetLine::code(line) : SnippetLine::plain(text(), {InlineSpan::Kind::Tag, InlineSpan::Kind::Footnote});
        if (!plain.isEmpty()) {
            m_pieces.append(plain);
            m_length += Characters::count(plain);
        }
    }

    const QString m_baseName;
    std::optional<QString> m_title;
    QStringList m_pieces;
    qsizetype m_length = 0;
    FencedCode m_code;
    int m_openTasks = 0;
    QStringList m_tasks;
};

/// The same value, in the memory of an equal one that came shortly before: thousands of notes share a few folders and tags.
template <typename Value>
Value shared(const Value &value)
{
    // One set per thread, so no lock is needed. A different value with the same slot simply
    // replaces the older one; copies handed out before keep their own hold on the data.
    thread_local std::array<Value, 256> recent;
    Value &known = recent[qHash(value) % recent.size()];
    if (known != value)
        known = value;
    return known;
}

/// Other versions of a note lie beside it, put there by this program ("Plan（この Mac の変更）") or by one that syncs ("Plan (conflicted
/// copy)"). In a list their titles would all be the same.
bool isOtherVersion(const QString &baseName, const QString &title)
{
    static const QStringList words{u"の変更）"_s, u"で書いた版）"_s, u"conflict"_s, u"競合"_s};
    const QString name = FileNames::composed(baseName);
    const auto isIn = [](QStringView text) { return std::ranges::any_of(words, [text](const QString &word) { return text.contains(word, Qt::CaseInsensitive); }); };
    if (!isIn(name))
        return false;
    const QString fileName = FileNames::composed(FileNamer::sanitize(title)); // without the signs that files can't have in their names
    // The word must stand after the title: "Plan (conflicted copy)" with the title "Plan" is
    // another version, while a note both named and titled "Conflict" has nothing left after the
    // title and isn't. The portable spelling is tried as well, since the file may have been named
    // that way.
    return std::ranges::any_of(QStringList{fileName, portableName(fileName)}, [&](const QString &original) {
        return name.startsWith(original) && isIn(QStringView(name).sliced(original.size()));
    });
}

/// What divides a table's cells is no text, though it stands among the texts.
bool hasWord(const SearchableText &texts, const QString &term, const QByteArray &bytes)
{
    // The byte search settles terms without "|". For the others it only rules notes out, and one
    // hit in the written text is enough.
    return texts.contains(bytes) && (!term.contains(u'|') || !SearchText::eachIgnoringMarkdown(term, texts.content().written(), 1).isEmpty());
}

} // namespace

NoteSummary NoteSummary::make(const QString &path, const QString &text, FileTime modified, std::optional<FileTime> created,
                              const QString &root, const FileDates::Stamp &stamp, MemoryBlocks *blocks)
{
    auto facts = std::make_shared<NoteFacts>();
    facts->place(path, root);
    facts->modified = modified;
    facts->created = created.value_or(modified);
    facts->stamp = stamp;

    const QString baseName = NotePaths::baseName(path);
    BodyReader body(baseName);
    const qsizetype start = TitleLine::frontMatterEnd(text);
    const auto underlined = TitleLine::underlined(text, start);
    // Starts behind an underlined title, if there is one, so that it doesn't turn up again in the
    // snippet. Front matter is left out in both cases.
    for (const QStringView line : QStringTokenizer(QStringView(text).sliced(underlined ? underlined->end() : start), u'\n'))
        body.read(line);
    const QString title = underlined ? FileNamer::displayTitle(text, baseName) : body.title();
    facts->title = title.isEmpty() || isOtherVersion(baseName, title) ? baseName : title;
    facts->snippet = body.snippet();
    facts->openTaskCount = body.openTaskCount();
    facts->taskSnippet = body.taskSnippet();

    facts->tags = MarkdownText::tags(text);
    const QList<Mention> mentions = Mentions::all(text);
    facts->linkKeys = WikiLinks::linkKeys(mentions, text).values();
    const AttachmentRef::Found attachments = AttachmentRef::find(text, mentions);
    facts->attachment = attachments.first;
    facts->attachmentNames = attachments.names;
    // Needs the final title, which is searched along with the text.
    facts->texts = SearchableText(SearchableText::read(facts->title, text, blocks));
    facts->derive();
    return NoteSummary(std::move(facts));
}

NoteSummary NoteSummary::stamped(const FileDates::Stamp &stamp) const
{
    // Other summaries may share these facts, so the stamp goes into a copy. The summary must have
    // facts.
    auto facts = std::make_shared<NoteFacts>(*m_facts);
    facts->stamp = stamp;
    return NoteSummary(std::move(facts));
}

void NoteFacts::place(const QString &file, const QString &root)
{
    path = file;
    id = NoteIDs::id(file);
    // The length of what precedes the relative path: for "/w/a/b.md" in "/w" it is 9 - 6 = 3, and
    // 0 for a file outside the root.
    below = file.size() - NotePaths::relative(file, root).size();
    // A note directly in the root has no slash in its relative path; the -1 becomes 0 and the
    // folder is empty.
    folder = shared(relativePath().first(std::max<qsizetype>(0, relativePath().lastIndexOf(u'/'))).toString());
}

void NoteFacts::derive()
{
    std::ranges::transform(tags, tags.begin(), shared<QString>);
    tags = shared(tags);
    // Most tags are in lower case already: then both are one list.
    tagKeys = tags;
    for (qsizetype index = 0; index < tags.size(); ++index) {
        // Reading with at() and writing only on a difference keeps the two lists from being
        // separated needlessly.
        if (const QString key = tags.at(index).toLower(); key != tags.at(index))
            tagKeys[index] = key;
    }
    titleOrder = NameOrder::Key(title);
    // The base name and each tag get a line of their own. matchesAny relies on the line break
    // after a tag to see where it ends.
    QString lines = NotePaths::baseName(path) + u'\n';
    for (const QString &tag : std::as_const(tags))
        lines += u'#' % tag % u'\n';
    names = KeptBytes(SearchBytes::of(SearchText::fold(lines)));
}

bool NoteSummary::hasTag(const QString &key) const
{
    return std::any_of(m_facts->tagKeys.begin(), m_facts->tagKeys.end(), [&key](const QString &tag) {
        // The key "work" finds "work" and "work/now" but not "workshop". Keys have to be in lower
        // case, as tagKeys are.
        return tag.startsWith(key) && (tag.size() == key.size() || tag[key.size()] == u'/');
    });
}

bool NoteSummary::matches(const QStringList &terms) const
{
    // Each term may be found in a different place, and an empty list matches every note. Terms are
    // not folded here, though the names are, so they must come folded.
    return std::all_of(terms.begin(), terms.end(), [this](const QString &term) {
        const QByteArray bytes = SearchBytes::of(term);
        return m_facts->names.view().contains(bytes) || hasWord(m_facts->texts, term, bytes);
    });
}

bool NoteSummary::matchesAny(const QStringList &terms) const
{
    return std::any_of(terms.begin(), terms.end(), [this](const QString &term) {
        const QByteArray bytes = SearchBytes::of(term);
        // A tag has to match whole or as a parent: "#work" finds "#work" and "#work/now", not
        // "#workshop". The note's text isn't consulted for it; a lone "#" is searched like any
        // other term.
        if (bytes.startsWith('#') && bytes.size() > 1)
            return m_facts->names.view().contains(bytes + '\n') || m_facts->names.view().contains(bytes + '/');
        return m_facts->names.view().contains(bytes) || hasWord(m_facts->texts, term, bytes);
    });
}

bool operator==(const NoteSummary &left, const NoteSummary &right)
{
    // Copies of one summary share their facts, which saves comparing them; only what is shown for
    // a search can differ.
    if (left.m_facts == right.m_facts)
        return left.m_shown == right.m_shown || (left.m_facts && left.snippet() == right.snippet() && left.hitTerms() == right.hitTerms());
    // Past this point both have facts, which the references below depend on.
    if (!left.m_facts || !right.m_facts || left.snippet() != right.snippet() || left.hitTerms() != right.hitTerms())
        return false;
    const NoteFacts &one = *left.m_facts;
    const NoteFacts &other = *right.m_facts;
    // The stamp doesn't count, so a new stamp alone doesn't make a summary a different one.
    return one.id == other.id && one.modified == other.modified && one.created == other.created && one.path == other.path
        && one.folder == other.folder && one.title == other.title && one.attachment == other.attachment && one.openTaskCount == other.openTaskCount
        && one.taskSnippet == other.taskSnippet;
}
