#include "core/markdown/CodeTokenizer.h"

#include "core/markdown/CodeProfile.h"
#include "core/markdown/CodeReader.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using CodeTokenizer::Kind;

namespace {

bool isLower(QChar unit) { return unit >= u'a' && unit <= u'z'; }
bool isUpper(QChar unit) { return unit >= u'A' && unit <= u'Z'; }

/// "MAX_COUNT", but not "X1".
bool isConstantName(QStringView name)
{
    return std::none_of(name.begin(), name.end(), isLower) && std::count_if(name.begin(), name.end(), isUpper) > 1;
}

bool isTypeName(QStringView name)
{
    return isUpper(name.front()) && std::any_of(name.begin(), name.end(), isLower);
}

class ProgramReader {
public:
    ProgramReader(CodeReader &reader, const CodeProfile &profile)
        : m_reader(reader)
        , m_profile(profile)
    {
    }

    void run()
    {
        while (!m_reader.atEnd()) {
            if (!comment() && !string() && !sign())
                word();
        }
    }

private:
    bool comment()
    {
        if (m_profile.blockComments && m_reader.isAt(u"/*")) {
            m_reader.take(Kind::Comment, m_reader.blockCommentEnd(m_profile.nestedBlockComments));
            return true;
        }
        const bool starts = (m_profile.slashComments && m_reader.isAt(u"//")) || (m_profile.hashComments && m_reader.peek() == u'#')
            || (m_profile.dashComments && m_reader.isAt(u"--"));
        if (starts)
            m_reader.take(Kind::Comment, m_reader.lineEnd());
        return starts;
    }

    bool string()
    {
        const char16_t quote = m_reader.peek();
        const bool isQuote = quote == u'"' || (quote == u'\'' && m_profile.singleQuoteStrings);
        if (isQuote && m_profile.tripleQuoteStrings && m_reader.peek(1) == quote && m_reader.peek(2) == quote) {
            m_reader.take(Kind::String, tripleQuoteEnd(quote));
            return true;
        }
        if (isQuote || (quote == u'`' && m_profile.backtickStrings)) {
            m_reader.take(Kind::String, m_reader.stringEnd(quote == u'`'));
            return true;
        }
        if (quote != u'\'' || !m_profile.charLiterals)
            return false;
        if (m_reader.peek(1) == u'\\' && m_reader.peek(3) == u'\'')
            m_reader.take(Kind::String, m_reader.place() + 4);
        else if (!CodeReader::isLineEnd(m_reader.peek(1)) && m_reader.peek(2) == u'\'')
            m_reader.take(Kind::String, m_reader.place() + 3);
        else
            m_reader.skip(); // a lifetime
        return true;
    }

    qsizetype tripleQuoteEnd(char16_t quote) const
    {
        for (qsizetype end = m_reader.place() + 3; end < m_reader.code().size(); ++end) {
            if (m_reader.unit(end) == u'\\')
                ++end;
            else if (m_reader.unit(end) == quote && m_reader.unit(end + 1) == quote && m_reader.unit(end + 2) == quote)
                return end + 3;
        }
        return m_reader.code().size();
    }

    /// Attributes, directives, numbers, and all that has no colour.
    bool sign()
    {
        const char16_t unit = m_reader.peek();
        if (CodeReader::startsIdentifier(unit))
            return false;
        const bool isNamed = CodeReader::startsIdentifier(m_reader.peek(1));
        if (CodeReader::isDigit(unit))
            m_reader.take(Kind::Number, m_reader.numberEnd());
        else if (isNamed && (unit == u'@' || (unit == u'#' && m_profile.directives)))
            m_reader.take(unit == u'@' ? Kind::Type : Kind::Keyword, m_reader.identifierEnd(m_reader.place() + 1));
        else
            m_reader.skip();
        return true;
    }

    void word()
    {
        const qsizetype end = m_reader.identifierEnd(m_reader.place());
        const QStringView name = m_reader.code().sliced(m_reader.place(), end - m_reader.place());
        const QString lowered = m_profile.ignoresCase ? name.toString().toLower() : QString();
        const QStringView key = m_profile.ignoresCase ? QStringView(lowered) : name;
        if (m_profile.keywords.contains(key)) {
            static const CodeProfile::Words beforeFunctions{u"func", u"def", u"fn", u"function", u"fun"};
            m_namesFunction = beforeFunctions.contains(key);
            return m_reader.take(Kind::Keyword, end);
        }
        const bool namesFunction = std::exchange(m_namesFunction, false);
        if (m_profile.literals.contains(name) || m_profile.literals.contains(key))
            m_reader.take(Kind::Number, end);
        else if (namesFunction)
            m_reader.take(Kind::Function, end);
        else if (isConstantName(name))
            m_reader.take(Kind::Number, end);
        else if (isTypeName(name))
            m_reader.take(Kind::Type, end);
        else if (m_reader.unit(end) == u'(')
            m_reader.take(Kind::Function, end);
        else
            m_reader.skipTo(end);
    }

    CodeReader &m_reader;
    const CodeProfile &m_profile;
    bool m_namesFunction = false; ///< The next name is that of a function.
};

} // namespace

QList<CodeTokenizer::Token> CodeTokenizer::tokens(QStringView code, const QString &language)
{
    const QString word = language.trimmed().toLower();
    CodeReader reader(code);
    const auto isOneOf = [&word](std::initializer_list<QStringView> words) { return std::find(words.begin(), words.end(), word) != words.end(); };
    if (isOneOf({u"json", u"jsonc"}))
        CodeFormats::readJson(reader);
    else if (isOneOf({u"yaml", u"yml"}))
        CodeFormats::readYaml(reader);
    else if (isOneOf({u"html", u"htm", u"xml", u"svg", u"xhtml"}))
        CodeFormats::readMarkup(reader);
    else if (isOneOf({u"css", u"scss", u"sass", u"less"}))
        CodeFormats::readStyleSheet(reader, word != u"css");
    else if (isOneOf({u"diff", u"patch"}))
        CodeFormats::readDiff(reader);
    else if (const CodeProfile *profile = CodeProfile::find(word))
        ProgramReader(reader, *profile).run();
    return reader.tokens();
}
