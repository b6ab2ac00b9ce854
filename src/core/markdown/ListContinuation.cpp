#include "core/markdown/ListContinuation.h"

#include "base/Trim.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ListContinuation {
namespace {

/// An item that isn't nested has no level to go back to.
std::optional<QString> outdented(QStringView indent, const QString &marker)
{
    return indent.isEmpty() ? std::nullopt : std::optional(marker);
}

/// Whether any of the patterns can match at all; most lines of a note are told apart here, without a search.
bool mayStartWithMarker(QStringView line)
{
    const QStringView rest = line.sliced(Trim::leadingSpacesAndTabs(line).size());
    return !rest.isEmpty() && (QStringView(u"-*+>").contains(rest.front()) || rest.front().isDigit() || rest.front().isSurrogate());
}

/// Groups: indentation, bullet, blanks behind it.
const Pattern &task()
{
    static const Pattern pattern(uR"(^([ \t]*)([-*+])([ \t]+)\[[ xX]\]([ \t]+|$))"_s);
    return pattern;
}

const Pattern &bullet()
{
    static const Pattern pattern(uR"(^([ \t]*)([-*+])([ \t]+))"_s);
    return pattern;
}

/// Groups: indentation, digits, "." or ")", blanks behind it.
const Pattern &ordered()
{
    static const Pattern pattern(uR"(^([ \t]*)(\d{1,9})([.)])([ \t]+))"_s);
    return pattern;
}

const Pattern &quote()
{
    static const Pattern pattern(uR"(^([ \t]*>[ \t]?))"_s);
    return pattern;
}

QStringView withoutNumber(QStringView marker)
{
    const auto isSign = [](QChar unit) { return !Trim::isSpaceOrTab(unit.unicode()) && !unit.isDigit(); };
    return marker.sliced(std::ranges::find_if(marker, isSign) - marker.begin());
}

/// What stands behind the marker that Return has put into a line below `above`.
std::optional<QStringView> behindMarker(QStringView line, const Match &above)
{
    const QStringView begun = withoutNumber(line), next = withoutNumber(above.nextPrefix);
    return begun.startsWith(next) ? std::optional(begun.sliced(next.size())) : std::nullopt;
}

} // namespace

std::optional<Match> match(QStringView line)
{
    if (!mayStartWithMarker(line))
        return {};
    if (const auto found = task().firstMatch(line)) {
        const QString marker = found->text(2) % u" [ ] "_s;
        return Match{found->range().length, found->text(1) % marker, outdented(found->text(1), marker)};
    }
    if (const auto found = bullet().firstMatch(line)) {
        const QString marker = found->text(2) % found->text(3);
        return Match{found->range().length, found->text(1) % marker, outdented(found->text(1), marker)};
    }
    if (const auto found = ordered().firstMatch(line)) {
        bool isDecimal = false;
        int number = found->text(2).toInt(&isDecimal);
        if (!isDecimal)
            number = 1;
        const QString tail = found->text(3) % found->text(4);
        return Match{found->range().length,
                     found->text(1) % QString::number(std::min(number + 1, largestNumber)) % tail,
                     outdented(found->text(1), u'1' + tail),
                     false,
                     Match::Ordered{found->text(1).toString(), number}};
    }
    if (const auto found = quote().firstMatch(line))
        return Match{found->range().length, found->text(1).toString(), {}, true};
    return {};
}

std::optional<QString> retyped(QStringView line, QStringView above)
{
    const auto item = match(above);
    if (!item)
        return {};
    if (item->isQuote) {
        // A quote in a quote goes on with the outer one's marker only.
        static const Pattern markers(uR"(^(?:[ \t]*>[ \t]?)+)"_s);
        const QStringView begun = markers.firstMatch(above)->text();
        for (const QString &all : {begun.toString(), QString(begun % u' ')}) {
            if (line == QString(all % u'>'))
                return all;
        }
        return {};
    }
    const QStringView indent = Trim::leadingSpacesAndTabs(line), begun = withoutNumber(line);
    const auto rest = behindMarker(line, *item);
    if (!rest)
        return {};
    const QStringView blanks = Trim::leadingSpacesAndTabs(*rest), sign = rest->sliced(blanks.size());
    const QString retyped = sign % u' ';
    const auto number = ordered().firstMatch(retyped), point = bullet().firstMatch(retyped);
    // Who indents with blanks types them for each item: without any, the next one stands further out.
    if (!blanks.isEmpty() || indent.startsWith(u' '))
        return number || point ? std::optional(QString(blanks % retyped)) : std::nullopt;
    // What follows a bullet may be a box, ticked or not.
    const bool isSame = item->ordered ? number.has_value() : sign == begun.first(1);
    return isSame ? std::optional(QString(indent % retyped)) : std::nullopt;
}

std::optional<QString> goingOn(QStringView line, QChar typed, QStringView above)
{
    const auto item = match(above);
    const auto rest = item && !item->isQuote ? behindMarker(line, *item) : std::nullopt;
    // A nested item may still be meant, until something else than its marker stands there.
    static const Pattern begunMarker(uR"(^[ \t]{2,}([-*+]|\d{1,9}[.)]?)?$)"_s);
    const bool isText = rest && begunMarker.occursIn(*rest) && !begunMarker.occursIn(QString(*rest % typed));
    return isText ? std::optional(rest->toString()) : std::nullopt;
}

Split split(QStringView line)
{
    for (const Pattern *pattern : {&task(), &bullet(), &ordered()}) {
        if (const auto found = pattern->firstMatch(line))
            return {found->text(1), line.sliced(found->range().end())};
    }
    const QStringView indent = Trim::leadingSpacesAndTabs(line);
    return {indent, line.sliced(indent.size())};
}

QString withNumber(QStringView line, int number)
{
    const TextRange old = ordered().firstMatch(line)->group(2).value();
    return line.first(old.location) % QString::number(number) % line.sliced(old.end());
}

std::optional<Kind> kind(QStringView line)
{
    if (!mayStartWithMarker(line))
        return {};
    if (task().occursIn(line))
        return Kind::Task;
    if (bullet().occursIn(line))
        return Kind::Bullet;
    if (ordered().occursIn(line))
        return Kind::Ordered;
    if (quote().occursIn(line))
        return Kind::Quote;
    return {};
}

} // namespace ListContinuation
