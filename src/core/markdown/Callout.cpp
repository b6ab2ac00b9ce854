/*
 * Reads the "[!name]" head of a callout with a plain scan, sorts names into kinds and gives a kind
 * its default title. A name can be well formed and still have no kind: `marker` checks the
 * spelling, `known` the meaning.
 */
#include "core/markdown/Callout.h"

#include "base/InterfaceText.h"

#include <QHash>

using namespace Qt::StringLiterals;

std::optional<Callout::Marker> Callout::marker(QStringView text, qsizetype start, qsizetype end)
{
    // A start beyond the end gives an empty line and so no marker; `end` itself must lie within
    // the text.
    const QStringView line = text.first(end).sliced(std::min(start, end));
    const auto isLetter = [](QChar unit) { return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z'); };
    const auto continues = [&](QChar unit) {
        return isLetter(unit) || (unit >= u'0' && unit <= u'9') || unit == u'-' || unit == u'_';
    };
    // The shortest marker, "[!a]", has four units; the size check also makes reading index 2
    // valid.
    if (!line.startsWith(u"[!") || line.size() < 4 || !isLetter(line[2]))
        return {};
    qsizetype close = 3;
    while (close < line.size() && continues(line[close]))
        ++close;
    if (close == line.size() || line[close] != u']')
        return {};
    // In "[!note]- Title" the bracket closes at 6, so the name is the four units from 2 on and the
    // length is 8, with the fold sign.
    const bool folds = close + 1 < line.size() && (line[close + 1] == u'+' || line[close + 1] == u'-');
    return Marker{line.sliced(2, close - 2).toString(), close + (folds ? 2 : 1)};
}

std::optional<CalloutKind> Callout::known(QStringView name)
{
    using enum CalloutKind;
    static const QHash<QString, CalloutKind> kinds{
        {u"note"_s, Note}, {u"info"_s, Note}, {u"todo"_s, Note}, {u"abstract"_s, Note}, {u"summary"_s, Note},
        {u"tldr"_s, Note}, {u"example"_s, Note}, {u"question"_s, Note}, {u"help"_s, Note}, {u"faq"_s, Note},
        {u"quote"_s, Note}, {u"cite"_s, Note},
        {u"tip"_s, Tip}, {u"hint"_s, Tip}, {u"success"_s, Tip}, {u"check"_s, Tip}, {u"done"_s, Tip},
        {u"important"_s, Important},
        {u"warning"_s, Warning}, {u"attention"_s, Warning},
        {u"caution"_s, Caution}, {u"danger"_s, Caution}, {u"error"_s, Caution}, {u"failure"_s, Caution},
        {u"fail"_s, Caution}, {u"missing"_s, Caution}, {u"bug"_s, Caution},
    };
    // The keys are in lower case, so "NOTE" and "Note" are found as well.
    const auto kind = kinds.constFind(name.toString().toLower());
    return kind == kinds.cend() ? std::nullopt : std::optional(*kind);
}

QString Callout::title(CalloutKind kind)
{
    switch (kind) {
    case CalloutKind::Tip: return interfaceText(u"ヒント");
    case CalloutKind::Important: return interfaceText(u"重要");
    case CalloutKind::Warning: return interfaceText(u"警告");
    case CalloutKind::Caution: return interfaceText(u"注意");
    case CalloutKind::Note: break;
    }
    return interfaceText(u"補足");
}
