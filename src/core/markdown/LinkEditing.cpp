/*
 * Builds the Markdown of links. `link` and `wikiLink` wrap the selection and put the caret where
 * typing goes on, while `linkMarkdown` composes a link from its parts and keeps what it can of the
 * one it replaces.
 */
#include "core/markdown/LinkEditing.h"

#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/MarkdownRegex.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

EditResult LinkEditing::link(TextRange given, QStringView text)
{
    const TextRange selection = EditedText::within(given, text);
    const QStringView selected = text.sliced(selection.location, selection.length);
    // A selected address becomes the target, and the caret goes between the brackets for the
    // label. Other text becomes the label, with the caret between the parentheses.
    if (selected.startsWith(u"http://") || selected.startsWith(u"https://"))
        return {TextReplacement{selection, u"[]("_s % selected % u')'}, {selection.location + 1, 0}};
    const QString link = u'[' % selected % u"]()"_s;
    return {TextReplacement{selection, link}, {selection.location + link.size() - 1, 0}};
}

std::optional<QString> LinkEditing::linkMarkdown(const QString &label, const QString &address, const QString &original)
{
    const QString target = Trim::blanksAndNewlines(address).toString().replace(u' ', u"%20"_s);
    if (target.isEmpty())
        return {};
    QString shown = label.isEmpty() ? target : label;
    // What stands behind the old address, such as a title in quotes, stays.
    QString opening = u"]("_s, tail = u")"_s;
    // Only an original that is one link from end to end lends its tail. For `[a](b "T")` the tail
    // is ` "T")`.
    if (const auto old = MarkdownRegex::labelledLink().firstMatch(original); old && old->range() == TextRange{0, original.size()}) {
        tail = original.sliced(old->group(3)->end());
        // The old address stood in angle brackets, whose closing one is in the tail, so the
        // opening one has to be written again.
        if (tail.startsWith(u'>'))
            opening += u'<';
        const QStringView inner = old->text(2);
        const auto picture = inner.startsWith(u"![") ? MarkdownRegex::link().firstMatch(inner) : std::nullopt;
        if (picture && picture->range() == TextRange{0, inner.size()} && !picture->text(2).isEmpty())
            shown = u"!["_s % shown % inner.sliced(picture->group(2)->end()); // it stays, and the label is its own
    }

    // Reading the result back shows whether the parts survive: a label or address whose own
    // brackets shift the borders gives nothing instead of a broken link.
    const QString result = u'[' % shown % opening % target % tail;
    const auto made = MarkdownRegex::labelledLink().firstMatch(result);
    if (!made || made->range() != TextRange{0, result.size()} || made->text(2) != shown || made->text(3) != target)
        return {};
    return result;
}

EditResult LinkEditing::wikiLink(TextRange given, QStringView text)
{
    const TextRange selection = EditedText::within(given, text);
    const QStringView selected = text.sliced(selection.location, selection.length);
    // Selected lines stay; the empty link comes behind them.
    if (selected.isEmpty() || selected.contains(u'\n'))
        return {TextReplacement{{selection.end(), 0}, u"[[]]"_s}, {selection.end() + 2, 0}};
    // Two brackets on each side move the end by 4, so the caret stands behind the link.
    return {TextReplacement{selection, u"[["_s % selected % u"]]"_s}, {selection.end() + 4, 0}};
}
