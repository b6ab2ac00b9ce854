#pragma once

#include "base/InterfaceText.h"

#include <optional>

/// One of the values of a setting with a choice.
template <typename Value>
struct Choice {
    Value value;
    QStringView stored;     ///< as the settings' files know it
    QStringView label = {}; ///< as people read it; for `Choices::label`
};

/// All values of a setting, in the order in which they are offered: a table for each type below.
template <typename Value>
inline constexpr bool choices = false;

enum class AppearanceMode { System, Light, Dark };
template <>
inline constexpr Choice<AppearanceMode> choices<AppearanceMode>[] = {
    {AppearanceMode::System, u"system", u"自動"}, {AppearanceMode::Light, u"light", u"ライト"}, {AppearanceMode::Dark, u"dark", u"ダーク"}};

/// Which columns of the window are wanted.
enum class ShownColumns { All, ListAndEditor, EditorOnly };
template <>
inline constexpr Choice<ShownColumns> choices<ShownColumns>[] = {
    {ShownColumns::All, u"all"}, {ShownColumns::ListAndEditor, u"listAndEditor"}, {ShownColumns::EditorOnly, u"editorOnly"}};

enum class InspectorMode { Outline, Backlinks, Info };
template <>
inline constexpr Choice<InspectorMode> choices<InspectorMode>[] = {{InspectorMode::Outline, u"outline", u"目次"},
                                                                   {InspectorMode::Backlinks, u"backlinks", u"バックリンク"},
                                                                   {InspectorMode::Info, u"info", u"情報"}};

enum class SettingsPage { General, Editor, Files };
template <>
inline constexpr Choice<SettingsPage> choices<SettingsPage>[] = {
    {SettingsPage::General, u"general", u"一般"}, {SettingsPage::Editor, u"editor", u"エディタ"}, {SettingsPage::Files, u"files", u"ファイル"}};

enum class FontFace {
    System,
    Serif,
    Mono, ///< For Japanese text in columns: Latin letters are half as wide as kanji, and so look small beside other text.
    Code, ///< For code within text: its Latin letters are as large as the text's. Not to be chosen for all of it.
};
template <>
inline constexpr Choice<FontFace> choices<FontFace>[] = {
    {FontFace::System, u"system", u"ゴシック（システム）"}, {FontFace::Serif, u"serif", u"明朝"}, {FontFace::Mono, u"mono", u"等幅"}};

/// How wide pictures are in a note.
enum class ImageSize { Small, Medium, Large, Full };
template <>
inline constexpr Choice<ImageSize> choices<ImageSize>[] = {{ImageSize::Small, u"small", u"小"},
                                                           {ImageSize::Medium, u"medium", u"中"},
                                                           {ImageSize::Large, u"large", u"大"},
                                                           {ImageSize::Full, u"full", u"本文の幅"}};

/// When the Markdown signs of a line are shown.
enum class MarkdownSymbols { Hidden, Editing, Always };
template <>
inline constexpr Choice<MarkdownSymbols> choices<MarkdownSymbols>[] = {{MarkdownSymbols::Hidden, u"hidden", u"表示しない"},
                                                                       {MarkdownSymbols::Editing, u"editing", u"カーソルのある所だけ"},
                                                                       {MarkdownSymbols::Always, u"always", u"常に表示"}};

/// What a web address becomes when it is pasted alone.
enum class LinkPasteStyle { Title, Card, Address };
template <>
inline constexpr Choice<LinkPasteStyle> choices<LinkPasteStyle>[] = {{LinkPasteStyle::Title, u"title", u"テキストリンク"},
                                                                     {LinkPasteStyle::Card, u"preview", u"カード"},
                                                                     {LinkPasteStyle::Address, u"url", u"URL"}};

/// How large the files in the gallery are.
enum class TileSize { Small, Medium, Large };
template <>
inline constexpr Choice<TileSize> choices<TileSize>[] = {
    {TileSize::Small, u"small", u"小"}, {TileSize::Medium, u"medium", u"中"}, {TileSize::Large, u"large", u"大"}};

namespace Choices {

/// Nothing for a name that none has, as a newer version may have stored it.
template <typename Value>
std::optional<Value> named(QStringView stored)
{
    for (const Choice<Value> &choice : choices<Value>) {
        if (choice.stored == stored)
            return choice.value;
    }
    return {};
}

template <typename Value>
const Choice<Value> &of(Value value)
{
    for (const Choice<Value> &choice : choices<Value>) {
        if (choice.value == value)
            return choice;
    }
    return choices<Value>[0];
}

template <typename Value>
QString label(Value value)
{
    return interfaceText(of(value).label);
}

} // namespace Choices
