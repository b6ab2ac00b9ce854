/*
 * Turns the formatting in force at a marked selection into one line of words that checks can
 * compare. The marked text is split into plain text and a selection, FormatState inspects the two,
 * and the answer is one paragraph style word followed by the flags that are on.
 */
#include "diagnostics/sections/FormatNames.h"

#include "core/markdown/FormatState.h"
#include "diagnostics/MarkedText.h"

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;

QString formatNames(const QString &marked)
{
    const MarkedText note = MarkedText::from(marked);
    const FormatState state = FormatState::inspect(note.selection.value(), note.text, true);
    QStringList names;
    switch (state.style.kind) {
    case FormatState::Style::Heading: names += u"heading%1"_s.arg(state.style.level); break;
    case FormatState::Style::Body: names += u"body"_s; break;
    case FormatState::Style::CodeBlock: names += u"codeBlock"_s; break;
    case FormatState::Style::None: names += u"none"_s; break;
    }
    // The order of this table is the order of the words, so expected strings depend on it: bold
    // with italic reads "body bold italic".
    const std::pair<bool, QString> flags[] = {
        {state.styles.has(Kind::Bold), u"bold"_s}, {state.styles.has(Kind::Italic), u"italic"_s}, {state.styles.has(Kind::Strike), u"strikethrough"_s},
        {state.styles.has(Kind::Highlight), u"highlight"_s}, {state.styles.has(Kind::Code), u"inlineCode"_s}, {state.bulletList, u"bulletList"_s},
        {state.numberedList, u"numberedList"_s}, {state.taskList, u"taskList"_s}, {state.quote, u"quote"_s},
        {state.callout, u"callout:"_s + state.calloutKeyword.value_or(QString())}, {state.horizontalRule, u"horizontalRule"_s},
    };
    for (const auto &[isOn, name] : flags) {
        if (isOn)
            names += name;
    }
    return names.join(u' ');
}
