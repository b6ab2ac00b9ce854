#include "base/TextDifference.h"

#include "base/RowChanges.h"

#include <QHash>

#include <algorithm>

namespace {

/// Texts that differ in more lines than this are another text.
constexpr int mostLines = 200;

/// Starts of the lines, and the end of the last one.
QList<qsizetype> lineStarts(QStringView text)
{
    QList<qsizetype> starts{0};
    for (qsizetype end = text.indexOf(u'\n'); end >= 0; end = text.indexOf(u'\n', end + 1))
        starts.append(end + 1);
    if (starts.last() < text.size())
        starts.append(text.size());
    return starts;
}

QList<qint64> lineIds(QStringView text, const QList<qsizetype> &starts, QHash<QStringView, qint64> &known)
{
    QList<qint64> ids;
    for (qsizetype i = 0; i + 1 < starts.size(); ++i) {
        const QStringView line = text.sliced(starts[i], starts[i + 1] - starts[i]);
        ids.append(known.value(line, known.size()));
        known.insert(line, ids.last());
    }
    return ids;
}

qsizetype commonStart(QStringView one, QStringView other)
{
    const qsizetype most = std::min(one.size(), other.size());
    const qsizetype common = std::mismatch(one.begin(), one.begin() + most, other.begin()).first - one.begin();
    return common > 0 && one[common - 1].isHighSurrogate() ? common - 1 : common;
}

qsizetype commonEnd(QStringView one, QStringView other)
{
    const qsizetype most = std::min(one.size(), other.size());
    const qsizetype common = std::mismatch(one.rbegin(), one.rbegin() + most, other.rbegin()).first - one.rbegin();
    return common > 0 && one[one.size() - common].isLowSurrogate() ? common - 1 : common;
}

/// `old` stands at `location`, and `now` shall.
TextDifference difference(QStringView text, qsizetype location, QStringView old, QStringView now)
{
    const qsizetype start = commonStart(old, now);
    old = old.sliced(start);
    now = now.sliced(start);
    const qsizetype end = commonEnd(old, now);
    TextDifference result{{location + start, old.size() - end}, now.chopped(end).toString()};
    // Lines come in behind the line before them: so whoever stands at the start of the next one stays there.
    qsizetype &place = result.range.location;
    if (result.range.isEmpty() && place > 0 && text[place - 1] == u'\n' && result.text.endsWith(u'\n')) {
        --place;
        result.text = u'\n' + result.text.chopped(1);
    }
    return result;
}

/// Of texts whose last lines end with a line feed, too.
QList<TextDifference> betweenLines(const QString &old, const QString &now)
{
    // Most texts differ in one place: only the lines from the first to the last difference are compared.
    const qsizetype first = QStringView(old).first(commonStart(old, now)).lastIndexOf(u'\n') + 1;
    const qsizetype alike = commonEnd(QStringView(old).sliced(first), QStringView(now).sliced(first));
    const qsizetype lineEnd = QStringView(old).last(alike).indexOf(u'\n');
    const qsizetype rest = lineEnd < 0 ? 0 : alike - lineEnd - 1;
    const QStringView oldPart = QStringView(old).sliced(first).chopped(rest);
    const QStringView newPart = QStringView(now).sliced(first).chopped(rest);

    const QList<qsizetype> oldStarts = lineStarts(oldPart), newStarts = lineStarts(newPart);
    QHash<QStringView, qint64> known;
    const QList<qint64> oldIds = lineIds(oldPart, oldStarts, known), newIds = lineIds(newPart, newStarts, known);
    const auto changes = RowChanges::between(oldIds, newIds, mostLines);
    if (!changes)
        return {difference(old, first, oldPart, newPart)};

    QList<TextDifference> differences;
    int oldLine = 0, newLine = 0;
    auto removed = changes->removed.cbegin();
    auto inserted = changes->inserted.cbegin();
    while (removed != changes->removed.cend() || inserted != changes->inserted.cend()) {
        const int oldFirst = oldLine, newFirst = newLine;
        for (; removed != changes->removed.cend() && *removed == oldLine; ++removed)
            ++oldLine;
        for (; inserted != changes->inserted.cend() && *inserted == newLine; ++inserted)
            ++newLine;
        if (oldLine == oldFirst && newLine == newFirst) {
            ++oldLine;
            ++newLine;
            continue;
        }
        const auto lines = [](QStringView text, const QList<qsizetype> &starts, int from, int to) {
            return text.sliced(starts[from], starts[to] - starts[from]);
        };
        // As many lines as before: each stands for its own.
        const bool isLineByLine = oldLine - oldFirst == newLine - newFirst;
        for (int line = 0; line < (isLineByLine ? oldLine - oldFirst : 1); ++line) {
            const int oldEnd = isLineByLine ? oldFirst + line + 1 : oldLine, newEnd = isLineByLine ? newFirst + line + 1 : newLine;
            differences.append(difference(old, first + oldStarts[oldFirst + line], lines(oldPart, oldStarts, oldFirst + line, oldEnd),
                                          lines(newPart, newStarts, newFirst + line, newEnd)));
        }
    }
    return differences;
}

} // namespace

QList<TextDifference> TextDifference::between(const QString &old, const QString &now)
{
    if (old == now)
        return {};
    // The last line is still the same one when others come behind it: whoever writes there stays there.
    QList<TextDifference> differences = betweenLines(old + u'\n', now + u'\n');
    if (TextDifference &last = differences.last(); last.range.end() > old.size()) { // lines at the end come and go with the line feed before them
        --last.range.location;
        if (!last.text.isEmpty())
            last.text = u'\n' + last.text.chopped(1);
    }
    return differences;
}
