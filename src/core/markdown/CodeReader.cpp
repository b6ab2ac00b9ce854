#include "core/markdown/CodeReader.h"

qsizetype CodeReader::lineEnd() const
{
    qsizetype end = m_at;
    while (end < m_code.size() && !isLineEnd(unit(end)))
        ++end;
    return end;
}

qsizetype CodeReader::endOf(QStringView closing, qsizetype from) const
{
    const qsizetype found = m_code.indexOf(closing, from);
    return found < 0 ? m_code.size() : found + closing.size();
}

qsizetype CodeReader::stringEnd(bool goesOnOverLines) const
{
    qsizetype end = m_at + 1;
    for (; end < m_code.size(); ++end) {
        if (unit(end) == peek())
            return end + 1;
        if (!goesOnOverLines && isLineEnd(unit(end)))
            return end;
        if (unit(end) == u'\\')
            ++end;
    }
    return m_code.size();
}

qsizetype CodeReader::blockCommentEnd(bool nested) const
{
    int depth = 1;
    for (qsizetype end = m_at + 2; end < m_code.size(); ++end) {
        if (unit(end) == u'*' && unit(end + 1) == u'/') {
            ++end;
            if (--depth == 0)
                return end + 1;
        } else if (nested && unit(end) == u'/' && unit(end + 1) == u'*') {
            ++end;
            ++depth;
        }
    }
    return m_code.size();
}

qsizetype CodeReader::numberEnd() const
{
    qsizetype end = m_at + 1;
    const auto digits = [&] {
        while (isDigit(unit(end)) || unit(end) == u'_')
            ++end;
    };
    const char16_t base = unit(end) | 0x20;
    if (peek() == u'0' && (base == u'x' || base == u'o' || base == u'b')) {
        ++end;
        while (isHexDigit(unit(end)) || unit(end) == u'_')
            ++end;
        return end;
    }
    digits();
    if (unit(end) == u'.' && isDigit(unit(end + 1))) {
        ++end;
        digits();
    }
    if ((unit(end) | 0x20) == u'e') {
        const qsizetype exponent = end + (unit(end + 1) == u'+' || unit(end + 1) == u'-' ? 2 : 1);
        if (isDigit(unit(exponent))) {
            end = exponent;
            while (isDigit(unit(end)))
                ++end;
        }
    }
    return end;
}

qsizetype CodeReader::identifierEnd(qsizetype from) const
{
    while (startsIdentifier(unit(from)) || isDigit(unit(from)))
        ++from;
    return from;
}

qsizetype CodeReader::nameEnd(qsizetype from, bool withColons) const
{
    while (isNameSign(unit(from)) && (withColons || unit(from) != u':'))
        ++from;
    return from;
}

qsizetype CodeReader::behindBlanks(qsizetype from) const
{
    while (isBlank(unit(from)))
        ++from;
    return from;
}
