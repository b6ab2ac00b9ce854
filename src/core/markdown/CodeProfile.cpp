/*
 * Describes languages that can be read by their words: the keywords, the literals, and which
 * comments and strings they have. makeProfiles() builds a hash with an entry for each name that a
 * language goes by, and find() looks a name up in it. The hash is made at the first call and then
 * stays as it is, so a pointer from find() remains valid. Related languages share a profile, which
 * marks some words too many, such as "interface" in C.
 */
#include "core/markdown/CodeProfile.h"

#include <QHash>

using namespace Qt::StringLiterals;
using Words = CodeProfile::Words;

namespace {

/// The text must last: the set only points into it.
Words words(QStringView text)
{
    // Splitting copies no characters but makes views of the text. String literals last as long as
    // the program, so the sets stay good after makeProfiles() has returned.
    const auto parts = text.split(u' ');
    return Words(parts.begin(), parts.end());
}

QHash<QString, CodeProfile> makeProfiles()
{
    // C++ joins the pieces of a literal with nothing between them. Each line but the last must
    // therefore end with a blank, or two words become one, here "elseenum".
    const Words swift = words(
        u"actor as associatedtype async await break case catch class continue default defer deinit do else "
        u"enum extension fallthrough fileprivate for func get guard if import in indirect infix init inout "
        u"internal is lazy let mutating nonisolated nonmutating open operator optional override postfix prefix "
        u"private protocol public repeat required rethrows return self Self set some static struct subscript "
        u"super switch throw throws try typealias unowned var weak where while any sending borrowing consuming");
    // Shared by JavaScript and TypeScript, so "interface" and "readonly" are listed for both.
    const Words script = words(
        u"as async await break case catch class const continue debugger declare default delete do else enum "
        u"export extends finally for from function get if implements import in instanceof interface is keyof "
        u"let module namespace new of override package private protected public readonly return satisfies set "
        u"static super switch this throw try type typeof var void while with yield");
    const Words python = words(
        u"and as assert async await break case class continue def del elif else except finally for from global "
        u"if import in is lambda match nonlocal not or pass raise return self try while with yield");
    const Words shell = words(
        u"case do done elif else esac export fi for function if in local readonly return select set shift "
        u"source then typeset unset until while");
    // In lower case, though SQL is often written in capitals; the profile below sets `ignoresCase`
    // for that.
    const Words sql = words(
        u"add all alter and as asc between by case cast check column commit constraint create cross database "
        u"default delete desc distinct drop else end exists explain foreign from full group having if in index "
        u"inner insert into is join key left like limit not offset on or order outer primary references "
        u"replace returning right rollback select set table then union unique update using values view when "
        u"where with");
    const Words go = words(
        u"break case chan const continue default defer else fallthrough for func go goto if import interface "
        u"map package range return select struct switch type var");
    // "self" and "Self" are different words in Rust, so both are listed.
    const Words rust = words(
        u"as async await break const continue crate dyn else enum extern fn for if impl in let loop match mod "
        u"move mut pub ref return self Self static struct super trait type unsafe use where while");
    const Words ruby = words(
        u"alias and begin break case class def do else elsif end ensure for if in module next not or private "
        u"protected public redo require require_relative rescue retry return self super then undef unless "
        u"until when while yield");
    // For Java and Kotlin together, hence "fun" and "val" beside "synchronized" and "throws".
    const Words jvm = words(
        u"abstract as break by case catch class companion const continue data default do else enum extends "
        u"final finally for fun if implements import in init inner instanceof interface internal is lateinit "
        u"new object open operator out override package private protected public record return sealed static "
        u"super suspend switch synchronized this throw throws try val var void when while");
    // One list for C, C++, Objective-C and C#, so "typedef" and "foreach" stand side by side.
    const Words cFamily = words(
        u"abstract as async auto await bool break case catch char class const constexpr continue default "
        u"delete do double else enum explicit extern final float for foreach friend goto if in inline int "
        u"interface internal is long mutable namespace new noexcept operator out override private protected "
        u"public readonly record ref return sealed short signed sizeof static struct switch template this "
        u"throw try typedef typename union unsigned using var virtual void volatile where while self super");
    const Words php = words(
        u"abstract and array as break case catch class clone const continue declare default do echo else "
        u"elseif enum extends final finally fn for foreach function global if implements include include_once "
        u"instanceof interface match namespace new or private protected public readonly require require_once "
        u"return self static switch throw trait try use var while yield");
    QHash<QString, CodeProfile> profiles;
    // Each name gets a copy of the profile, whose words still point to the same literals. insert()
    // replaces an entry that is there, so a name given twice would end up with the later profile.
    const auto add = [&profiles](const QString &languages, const CodeProfile &profile) {
        for (const QString &language : languages.split(u' '))
            profiles.insert(language, profile);
    };
    // C++ wants designated initializers in the order in which the fields are declared. A field
    // that isn't named keeps its default.
    add(u"swift"_s, {.keywords = swift, .literals = words(u"true false nil"), .slashComments = true, .blockComments = true,
                     .nestedBlockComments = true, .tripleQuoteStrings = true, .directives = true});
    add(u"js javascript ts typescript jsx tsx mjs cjs"_s,
        {.keywords = script, .literals = words(u"true false null undefined NaN Infinity"), .slashComments = true,
         .blockComments = true, .singleQuoteStrings = true, .backtickStrings = true});
    // Case counts here: "True" is a literal in Python, while "true" is an ordinary name.
    add(u"py python"_s, {.keywords = python, .literals = words(u"True False None"), .hashComments = true,
                         .singleQuoteStrings = true, .tripleQuoteStrings = true});
    // Backticks in a shell enclose a command; they go by the flag for strings here.
    add(u"sh bash zsh shell console"_s, {.keywords = shell, .literals = words(u"true false"), .hashComments = true,
                                         .singleQuoteStrings = true, .backtickStrings = true});
    add(u"sql sqlite mysql postgres postgresql"_s,
        {.keywords = sql, .literals = words(u"true false null"), .dashComments = true, .blockComments = true,
         .singleQuoteStrings = true, .ignoresCase = true});
    add(u"go golang"_s, {.keywords = go, .literals = words(u"true false nil iota"), .slashComments = true, .blockComments = true,
                         .singleQuoteStrings = true, .backtickStrings = true});
    // `charLiterals` stands in place of `singleQuoteStrings`, because a quote in Rust also starts
    // a lifetime such as 'a, which has no closing quote. Block comments can be nested in Rust, as
    // in Swift.
    add(u"rs rust"_s, {.keywords = rust, .literals = words(u"true false Some None Ok Err"), .slashComments = true,
                       .blockComments = true, .nestedBlockComments = true, .charLiterals = true});
    add(u"rb ruby"_s, {.keywords = ruby, .literals = words(u"true false nil"), .hashComments = true,
                       .singleQuoteStrings = true, .backtickStrings = true});
    const CodeProfile java{.keywords = jvm, .literals = words(u"true false null"), .slashComments = true, .blockComments = true,
                           .singleQuoteStrings = true};
    add(u"java"_s, java);
    // A copy with one difference, the strings in triple quotes. A change to `java` reaches Kotlin
    // as well.
    CodeProfile kotlin = java;
    kotlin.tripleQuoteStrings = true;
    add(u"kt kotlin"_s, kotlin);
    // The literals come from several languages: "nullptr" is C++, "YES" and "NO" are Objective-C.
    // `directives` is set for lines such as "#include".
    add(u"c h cpp c++ cc cxx hpp objc objective-c m mm cs csharp"_s,
        {.keywords = cFamily, .literals = words(u"true false null nullptr NULL nil YES NO"), .slashComments = true,
         .blockComments = true, .singleQuoteStrings = true, .directives = true});
    add(u"php"_s, {.keywords = php, .literals = words(u"true false null"), .slashComments = true, .hashComments = true,
                   .blockComments = true, .singleQuoteStrings = true});
    // These formats have no keywords, so that field is left out and the literals are the only
    // words listed.
    add(u"toml ini conf cfg env dotenv properties"_s,
        {.literals = words(u"true false yes no on off"), .hashComments = true, .singleQuoteStrings = true,
         .tripleQuoteStrings = true, .ignoresCase = true});
    return profiles;
}

} // namespace

const CodeProfile *CodeProfile::find(const QString &language)
{
    static const QHash<QString, CodeProfile> profiles = makeProfiles();
    // The name must match exactly: "js" is found, "JS" isn't. Aliases in CodeLanguages aren't
    // consulted, so a name has to be in the lists above. "json" and "yaml" are not, and give null.
    const auto found = profiles.constFind(language);
    return found == profiles.cend() ? nullptr : &*found;
}
