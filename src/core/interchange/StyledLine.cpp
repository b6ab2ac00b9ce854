/*
 * Collects runs of styled text and writes them as one piece of Markdown with properly nested
 * markers. `append` gathers the runs and `showAddress` may still change the last one. `markdown`
 * works on a copy: it frees blanks from styles they can't carry, computes how far each marker
 * reaches, and then walks through the runs with a stack of open markers. Signs in the text that
 * could be mistaken for markers are noted on the way and dealt with at the end, when the whole
 * text is there.
 */
#include "core/interchange/StyledLine.h"

#include "base/Trim.h"
#include "core/interchange/LettersWithin.h"
#include "core/markdown/InlineStyles.h"

#include <QStringBuilder>

#include <algorithm>
#include <array>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

using Run = StyledLine::Run;

/// From the outermost to the innermost, where they span the same text.
enum Marker { Bold, Italic, Strike, Link, Code, MarkerCount };

bool has(const RunStyle &style, int marker)
{
    switch (marker) {
    case Bold: return style.bold;
    case Italic: return style.italic;
    case Strike: return style.strike;
    case Link: return !style.link.isEmpty();
    default: return style.code;
    }
}

bool isBlankText(QStringView text) { return Trim::blanks(text).isEmpty(); }

RunStyle common(const RunStyle &a, const RunStyle &b)
{
    // Two different links have none in common, even though both runs are linked.
    return {a.bold && b.bold, a.italic && b.italic, a.strike && b.strike, a.code && b.code, a.link == b.link ? a.link : QString()};
}

/// Blanks at the ends of a run become runs of their own, with what both neighbours share: markers can't stand beside blanks.
QList<Run> withFreeBlanks(const QList<Run> &runs)
{
    QList<Run> result;
    for (const Run &run : runs) {
        const auto add = [&](QStringView text, const RunStyle &style) {
            if (!text.isEmpty())
                result.append({text.toString(), style, run.signs});
        };
        const QStringView text = run.text;
        const QStringView core = Trim::blanks(text);
        // A run of nothing but blanks goes into the first piece as a whole, which leaves the other
        // two empty.
        const qsizetype start = core.isEmpty() ? text.size() : core.data() - text.data();
        add(text.first(start), run.style);
        add(core, run.style);
        add(text.sliced(start + core.size()), run.style);
    }

    // Starts without any style, so blanks at the start of the line lose theirs. The pass from the
    // other end does the same for blanks at the end. Between bold and bold italic text, a bold
    // blank stays bold.
    RunStyle before;
    for (Run &run : result) {
        if (isBlankText(run.text))
            run.style = common(run.style, before);
        else
            before = run.style;
    }
    RunStyle after;
    for (Run &run : result | std::views::reverse) {
        if (isBlankText(run.text))
            run.style = common(run.style, after);
        else
            after = run.style;
    }
    return result;
}

/// For each run and marker, the first run behind it that has no such marker, or a link to elsewhere.
QList<std::array<qsizetype, MarkerCount>> ends(const QList<Run> &runs)
{
    QList<std::array<qsizetype, MarkerCount>> ends(runs.size());
    // Goes backwards, as each entry builds on the one behind it. With bold in runs 0 to 2 of 4,
    // the entries for bold in these runs are all 3.
    for (qsizetype i = runs.size() - 1; i >= 0; --i) {
        for (int marker = 0; marker < MarkerCount; ++marker) {
            const bool goesOn = i + 1 < runs.size() && has(runs[i + 1].style, marker)
                && (marker != Link || runs[i].style.link == runs[i + 1].style.link);
            ends[i][marker] = goesOn ? ends[i + 1][marker] : i + 1;
        }
    }
    return ends;
}

InlineSpan::Kind kindOf(int marker)
{
    // In the order of `Marker`, whose values are the indices.
    constexpr InlineSpan::Kind kinds[] = {InlineSpan::Kind::Bold, InlineSpan::Kind::Italic, InlineSpan::Kind::Strike, InlineSpan::Kind::Link, InlineSpan::Kind::Code};
    return kinds[marker];
}

QString opening(int marker)
{
    const InlineStyle *style = InlineStyles::of(kindOf(marker));
    return style ? style->sign.toString() : u"["_s;
}

Letters::Mark markOf(int marker, const QString &link, qsizetype place)
{
    const QString sign = opening(marker);
    return marker == Link ? Letters::Mark{kindOf(marker), sign, u"]("_s + link + u')', LettersWithin::own(place)} : Letters::Mark{kindOf(marker), sign, sign, -1};
}

} // namespace

void StyledLine::append(QStringView text, const RunStyle &style, Signs signs)
{
    if (text.isEmpty())
        return;
    // Neighbours that look alike become one run, so no marker is closed and opened again between
    // them.
    if (!m_runs.isEmpty() && m_runs.last().style == style && m_runs.last().signs == signs)
        m_runs.last().text += text;
    else
        m_runs.append({text.toString(), style, signs});
}

void StyledLine::showAddress(const QString &address, QStringView brackets)
{
    const auto withoutSlash = [](QStringView text) { return text.endsWith(u'/') ? text.chopped(1) : text; };
    if (m_runs.isEmpty() || m_runs.last().style.link != address)
        return;
    Run &run = m_runs.last();
    const QStringView label = Trim::blanks(run.text);
    if (withoutSlash(label) != withoutSlash(address))
        return;
    run.style.link.clear();
    // `brackets` holds the opening sign first and the closing one last. Blanks around the label
    // go.
    if (!brackets.isEmpty())
        run.text = brackets.first(1) % label % brackets.last(1);
}

QString StyledLine::takeText()
{
    QString text;
    // The line is empty afterwards and can be filled anew; the styles are lost.
    for (const Run &run : std::exchange(m_runs, {}))
        text += run.text;
    return text;
}

bool StyledLine::isBlank() const
{
    // A line without runs is blank, too.
    return std::ranges::all_of(m_runs, [](const Run &run) { return isBlankText(run.text); });
}

bool StyledLine::hasStyle() const
{
    return std::ranges::any_of(m_runs, [](const Run &run) { return run.style != RunStyle() && !isBlankText(run.text); });
}

QString StyledLine::markdown() const
{
    QList<Run> runs = withFreeBlanks(m_runs);
    // A backtick within would end the code too early. This has to come before `ends`, which reads
    // the flag.
    for (Run &run : runs)
        run.style.code = run.style.code && !run.text.contains(u'`');
    const auto ends = ::ends(runs);

    // A marker that is still to be closed. It keeps its own address, because by then the current
    // run may have another link or none.
    struct Open {
        int marker;
        QString link;
        qsizetype place;
    };
    QList<Open> open;
    QString text;
    LettersWithin letters;
    const auto closeTo = [&](qsizetype count) {
        while (open.size() > count) {
            const Open closed = open.takeLast();
            text += closed.marker == Link ? u"]("_s + closed.link + u')' : opening(closed.marker);
        }
    };
    for (qsizetype i = 0; i < runs.size(); ++i) {
        const RunStyle &style = runs[i].style;
        // Finds the outermost marker that doesn't hold for this run. All markers within it have to
        // close as well, even if they go on; those are found missing below and opened again. With
        // bold, then bold italic, then italic text, the italic marker closes with the bold one and
        // opens anew.
        const auto ended = std::ranges::find_if(open, [&style](const Open &marker) {
            return !has(style, marker.marker) || (marker.marker == Link && marker.link != style.link);
        });
        closeTo(ended - open.begin());

        QList<int> missing;
        for (int marker = 0; marker < MarkerCount; ++marker) {
            if (has(style, marker) && std::ranges::find(open, marker, &Open::marker) == open.end())
                missing.append(marker);
        }
        // Nothing can be marked within code.
        if (!missing.isEmpty() && !open.isEmpty() && open.last().marker == Code) {
            closeTo(open.size() - 1);
            missing.append(Code);
        }
        // What lasts longest opens first and so stands outside: bold up to run 3 goes around
        // italic up to run 1, which can then close by itself. Code gets `i`, less than any end,
        // and is always innermost. Equal ends keep their order in the list.
        std::ranges::stable_sort(missing, std::greater(), [&](int marker) { return marker == Code ? i : ends[i][marker]; });
        for (const int marker : missing) {
            open.append({marker, style.link, text.size()});
            text += opening(marker);
        }
        Letters::Marks around;
        for (const Open &mark : std::as_const(open))
            around.append(markOf(mark.marker, mark.link, mark.place));
        // Has to come before the run is added, while the size of the text is still the place where
        // it begins. The run itself goes in unchanged, so places noted earlier stay right.
        letters.add(runs[i].text, runs[i].signs == Signs::Letters || style.code, around, text.size());
        text += runs[i].text;
    }
    closeTo(0);
    return letters.keptIn(text);
}
