/*
 * Keeps the table of known languages and finds the place in a fence line where a language stands.
 * The lookups trim a word and compare it in lower case with the table. typedRange() and
 * infoRange() work on the text instead and return ranges in it, the first for the word before the
 * caret, the second for the rest of the line.
 */
#include "core/markdown/CodeLanguages.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/FencedCode.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longestWord = 32;

// Stops before a carriage return too, so that the ranges made from it hold no part of a Windows
// line end.
qsizetype contentEnd(QStringView text, qsizetype lineStart)
{
    while (lineStart < text.size() && text[lineStart] != u'\n' && text[lineStart] != u'\r')
        ++lineStart;
    return lineStart;
}

bool isWord(QStringView text)
{
    // The extra signs let "c++", "c#" and "objective-c" pass, while a blank fails. An empty text
    // passes as well; typedRange() decides on it by `allowsEmpty`.
    return std::all_of(text.begin(), text.end(), [](QChar unit) { return unit.isLetterOrNumber() || u"_#+-."_s.contains(unit); });
}

} // namespace

const QList<CodeLanguages::Language> &CodeLanguages::all()
{
    // Ids and aliases must be in lower case, as words are lowered before they are compared. Within
    // its groups, candidates() keeps the order of this list. It is built once and not changed, so
    // pointers from find() stay valid.
    static const QList<Language> languages{
        {u"bash"_s, u"Bash / Shell"_s, {u"sh"_s, u"zsh"_s, u"shell"_s, u"console"_s}},
        {u"c"_s, u"C"_s, {u"h"_s}},
        {u"cpp"_s, u"C++"_s, {u"c++"_s, u"cc"_s, u"cxx"_s, u"hpp"_s}},
        {u"csharp"_s, u"C#"_s, {u"cs"_s, u"c#"_s}},
        {u"css"_s, u"CSS"_s, {u"scss"_s, u"sass"_s, u"less"_s}},
        {u"diff"_s, u"Diff"_s, {u"patch"_s}},
        {u"go"_s, u"Go"_s, {u"golang"_s}},
        {u"html"_s, u"HTML"_s, {u"htm"_s, u"xhtml"_s}},
        {u"ini"_s, u"INI / Config"_s, {u"conf"_s, u"cfg"_s, u"env"_s, u"dotenv"_s, u"properties"_s}},
        {u"java"_s, u"Java"_s, {}},
        {u"javascript"_s, u"JavaScript"_s, {u"js"_s, u"jsx"_s, u"mjs"_s, u"cjs"_s}},
        {u"json"_s, u"JSON"_s, {u"jsonc"_s}},
        {u"kotlin"_s, u"Kotlin"_s, {u"kt"_s}},
        {u"objc"_s, u"Objective-C"_s, {u"objective-c"_s, u"m"_s, u"mm"_s}},
        {u"php"_s, u"PHP"_s, {}},
        {u"python"_s, u"Python"_s, {u"py"_s}},
        {u"ruby"_s, u"Ruby"_s, {u"rb"_s}},
        {u"rust"_s, u"Rust"_s, {u"rs"_s}},
        {u"sql"_s, u"SQL"_s, {u"sqlite"_s, u"mysql"_s, u"postgres"_s, u"postgresql"_s}},
        {u"swift"_s, u"Swift"_s, {}},
        {u"toml"_s, u"TOML"_s, {}},
        {u"typescript"_s, u"TypeScript"_s, {u"ts"_s, u"tsx"_s}},
        {u"xml"_s, u"XML / SVG"_s, {u"svg"_s}},
        {u"yaml"_s, u"YAML"_s, {u"yml"_s}},
    };
    return languages;
}

bool CodeLanguages::isPlain(const QString &word)
{
    static const QStringList plain{u"text"_s, u"txt"_s, u"plain"_s, u"plaintext"_s};
    return plain.contains(word.trimmed().toLower());
}

const CodeLanguages::Language *CodeLanguages::find(const QString &word)
{
    const QString id = word.trimmed().toLower();
    // The whole text must match: "C++" finds cpp through an alias, but "cpp example" finds
    // nothing.
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&id](const Language &language) { return language.id == id || language.aliases.contains(id); });
    return found == all().end() ? nullptr : &*found;
}

std::optional<QString> CodeLanguages::displayName(const QString &word)
{
    const QString name = word.trimmed();
    if (name.isEmpty() || isPlain(name))
        return {};
    const Language *language = find(name);
    // "JS" becomes "JavaScript"; a word that isn't in the table keeps the case it was typed in.
    return language ? language->displayName : name;
}

QStringList CodeLanguages::candidates(const QString &typed, bool allowsEmpty)
{
    const QString word = typed.trimmed().toLower();
    if (word.isEmpty() && !allowsEmpty)
        return {};
    // A language goes into the first group that fits, so none is offered twice. "sh" gives bash
    // first, by an alias, then csharp, which merely contains it. With nothing typed, each id
    // starts with the empty word and lands in the first group.
    QStringList ids, otherNames, anywhere;
    for (const Language &language : all()) {
        const QStringList names = QStringList(language.aliases) << language.displayName.toLower();
        const auto some = [&](auto matches) { return std::any_of(names.begin(), names.end(), matches); };
        if (language.id.startsWith(word))
            ids.append(language.id);
        else if (some([&](const QString &name) { return name.startsWith(word); }))
            otherNames.append(language.id);
        else if (language.id.contains(word) || some([&](const QString &name) { return name.contains(word); }))
            anywhere.append(language.id);
    }
    const QStringList found = ids + otherNames + anywhere;
    // A finished word such as "yaml", whose one match is itself, needs no completing.
    return found == QStringList{word} ? QStringList() : found;
}

std::optional<TextRange> CodeLanguages::typedRange(QStringView text, qsizetype lineStart, qsizetype caret, bool allowsEmpty)
{
    if (lineStart < 0 || caret < lineStart || caret > text.size())
        return {};
    const qsizetype end = contentEnd(text, lineStart);
    // The caret must stand in this line, with nothing but blanks between it and the end.
    if (caret > end || CharacterClasses::skipBlanks(text, caret) < end)
        return {};
    const auto marker = DocumentStructure::fenceMarker(text, TextRange::between(lineStart, end));
    if (!marker || marker->end > caret)
        return {};
    // For "```py" from 0 with the caret at 5 this is 3 to 5.
    const TextRange range = TextRange::between(marker->end, caret);
    const bool fits = range.length <= longestWord && (allowsEmpty || !range.isEmpty());
    return fits && isWord(text.sliced(range.location, range.length)) ? std::optional(range) : std::nullopt;
}

std::optional<TextRange> CodeLanguages::infoRange(QStringView text, qsizetype lineStart)
{
    if (lineStart < 0 || lineStart > text.size())
        return {};
    const qsizetype end = contentEnd(text, lineStart);
    const auto marker = DocumentStructure::fenceMarker(text, TextRange::between(lineStart, end));
    if (marker)
        return TextRange::between(marker->end, end);
    // Behind the marker of an item or a quote.
    const FencedCode::Line line = FencedCode().read(text.sliced(lineStart, end - lineStart));
    // `line.info` counts from the start of the line, hence the sum. The reader is new and knows
    // nothing of the lines above, so this one is judged by itself.
    return line.type == FencedCode::Line::Opens ? std::optional(TextRange::between(lineStart + line.info, end)) : std::nullopt;
}
