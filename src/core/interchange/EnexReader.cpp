/*
 * Reads an ENEX file note by note, so that damage in one note doesn't cost the others. The
 * constructor only finds where the notes start. read() then parses each stretch as a document of
 * its own, with the file's head put in front, and NoteParts gathers the elements. If the parser
 * fails inside a note, the same bytes are mended and parsed again, and as a last resort the text
 * is cut out without a parser.
 */
#include "core/interchange/EnexReader.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/EnexTasks.h"

#include <QXmlStreamReader>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QByteArrayView noteStart("<note>");

/// A stretch of the file, read as if it followed the file's head.
class Stretch : public QIODevice {
public:
    // `end` is the first position that no longer belongs to the stretch. The position of the file
    // is shared, so two stretches of one file can't be read in turns.
    Stretch(QIODevice &file, const QByteArray &head, qint64 start, qint64 end) : m_file(file), m_head(head), m_end(end)
    {
        m_file.seek(start);
        open(ReadOnly);
    }

    bool isSequential() const override { return true; }
    bool atEnd() const override { return m_head.isEmpty() && m_file.pos() >= m_end; }

protected:
    // The head is handed out first and by itself, in pieces if `most` is small; bytes of the file
    // follow from the next call on.
    qint64 readData(char *data, qint64 most) override
    {
        if (!m_head.isEmpty()) {
            const qint64 length = std::min<qint64>(most, m_head.size());
            std::copy_n(m_head.cbegin(), length, data);
            m_head.remove(0, length);
            return length;
        }
        // Reads no further than the end of the stretch. A failed read of -1 becomes 0, since the
        // length also bounds the replacement below.
        const qint64 length = std::max<qint64>(0, m_file.read(data, std::min(most, m_end - m_file.pos())));
        // Some programs write control characters, which no XML may hold.
        const auto isForbidden = [](char byte) { return uchar(byte) < 0x20 && byte != '\t' && byte != '\n' && byte != '\r'; };
        // Without the cast to uchar, the bytes of letters beyond ASCII could be negative and would
        // be taken for control characters. One blank for each byte leaves the length unchanged.
        std::replace_if(data, data + length, isForbidden, ' ');
        return length;
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    QIODevice &m_file;
    QByteArray m_head;
    qint64 m_end;
};

/// Puts a note together from its elements.
class NoteParts {
public:
    void read(const QXmlStreamReader &xml);
    bool isWhole() const { return m_isWhole; }
    /// What was read of it.
    ImportedNote note() const;

private:
    void end(const QString &element, const QString &parent);
    void endOfNotesPart(const QString &element);
    void endOfTasksPart(const QString &element);
    QString trimmedText() const { return Trim::blanksAndNewlines(m_text).toString(); }

    ImportedNote m_note;
    bool m_isWhole = false;
    QStringList m_path; ///< the open elements
    QString m_text;     ///< since the last tag
    // The attachment being read; it moves into the note when its element ends.
    ImportedFile m_resource;
    QList<EnexTask> m_tasks;
};

// Follows the parser one token at a time. Text may arrive in several pieces and is joined; each
// tag clears it, so at the end of an element it holds just what came after the last tag inside.
void NoteParts::read(const QXmlStreamReader &xml)
{
    switch (xml.tokenType()) {
    case QXmlStreamReader::StartElement:
        m_path.append(xml.name().toString());
        m_text.clear();
        // Added at the start of the element, so that endOfTasksPart() finds the open task as the
        // last one.
        if (m_path.last() == u"task")
            m_tasks.append(EnexTask());
        break;
    case QXmlStreamReader::Characters:
        m_text += xml.text();
        break;
    case QXmlStreamReader::EndElement: {
        const QString element = m_path.takeLast();
        // The element has been taken off already, so the last one left is its parent. Behind the
        // outermost element, value() gives an empty name.
        end(element, m_path.value(m_path.size() - 1));
        m_text.clear();
        break;
    }
    default:
        break;
    }
}

// Can be called at any point, also after an error: the elements still open tell which text was cut
// off. It works on a copy and leaves what was gathered unchanged.
ImportedNote NoteParts::note() const
{
    ImportedNote note = m_note;
    // The file may be damaged in the middle of one.
    if (m_path.endsWith(u"content"_s))
        note.html = trimmedText();
    else if (m_path.endsWith(u"title"_s) && m_path.value(m_path.size() - 2) == u"note")
        note.title = trimmedText();
    // A note without a date of change counts as last changed when it was created.
    if (!note.modified)
        note.modified = note.created;
    note.html = EnexTask::placed(m_tasks, note.html);
    return note;
}

// Names such as "title" occur in notes and in tasks alike, so the parent decides what is meant. An
// attachment without data is dropped, and the next one starts empty in either case.
void NoteParts::end(const QString &element, const QString &parent)
{
    if (element == u"note") {
        m_isWhole = true;
    } else if (element == u"resource") {
        if (!m_resource.data.isEmpty())
            m_note.resources.append(m_resource);
        m_resource = {};
    } else if (parent == u"note") {
        endOfNotesPart(element);
    } else if (parent == u"task") {
        endOfTasksPart(element);
    } else if (parent == u"resource") {
        if (element == u"data") {
            // Line breaks within the data do no harm, as fromBase64() skips what isn't part of its
            // alphabet.
            m_resource.data = QByteArray::fromBase64(m_text.toLatin1());
            m_resource.key = ImportedFile::keyOf(m_resource.data);
        } else if (element == u"mime") {
            m_resource.mimeType = trimmedText();
        }
    } else if (parent == u"resource-attributes" && element == u"file-name") {
        m_resource.name = trimmedText();
    }
}

// A date that can't be read leaves the field empty, and blank tags are left out.
void NoteParts::endOfNotesPart(const QString &element)
{
    if (element == u"title")
        m_note.title = trimmedText();
    else if (element == u"content")
        m_note.html = m_text;
    else if (element == u"created")
        m_note.created = EnexReader::date(m_text);
    else if (element == u"updated")
        m_note.modified = EnexReader::date(m_text);
    else if (element == u"tag" && !trimmedText().isEmpty())
        m_note.tags.append(trimmedText());
}

void NoteParts::endOfTasksPart(const QString &element)
{
    EnexTask &task = m_tasks.last();
    if (element == u"title")
        task.title = trimmedText();
    else if (element == u"taskStatus")
        task.isDone = trimmedText() == u"completed";
    else if (element == u"sortWeight")
        task.order = trimmedText();
    else if (element == u"taskGroupNoteLevelID")
        task.group = trimmedText();
}

/// Reads a note; behind the last one, the end shows whether more should follow.
NoteParts parts(QXmlStreamReader &xml, bool isLast)
{
    NoteParts parts;
    xml.setNamespaceProcessing(false);
    // The head opens elements that the stretch of an earlier note never closes, so reading on
    // behind its end would give an error though the note is whole. The last stretch holds the end
    // of the file, and there such an error means real damage.
    while (!xml.atEnd() && (isLast || !parts.isWhole())) {
        xml.readNext();
        parts.read(xml);
    }
    return parts;
}

/// Without what some programs write and no XML may hold: torn letters, references to control characters, and a bare "&".
QString mended(const QByteArray &xml)
{
    // "Tom & Jerry" gets "&amp;amp;" for its sign, and "&amp;#x1F;" becomes a blank, as the first
    // group matches control characters up to 31. "&amp;nbsp;" and "&amp;#32;" stay as they are.
    // Bytes that are no UTF-8 are replaced by fromUtf8().
    static const Pattern sign(uR"(&(#(?:[xX]0*1?[0-9A-Fa-f]|0*(?:[12]?[0-9]|3[01]));|(?!(?:\w+|#\w+);)))");
    return sign.replace(QString::fromUtf8(xml), [](const Pattern::Match &match) { return match.text(1).isEmpty() ? u"&amp;"_s : u" "_s; });
}

/// The text of a damaged note, as far as it goes, whatever is wrong around it.
QString tornText(const QByteArray &note)
{
    // Starts at the first opening mark and ends at whichever closing one comes first, or at the
    // end of the stretch if there is none: "<![CDATA[<p>Hi" gives "<p>Hi".
    constexpr QByteArrayView opening("<![CDATA[");
    const qsizetype text = note.indexOf(opening);
    if (text < 0)
        return {};
    qsizetype length = note.size() - text;
    for (const QByteArrayView closing : {"]]>", "</en-note>", "</content>", "<resource>", "</note>"}) {
        if (const qsizetype found = note.indexOf(closing, text); found >= 0)
            length = std::min(length, found - text);
    }
    // The length includes the opening mark, which no closing one can overlap, so there is always
    // enough to cut off.
    return QString::fromUtf8(QByteArrayView(note).sliced(text, length).sliced(opening.size()));
}

} // namespace

EnexReader::EnexReader(QIODevice &file)
    : m_file(file)
{
    // Searches the file in parts of 1 MiB. Five bytes are carried over, one less than "<note>"
    // has, so a start across the border is found and none is found twice. The offset is the file
    // position of the part's first byte: for the second full part, 2097152 - 1048581 = 1048571.
    QByteArray part;
    while (!file.atEnd()) {
        // A start may lie across two parts.
        part = part.right(noteStart.size() - 1) + file.read(1 << 20);
        const qint64 offset = file.pos() - part.size();
        for (qsizetype start = part.indexOf(noteStart); start >= 0; start = part.indexOf(noteStart, start + 1))
            m_starts.append(offset + start);
    }
}

QStringList EnexReader::read(const std::function<bool(const ImportedNote &)> &take)
{
    m_file.seek(0);
    // All that precedes the first note. A file without a start is read as one stretch from 0 with
    // no head, so that its errors still show.
    const QByteArray head = m_starts.isEmpty() ? QByteArray() : m_file.read(m_starts.first());
    const QList<qint64> starts = m_starts.isEmpty() ? QList<qint64>{0} : m_starts;
    QStringList missing;
    for (qsizetype i = 0; i < starts.size(); ++i) {
        const bool isLast = i + 1 == starts.size();
        const qint64 end = isLast ? m_file.size() : starts[i + 1];
        Stretch stretch(m_file, head, starts[i], end);
        QXmlStreamReader xml(&stretch);
        // The variable hides the function of the same name, hence the "::".
        NoteParts parts = ::parts(xml, isLast);
        ImportedNote note = parts.note();
        // An error behind a whole note, possible at the last one, doesn't touch the note and needs
        // no second attempt.
        if (xml.hasError() && !parts.isWhole()) {
            // This moves the shared position back to the start of the note. The first stretch
            // isn't read again, since clear() makes the parser let go of it.
            const QByteArray bytes = Stretch(m_file, head, starts[i], end).readAll();
            xml.clear();
            xml.addData(mended(bytes));
            parts = ::parts(xml, isLast);
            note = parts.note();
            if (note.html.isEmpty())
                note.html = tornText(bytes);
        }
        const bool hasText = parts.isWhole() || !note.html.isEmpty();
        // Only errors that remain after mending are reported: an empty text if the note is whole,
        // the title with a mark if part of its text was saved, the bare title if there is none.
        if (xml.hasError())
            missing.append(parts.isWhole() ? QString() : hasText ? note.title + u"（途中まで）"_s : note.title);
        // A note without text is passed on only if it is whole. If `take` returns false, reading
        // ends and the damage found up to there is returned.
        if (hasText && !take(note))
            break;
    }
    return missing;
}

// Accepts eight digits, "T", six digits and "Z", with blanks around them, and reads them as UTC. A
// 30th of February fits the pattern but is no valid date and gives nothing.
std::optional<FileTime> EnexReader::date(const QString &text)
{
    static const Pattern pattern(uR"(^\s*(\d{8})T(\d{6})Z\s*$)");
    const auto match = pattern.firstMatch(text);
    if (!match)
        return {};
    const QDateTime date(QDate::fromString(match->text(1).toString(), u"yyyyMMdd"_s), QTime::fromString(match->text(2).toString(), u"HHmmss"_s), Qt::UTC);
    return date.isValid() ? std::optional(FileTime::from(date)) : std::nullopt;
}
