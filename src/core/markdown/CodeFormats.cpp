/*
 * Splits JSON, YAML, markup, style sheets and diffs into spans of a kind. The functions drive a
 * CodeReader from its place to the end: take() gives a span its kind, while skip() and skipTo()
 * leave text plain. The first test that matches takes the text, so the order of the tests matters,
 * and a pass through a loop must move the reader on, or the loop would not end. Kinds are borrowed
 * where a format has none of its own: JSON and YAML keys go out as Number, for example.
 */
#include "core/markdown/CodeReader.h"

#include <QStringList>

using namespace Qt::StringLiterals;
using Kind = CodeTokenizer::Kind;

namespace {

/// Behind a value in a list or at a line's end.
bool endsValue(char16_t unit)
{
    return unit == u'\0' || CodeReader::isLineEnd(unit) || CodeReader::isBlank(unit) || unit == u',' || unit == u'}' || unit == u']';
}

/// "key:" of a line, which must come before anything in quotes.
void readYamlKey(CodeReader &reader, qsizetype lineEnd)
{
    // In "time: 10:30" the first colon has a blank behind it and ends the key. In "10:30" alone no
    // colon qualifies, and the reader stays where it is for readYamlValues().
    for (qsizetype i = reader.place(); i < lineEnd; ++i) {
        const char16_t unit = reader.unit(i);
        if (unit == u'"' || unit == u'\'')
            return;
        if (unit != u':' || (i + 1 < lineEnd && !CodeReader::isBlank(reader.unit(i + 1))))
            continue;
        if (i > reader.place())
            reader.take(Kind::Number, i);
        reader.skip();
        return;
    }
}

void readYamlValues(CodeReader &reader, qsizetype lineStart, qsizetype lineEnd)
{
    while (reader.place() < lineEnd) {
        const char16_t unit = reader.peek();
        // The start, which lies behind the marker of a list item if there is one, counts as
        // following a blank. That lets a comment or a literal begin there.
        const char16_t before = reader.place() == lineStart ? u' ' : reader.peek(-1);
        if (unit == u'"' || unit == u'\'') {
            // A string that isn't closed must not run into the next line, which readYaml() reads
            // afresh.
            reader.take(Kind::String, std::min(reader.stringEnd(), lineEnd));
        } else if (unit == u'#' && CodeReader::isBlank(before)) {
            reader.take(Kind::Comment, lineEnd);
        } else if (CodeReader::isDigit(unit)) {
            const qsizetype end = reader.numberEnd();
            if ((before == u' ' || before == u':') && endsValue(reader.unit(end)))
                reader.take(Kind::Number, end);
            else
                reader.skipTo(end);
        } else if (CodeReader::startsIdentifier(unit)) {
            static const QStringList literals{u"true"_s, u"false"_s, u"null"_s, u"yes"_s, u"no"_s};
            const qsizetype end = reader.identifierEnd(reader.place());
            const bool mayStart = CodeReader::isBlank(before) || before == u',' || before == u'[';
            const QStringView word = reader.code().sliced(reader.place(), end - reader.place());
            // Both sides of the word must be free: in "[yes, No]" both words are marked, in
            // "no-one" neither is.
            if (mayStart && endsValue(reader.unit(end)) && literals.contains(word, Qt::CaseInsensitive))
                reader.take(Kind::Number, end);
            else
                reader.skipTo(end);
        } else {
            reader.skip();
        }
    }
}

} // namespace

void CodeFormats::readJson(CodeReader &reader)
{
    while (!reader.atEnd()) {
        const char16_t unit = reader.peek();
        if (unit == u'"') {
            const qsizetype end = reader.stringEnd();
            // A colon behind the string, with or without blanks between, makes it a key: in {"a" :
            // "b"} that is the first one.
            const bool isKey = reader.unit(reader.behindBlanks(end)) == u':';
            reader.take(isKey ? Kind::Number : Kind::String, end);
        } else if (reader.isAt(u"//")) {
            reader.take(Kind::Comment, reader.lineEnd());
        } else if (reader.isAt(u"/*")) {
            reader.take(Kind::Comment, reader.blockCommentEnd());
        } else if (CodeReader::isDigit(unit)) {
            reader.take(Kind::Number, reader.numberEnd());
        } else if (unit == u'-' && CodeReader::isDigit(reader.peek(1))) {
            // numberEnd() measures from a reader's own place, so a second reader is set behind the
            // minus. For "-12" it starts at the 1, and the span still takes in the sign.
            CodeReader digits(reader.code());
            digits.skipTo(reader.place() + 1);
            reader.take(Kind::Number, digits.numberEnd());
        } else if (CodeReader::startsIdentifier(unit)) {
            const qsizetype end = reader.identifierEnd(reader.place());
            const QStringView word = reader.code().sliced(reader.place(), end - reader.place());
            if (word == u"true" || word == u"false" || word == u"null")
                reader.take(Kind::Number, end);
            else
                reader.skipTo(end);
        } else {
            reader.skip();
        }
    }
}

void CodeFormats::readYaml(CodeReader &reader)
{
    while (!reader.atEnd()) {
        const qsizetype lineEnd = reader.lineEnd();
        reader.skipTo(reader.behindBlanks(reader.place()));
        if (reader.peek() == u'#') {
            reader.take(Kind::Comment, lineEnd);
        } else {
            if (reader.isAt(u"- "))
                reader.skipTo(reader.behindBlanks(reader.place() + 1));
            const qsizetype start = reader.place();
            readYamlKey(reader, lineEnd);
            readYamlValues(reader, start, lineEnd);
        }
        reader.skip();
    }
}

void CodeFormats::readMarkup(CodeReader &reader)
{
    while (!reader.atEnd()) {
        if (reader.isAt(u"<!--")) {
            // The search starts behind the four opening signs, so that their own hyphens can't be
            // taken for the end in "<!-->".
            reader.take(Kind::Comment, reader.endOf(u"-->", reader.place() + 4));
            continue;
        }
        if (reader.peek() != u'<') {
            reader.skip();
            continue;
        }
        reader.skip();
        if (const char16_t unit = reader.peek(); unit == u'!' || unit == u'/' || unit == u'?')
            reader.skip();
        const auto takeName = [&reader](Kind kind) {
            const qsizetype end = reader.nameEnd(reader.place());
            const bool isThere = end > reader.place();
            if (isThere)
                reader.take(kind, end);
            return isThere;
        };
        takeName(Kind::Type);
        while (!reader.atEnd() && reader.peek() != u'>') {
            // Quoted values go as a whole, so a ">" inside them doesn't end the tag. What is
            // neither a value nor a name is skipped to keep the loop moving.
            const char16_t unit = reader.peek();
            if (unit == u'"' || unit == u'\'')
                reader.take(Kind::String, reader.endOf(unit == u'"' ? u"\"" : u"'", reader.place() + 1));
            else if (!takeName(Kind::Number))
                reader.skip();
        }
    }
}

void CodeFormats::readStyleSheet(CodeReader &reader, bool slashComments)
{
    // The number of open braces. Outside of them stand selectors, inside properties and values, so
    // a "#" or a number is judged by the depth. Braces in strings and comments don't count, since
    // those are taken first.
    int depth = 0;
    while (!reader.atEnd()) {
        const char16_t unit = reader.peek();
        const bool startsName = CodeReader::isNameSign(reader.peek(1));
        if (unit == u'"' || unit == u'\'') {
            reader.take(Kind::String, reader.stringEnd());
        } else if (unit == u'#' && CodeReader::isHexDigit(reader.peek(1))) {
            qsizetype end = reader.place() + 1;
            while (CodeReader::isHexDigit(reader.unit(end)))
                ++end;
            reader.take(depth > 0 ? Kind::Number : Kind::Type, end);
        } else if (reader.isAt(u"/*")) {
            reader.take(Kind::Comment, reader.blockCommentEnd());
        } else if (slashComments && reader.isAt(u"//")) {
            // Plain CSS has no such comments, and an unquoted address in url() can hold the same
            // two slashes, so the caller has to ask for them.
            reader.take(Kind::Comment, reader.lineEnd());
        } else if (unit == u'@' && startsName) {
            reader.take(Kind::Keyword, reader.nameEnd(reader.place() + 1));
        } else if (depth == 0 && (unit == u'.' || unit == u'#') && startsName) {
            reader.take(Kind::Type, reader.nameEnd(reader.place() + 1));
        } else if (depth > 0 && CodeReader::isDigit(unit)) {
            // The unit of measure belongs to the number: "12px" and "50%" are taken whole.
            qsizetype end = reader.numberEnd();
            while (QChar(reader.unit(end)).isLetter() || reader.unit(end) == u'%')
                ++end;
            reader.take(Kind::Number, end);
        } else if (depth > 0 && unit != u':' && CodeReader::isNameSign(unit)) {
            // In "color: red;" the colon makes the first word a property; the second has none
            // behind it and stays plain.
            const qsizetype end = reader.nameEnd(reader.place(), false);
            if (reader.unit(reader.behindBlanks(end)) == u':')
                reader.take(Kind::Keyword, end);
            else
                reader.skipTo(end);
        } else {
            // A closing brace too many leaves the depth at 0, so that the rules behind it are
            // still read as outside.
            depth = std::max(0, depth + (unit == u'{') - (unit == u'}'));
            reader.skip();
        }
    }
}

void CodeFormats::readDiff(CodeReader &reader)
{
    while (!reader.atEnd()) {
        const qsizetype end = reader.lineEnd();
        // The headers are tested before the single signs, or "+++ " would pass for an added line
        // and "--- " for a removed one.
        if (reader.isAt(u"@@") || reader.isAt(u"diff ") || reader.isAt(u"index ") || reader.isAt(u"+++ ") || reader.isAt(u"--- "))
            reader.take(Kind::Keyword, end);
        else if (reader.peek() == u'+')
            reader.take(Kind::Type, end);
        else if (reader.peek() == u'-')
            reader.take(Kind::String, end);
        // Lines without a mark stay plain. The skip that follows goes over the line break, which
        // also moves the reader on from an empty line.
        reader.skipTo(end);
        reader.skip();
    }
}
