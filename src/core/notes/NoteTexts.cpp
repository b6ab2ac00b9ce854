#include "core/notes/NoteTexts.h"

#include "core/notes/SearchText.h"

#include <QStringEncoder>

#include <cstring>

namespace {

/// Without the spare room that the usual conversion leaves: ten thousand notes stay in memory.
QByteArray compactUtf8(QStringView text)
{
    thread_local QByteArray buffer;
    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    buffer.resize(std::max(buffer.size(), encoder.requiredSpace(text.size())));
    return QByteArray(buffer.constData(), encoder.appendToBuffer(buffer.data(), text) - buffer.constData());
}

bool contains(const QByteArray &text, const QByteArray &term)
{
    return ::memmem(text.constData(), size_t(text.size()), term.constData(), size_t(term.size())) != nullptr;
}

/// Only lines that differ: the others are found in the folded text as it stands. A term never spans lines.
QString plainLines(QStringView text)
{
    QString plain;
    for (const QStringView line : QStringTokenizer(text, u'\n')) {
        const QString without = SearchText::plainForSearch(line);
        if (!without.isEmpty() && without != line)
            plain += SearchText::fold(without) + u'\n';
    }
    return plain;
}

} // namespace

NoteTexts NoteTexts::make(const QString &title, const QString &text)
{
    const QString source = title + u'\n' + text;
    return NoteTexts(Content{compactUtf8(source), compactUtf8(SearchText::fold(source)), compactUtf8(plainLines(text))});
}

const NoteTexts::Content &NoteTexts::content() const
{
    static const Content none;
    if (m_content)
        return *m_content;
    return m_later ? m_later->at(m_index) : none;
}

bool NoteTexts::contains(const QByteArray &term) const
{
    const Content &texts = content();
    return ::contains(texts.search, term) || ::contains(texts.plain, term);
}
