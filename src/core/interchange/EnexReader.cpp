#include "core/interchange/EnexReader.h"

#include "base/Pattern.h"
#include "base/Trim.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {

class Reader {
public:
    explicit Reader(const std::function<bool(ImportedNote)> &take) : m_take(take) {}

    /// Answers false when no more notes are wanted.
    bool read(const QXmlStreamReader &xml);

private:
    void start(const QString &element);
    bool end(const QString &element, const QString &parent);
    void endOfNotesPart(const QString &element);
    QString trimmedText() const { return Trim::blanksAndNewlines(m_text).toString(); }

    const std::function<bool(ImportedNote)> &m_take;
    QStringList m_path; ///< the open elements
    QString m_text;     ///< since the last tag
    std::optional<ImportedNote> m_note;
    ImportedNote::Resource m_resource;
};

bool Reader::read(const QXmlStreamReader &xml)
{
    switch (xml.tokenType()) {
    case QXmlStreamReader::StartElement:
        start(xml.name().toString());
        m_text.clear();
        return true;
    case QXmlStreamReader::Characters:
        m_text += xml.text();
        return true;
    case QXmlStreamReader::EndElement: {
        const QString element = m_path.takeLast();
        const bool goesOn = end(element, m_path.value(m_path.size() - 1));
        m_text.clear();
        return goesOn;
    }
    default:
        return true;
    }
}

void Reader::start(const QString &element)
{
    m_path.append(element);
    if (element == u"note")
        m_note = ImportedNote();
    else if (element == u"resource")
        m_resource = {};
}

bool Reader::end(const QString &element, const QString &parent)
{
    if (!m_note)
        return true;
    if (parent == u"note" && element != u"resource") {
        endOfNotesPart(element);
    } else if (parent == u"resource") {
        if (element == u"data")
            m_resource.data = QByteArray::fromBase64(m_text.toLatin1());
        else if (element == u"mime")
            m_resource.mimeType = trimmedText();
    } else if (parent == u"resource-attributes") {
        if (element == u"file-name")
            m_resource.name = trimmedText();
    } else if (element == u"resource") {
        if (!m_resource.data.isEmpty())
            m_note->resources.insert(ImportedNote::resourceKey(m_resource.data), m_resource);
        m_resource = {};
    } else if (element == u"note") {
        if (!m_note->modified)
            m_note->modified = m_note->created;
        return m_take(*std::exchange(m_note, {}));
    }
    return true;
}

void Reader::endOfNotesPart(const QString &element)
{
    if (element == u"title")
        m_note->title = trimmedText();
    else if (element == u"content")
        m_note->html = m_text;
    else if (element == u"created")
        m_note->created = EnexReader::date(m_text);
    else if (element == u"updated")
        m_note->modified = EnexReader::date(m_text);
    else if (element == u"tag" && !trimmedText().isEmpty())
        m_note->tags.append(trimmedText());
}

} // namespace

bool EnexReader::read(QIODevice &file, const std::function<bool(ImportedNote)> &take)
{
    Reader reader(take);
    QXmlStreamReader xml(&file);
    xml.setNamespaceProcessing(false);
    while (!xml.atEnd()) {
        xml.readNext();
        if (!reader.read(xml))
            return true;
    }
    return !xml.hasError();
}

int EnexReader::count(QIODevice &file)
{
    constexpr QByteArrayView start("<note>");
    int count = 0;
    QByteArray part;
    while (!file.atEnd()) {
        // A start may lie across two parts.
        part = part.right(start.size() - 1) + file.read(1 << 20);
        count += int(part.count(start));
    }
    return count;
}

std::optional<FileTime> EnexReader::date(const QString &text)
{
    static const Pattern pattern(uR"(^\s*(\d{8})T(\d{6})Z\s*$)");
    const auto match = pattern.firstMatch(text);
    if (!match)
        return {};
    const QDateTime date(QDate::fromString(match->text(1).toString(), u"yyyyMMdd"_s), QTime::fromString(match->text(2).toString(), u"HHmmss"_s), Qt::UTC);
    return date.isValid() ? std::optional(FileTime::from(date)) : std::nullopt;
}
