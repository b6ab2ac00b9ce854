/*
 * Runs ICU's regular expressions directly on the caller's UTF-16 text. A pattern is compiled once,
 * and copies of a `Pattern` share the result. Every search borrows a clone for as long as its
 * `Search` object lives, then returns it to the pool. Matches hold their own ranges but only a
 * view of the text, so the text must outlive them.
 */
#include "base/Pattern.h"

#include <QMutex>

#include <unicode/uregex.h>

#include <vector>

/// A compiled expression holds the state of one search, so each search borrows a copy of its own; the copies are kept.
struct Pattern::Compiled {
    // Never searched itself, only cloned, so its state stays untouched.
    URegularExpression *original = nullptr;
    QMutex mutex;
    std::vector<URegularExpression *> idle;

    ~Compiled()
    {
        for (URegularExpression *expression : idle)
            uregex_close(expression);
        uregex_close(original);
    }

    // The pool grows to the largest number of searches that ran at once: three overlapping ones
    // leave three clones, which later searches take again. Cloning happens under the lock, too.
    URegularExpression *borrow()
    {
        const QMutexLocker lock(&mutex);
        if (!idle.empty()) {
            URegularExpression *expression = idle.back();
            idle.pop_back();
            return expression;
        }
        UErrorCode status = U_ZERO_ERROR;
        URegularExpression *copy = uregex_clone(original, &status);
        if (U_FAILURE(status))
            qFatal("A regular expression can't be copied: %s", u_errorName(status));
        return copy;
    }

    void giveBack(URegularExpression *expression)
    {
        const QMutexLocker lock(&mutex);
        idle.push_back(expression);
    }
};

namespace {

class Search {
public:
    // `Compiled` is private to `Pattern` and can't be named here, so the constructor deduces it,
    // and `m_return` hides it from the rest of the class.
    template <typename Compiled>
    Search(Compiled &compiled, QStringView text, std::optional<TextRange> range)
        : m_expression(compiled.borrow())
        , m_return([&compiled](URegularExpression *expression) { compiled.giveBack(expression); })
    {
        // An empty view may have a null pointer, which ICU refuses. ICU keeps the pointer instead
        // of copying the text, so the substitute has to be static.
        static const UChar nothing = 0;
        const UChar *units = text.isEmpty() ? &nothing : reinterpret_cast<const UChar *>(text.utf16());
        uregex_setText(m_expression, units, int32_t(text.size()), &m_status);
        // Setting the text has cleared the region of the clone's last search. Positions still
        // count from the start of the text, so ranges need no shifting.
        if (range)
            uregex_setRegion(m_expression, int32_t(range->location), int32_t(range->end()), &m_status);
    }
    ~Search() { m_return(m_expression); }
    Q_DISABLE_COPY_MOVE(Search)

    bool next() { return uregex_findNext(m_expression, &m_status) && U_SUCCESS(m_status); }
    bool whole() { return uregex_matches(m_expression, -1, &m_status) && U_SUCCESS(m_status); }

    QList<TextRange> groups()
    {
        const int32_t count = uregex_groupCount(m_expression, &m_status);
        QList<TextRange> result;
        result.reserve(count + 1);
        for (int32_t group = 0; group <= count; ++group) {
            // ICU answers -1 for a group that took no part.
            const int32_t start = uregex_start(m_expression, group, &m_status);
            const int32_t end = uregex_end(m_expression, group, &m_status);
            result.append(start < 0 ? TextRange{-1, 0} : TextRange::between(start, end));
        }
        return result;
    }

private:
    URegularExpression *m_expression;
    std::function<void(URegularExpression *)> m_return;
    // ICU's functions do nothing once this holds a failure, so an error in any step ends as "no
    // match".
    UErrorCode m_status = U_ZERO_ERROR;
};

} // namespace

std::optional<TextRange> Pattern::Match::group(int number) const
{
    const TextRange range = m_groups.value(number, {-1, 0});
    if (range.location < 0)
        return {};
    return range;
}

QStringView Pattern::Match::text(int number) const
{
    const auto range = group(number);
    return range ? m_subject.sliced(range->location, range->length) : QStringView();
}

Pattern::Match Pattern::Match::shifted(QStringView subject, qsizetype offset) const
{
    QList<TextRange> groups = m_groups;
    // With an offset of 100, location 3 becomes 103, while -1 must stay as the mark of an absent
    // group.
    for (TextRange &group : groups)
        group.location += group.location < 0 ? 0 : offset;
    return Match(subject, groups);
}

Pattern::Pattern(QStringView pattern, int options)
    : m_compiled(std::make_shared<Compiled>())
{
    uint32_t flags = 0;
    if (options & CaseInsensitive)
        flags |= UREGEX_CASE_INSENSITIVE;
    if (options & Multiline)
        flags |= UREGEX_MULTILINE;
    if (options & DotMatchesAll)
        flags |= UREGEX_DOTALL;
    UErrorCode status = U_ZERO_ERROR;
    UParseError where = {};
    m_compiled->original = uregex_open(reinterpret_cast<const UChar *>(pattern.utf16()), int32_t(pattern.size()), flags,
                                       &where, &status);
    if (U_FAILURE(status))
        qFatal("Not a regular expression (%s at %d): %ls", u_errorName(status), where.offset,
               reinterpret_cast<const wchar_t *>(pattern.toUcs4().constData()));
}

std::optional<Pattern::Match> Pattern::firstMatch(QStringView text, std::optional<TextRange> range) const
{
    Search search(*m_compiled, text, range);
    if (!search.next())
        return {};
    return Match(text, search.groups());
}

QList<Pattern::Match> Pattern::matches(QStringView text, std::optional<TextRange> range) const
{
    QList<Match> result;
    forEach(text, [&result](const Match &match) {
        result.append(match);
        return true;
    }, range);
    return result;
}

void Pattern::forEach(QStringView text, const std::function<bool(const Match &)> &visit,
                      std::optional<TextRange> range) const
{
    Search search(*m_compiled, text, range);
    // The pool isn't locked during `visit`, so it may search with the same pattern and gets
    // another clone.
    while (search.next()) {
        if (!visit(Match(text, search.groups())))
            return;
    }
}

bool Pattern::occursIn(QStringView text) const
{
    return Search(*m_compiled, text, {}).next();
}

bool Pattern::matchesWhole(QStringView text) const
{
    return Search(*m_compiled, text, {}).whole();
}

QString Pattern::replace(QStringView text, const std::function<QString(const Match &)> &replacement) const
{
    return replace(text, matches(text), replacement);
}

QString Pattern::replace(QStringView text, const QList<Match> &matches, const std::function<QString(const Match &)> &replacement)
{
    QString result;
    qsizetype end = 0;
    // Matches must be in order and must not overlap, or the length of the text between them would
    // be negative. In "a1b22" with matches at 1 to 2 and 3 to 5, each replaced by "#", the pieces
    // "a" and "b" are kept and give "a#b#".
    for (const Match &match : matches) {
        result += text.sliced(end, match.range().location - end);
        result += replacement(match);
        end = match.range().end();
    }
    result += text.sliced(end);
    return result;
}
